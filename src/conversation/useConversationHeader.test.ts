/*
 * Checks the header's computed value against real stores: the subtitle for a person, a group and a
 * channel, and what is withheld about somebody hidden. headerOf builds a conversation from a
 * sample row and runs the composable in an effect scope, without mounting a component. Most tests
 * then change a store and read the value; only the community service is mocked.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import * as api from '@/communities/communityApi'
import { useCommunitiesStore } from '@/communities/communitiesStore'
import { translator } from '@/core/i18n'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { hiddenUserNameMarker } from '@/data/specialUsers'
import { sampleConversationRow } from '@/data/sampleRecords'
import { usePresenceStore } from '@/data/stores/presence'
import { useTypingStore } from '@/data/stores/typing'
import type { Conversation } from '@/data/types'
import { conversationFromRow } from '@/messages/repository/conversationRows'
import { useConversationHeader } from './useConversationHeader'

vi.mock('@/communities/communityApi')
const service = vi.mocked(api)

beforeEach(() => {
  setActivePinia(createPinia())
  // The expected subtitles are English sentences.
  translator.locale.value = 'en'
})

function headerOf(fields: Partial<Conversation>, memberCount: number | null = null) {
  const conversation = {
    ...conversationFromRow(sampleConversationRow({ name: 'Ben', peer_user_id: 'ben' })),
    ...fields,
  }
  // run() answers what its function returns; the type allows undefined for a stopped scope, which
  // a new one is not.
  return effectScope().run(() =>
    useConversationHeader({
      conversation: () => conversation,
      isThread: () => false,
      peerProfile: () => null,
      memberCount: () => memberCount,
    }),
  )!
}

it('says of one person what is the newest: typing, online, or when they were last there', () => {
  const header = headerOf({})
  const presence = usePresenceStore()
  // The steps add up: at the last one Ben is both online and typing, and typing wins. One header
  // is read throughout, so it must follow the stores.
  const subtitles = [
    () => {},
    () => presence.setOffline('ben', new Date(Date.now() - 5 * 60_000).toISOString()),
    () => presence.setOnline('ben'),
    () => useTypingStore().setTyping(1, 'ben'),
  ].map((happens) => {
    happens()
    return header.value.subtitle
  })
  expect(subtitles).toEqual(['', 'Last seen 5 min ago', 'Online', 'Typing…'])
})

it('tells nothing about somebody who hides', () => {
  // Online on purpose: the empty subtitle can then only be due to the hidden name.
  usePresenceStore().setOnline('ben')
  expect(headerOf({ name: hiddenUserNameMarker }).value).toMatchObject({ showOnline: false, subtitle: '' })
})

it('names those who type in a group, else counts its members', () => {
  const header = headerOf({ type: 'group' }, 5)
  const lines = [header.value.subtitle]
  // Each name serves as user id too, and each round adds one typist. From the third on only the
  // first is named and the rest are counted, so five give "Ben and 4 more".
  for (const name of ['Ben', 'Eve', 'Ida', 'Jan', 'Kim']) {
    usePeerProfilesStore().setName(name, name)
    useTypingStore().setTyping(1, name)
    lines.push(header.value.subtitle)
  }
  expect(lines).toEqual([
    '5 members',
    'Ben is typing…',
    'Ben and Eve are typing…',
    'Ben and 2 more are typing…',
    'Ben and 3 more are typing…',
    'Ben and 4 more are typing…',
  ])
})

it('calls a channel by its name, with the sign of its kind and all who read it', async () => {
  const [news, talk] = [
    { id: 'news', name: 'News', type: 'announcement', discussion_channel_id: 'talk' },
    { id: 'talk', name: 'What we think', type: 'text' },
  ]
  service.fetchCommunityChannels.mockResolvedValue({ channels: [news, talk] as never, categories: [] })
  service.fetchCommunityMembers.mockResolvedValue([{ user_id: 'ben', role_ids: [] }])
  const channel = (channelId: string) =>
    headerOf({ type: 'community', name: 'Channel chat', communityId: 'c', channelId }).value
  // Nothing of the community is loaded yet: a general title and sign stand in, and the unknown
  // number of members leaves the subtitle empty.
  expect(channel('news')).toMatchObject({ title: 'Channel', channelIcon: 'text', subtitle: '' })
  await useCommunitiesStore().loadChannels('c')
  await useCommunitiesStore().loadMembers('c')
  // 'talk' is a text channel, but 'news' names it as its discussion channel, which gives it the
  // sign for comments.
  expect([channel('news'), channel('talk')]).toMatchObject([
    { title: 'News', channelIcon: 'announcement', subtitle: '1 member' },
    { title: 'What we think', channelIcon: 'comments' },
  ])
})
