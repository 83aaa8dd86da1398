/*
 * Checks the plain rules behind the community list and panel: who may do what, how channels are
 * grouped, how a community is summed up from its conversations, and where it stands among the
 * chats. Small builders make records with a few fields and cast them to the full types, so no
 * store or service is needed. Most results are compared as ordered lists or joined strings, so a
 * wrong order fails just like a wrong entry.
 */
import { expect, it } from 'vitest'
import type { Conversation } from '@/data/types'
import { buildCommunityAggregates, type CommunityAggregate } from './aggregates'
import { buildChannelSections } from './channelSections'
import { mixRows } from './mixedRows'
import {
  canEditCommunity,
  canInviteToCommunity,
  canKickCommunityMembers,
  canManageCommunityChannels,
  canManageCommunityRoles,
  canPostInChannel,
} from './permissions'
import type { Community, CommunityCategory, CommunityChannel } from './records'

const community = (id: string, fields: Partial<Community> = {}) =>
  ({ id, name: id, owner_id: 'owner', ...fields }) as Community
const channel = (id: string, position = 0, fields: Partial<CommunityChannel> = {}) =>
  ({ id, position, category_id: null, type: 'text', ...fields }) as CommunityChannel

// Each right is tested together with bit 1, which is why 1 alone gives everything. 24 is 8 + 16,
// so roles and channels. Inviting accepts 128 or 4, so whoever may edit may invite as well. In the
// last row viewer and owner are equal but empty, and an empty viewer is never taken for the owner.
it.each([
  { bits: 0, may: '' },
  { bits: undefined, may: '' },
  { bits: 1, may: 'edit roles kick channels invite' },
  { bits: 4, may: 'edit invite' },
  { bits: 128, may: 'invite' },
  { bits: 24, may: 'roles channels' },
  { bits: 32, may: 'kick' },
  { bits: 0, viewer: 'owner', may: 'edit roles kick channels invite' },
  { bits: 0, viewer: '', owner: '', may: '' },
])('offers a member with the rights $bits: $may', ({ bits, viewer = 'me', owner = 'owner', may }) => {
  const tests = {
    edit: canEditCommunity,
    roles: canManageCommunityRoles,
    kick: canKickCommunityMembers,
    channels: canManageCommunityChannels,
    invite: canInviteToCommunity,
  }
  const record = community('c', { my_permissions: bits, owner_id: owner })
  // An empty array vanishes in `flatMap`, so only granted names remain, in the order of `tests`;
  // `may` has to list them in that order.
  const allowed = Object.entries(tests).flatMap(([name, test]) => (test(record, viewer) ? name : []))
  expect(allowed.join(' ')).toBe(may)
})

it('lets people write where nothing forbids it', () => {
  // Missing rights allow writing, but a known 0 does not. Bit 1 does not help here, unlike in the
  // community's own rights: 1 is refused, and 2049 passes only through its 2048.
  const may = [undefined, 0, 1, 2048, 2049].map((my_permissions) =>
    canPostInChannel(channel('a', 0, { my_permissions })),
  )
  expect([canPostInChannel(null), ...may]).toEqual([true, true, false, false, true, true])
})

it('groups channels by category, each in its order, and hides where comments are written', () => {
  const category = (id: string, position: number) => ({ id, position }) as CommunityCategory
  // "b" and "news" share position 1 and keep the order they came in. "talk" is left out because
  // "news" names it for its comments, and "lost" because its category does not exist. The empty
  // category "y" still gets a section, ahead of "x" because 1 is below 5.
  const sections = buildChannelSections({
    channels: [
      channel('a', 2),
      channel('b', 1),
      channel('news', 1, { type: 'announcement', discussion_channel_id: 'talk' }),
      channel('talk', 0),
      channel('c', 0, { category_id: 'x' }),
      channel('lost', 0, { category_id: 'unknown' }),
    ],
    categories: [category('x', 5), category('y', 1)],
  })
  expect(sections.map(({ category, channels }) => [category?.id, channels.map(({ id }) => id)])).toEqual([
    [undefined, ['b', 'news', 'a']],
    ['y', []],
    ['x', ['c']],
  ])
})

it('speaks for a community by the channel that was written in last, and counts what is unread in all', () => {
  const chat = (
    id: number,
    day: number | null,
    unreadCount = 0,
    lastMessageSenderId: string | null = 'ben',
  ) =>
    ({
      id,
      unreadCount,
      lastMessageSenderId,
      lastMessageAt: day && `2026-01-0${day}T00:00:00Z`,
    }) as Conversation
  // In "busy" chats 2 and 3 tie on day 5 and the first one stands. Chat 6 is later but has no
  // sender, so it does not speak for the community. The unread sum is 2 + 0 + 5 + 0 + 0 = 7.
  // "quiet" comes before "silent" although they are passed the other way round.
  const rows = buildCommunityAggregates(
    ['silent', 'early', 'busy', 'quiet'].map((id) => community(id)),
    new Map([
      ['busy', [chat(1, 3, 2), chat(2, 5), chat(3, 5, 5), chat(4, null), chat(6, 9, 0, null)]],
      ['early', [chat(5, 1)]],
    ]),
  )
  expect(
    rows.map(({ community, lastConversation, unreadCount }) => [
      community.id,
      lastConversation?.id,
      unreadCount,
    ]),
  ).toEqual([
    ['busy', 2, 7],
    ['early', 5, 0],
    ['quiet', undefined, 0],
    ['silent', undefined, 0],
  ])
})

/**
 * The fixed zero limits this to days 1 to 9; null stays null and stands for a chat without
 * messages.
 */
const day = (date: number | null) => date && `2026-01-0${date}T00:00:00Z`
// Pinned chats stay in front in their given order, even P1 before P9. After them the latest comes
// first; on a tie, as on day 3 or with no date at all, the chat precedes the community.
it.each([
  { pinned: [1, 9], others: [5, 3], communities: [4, 3, null], rows: 'P1 P9 5 C4 3 C3 Cnull' },
  { pinned: [], others: [5, null], communities: [6, null], rows: 'C6 5 null Cnull' },
  { pinned: [2], others: [], communities: [6], rows: 'P2 C6' },
  { pinned: [2], others: [], communities: [], rows: 'P2' },
])('puts communities among the chats by their last word: $rows', ({ pinned, others, communities, rows }) => {
  const chat = (isPinned: boolean) => (date: number | null) =>
    ({ name: `${isPinned ? 'P' : ''}${date}`, isPinned, lastMessageAt: day(date) }) as Conversation
  const aggregates = communities.map(
    (date) => ({ community: community(`C${date}`), lastMessageAt: day(date) }) as CommunityAggregate,
  )
  const mixed = mixRows([...pinned.map(chat(true)), ...others.map(chat(false))], aggregates)
  expect(mixed.map((row) => row.conversation?.name ?? row.key).join(' ')).toBe(rows)
})
