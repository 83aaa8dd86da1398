/*
 * Checks how mentions are found in a text, suggested while one is typed, and collected again when
 * the message goes out. Profiles, participants and community members are mocked, while picking
 * runs through the real apply and collect. The people differ in just what decides a suggestion:
 * name, username, nickname, or no profile at all.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useCommunitiesStore } from '@/communities/communitiesStore'
import { beginUserSession } from '@/core/session/generation'
import { currentUser, type SessionUser } from '@/core/session/useAuth'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import type { Conversation, PeerProfile } from '@/data/types'
import { fetchParticipants } from '@/messages/repository/conversations'
import { mentionSpans, useMentionAutocomplete } from './useMentionAutocomplete'

vi.mock('@/messages/repository/conversations', () => ({ fetchParticipants: vi.fn() }))

/**
 * Ben's profile name shares nothing with his username, so a match shows which was searched.
 * Grace's name loses its "@" in the list, Vera has no username to insert, and whoever has no
 * profile is not suggested.
 */
const people: Record<string, Partial<PeerProfile> | null> = {
  anna: { name: 'Anna', username: 'anna' },
  ben: { name: 'My rival', username: 'ben_c' },
  grace: { name: '@grace', username: 'grace' },
  vera: { name: 'Vera', username: null },
  nobody: null,
}
const picked = [
  { userId: 'ben', label: 'Ben' },
  { userId: 'bc', label: 'Ben Carter' },
]

beforeEach(() => {
  setActivePinia(createPinia())
  // Anna is the one who writes, and is missing from each list of suggestions below.
  currentUser.value = { id: 'anna', name: 'Anna' } as SessionUser
  beginUserSession('anna')
  const profiles = usePeerProfilesStore()
  vi.spyOn(profiles, 'ensure').mockResolvedValue()
  vi.spyOn(profiles, 'getProfile').mockImplementation((id) => people[id] as PeerProfile)
  vi.spyOn(profiles, 'nameFor').mockImplementation((id) => people[id]?.name ?? null)
  // Reset first, or answers set by an earlier test would carry over.
  vi.mocked(fetchParticipants)
    .mockReset()
    .mockResolvedValue(Object.keys(people).map((id) => ({ id })))
})

it.each<[string, [string, number, number][]]>([
  ['hi @Ben, and @Benjamin', [['ben', 3, 4]]],
  ['@Benjamin (@Ben)', [['ben', 11, 4]]],
  ['🦊 @Ben', [['ben', 3, 4]]],
  ["@Ben-Ami, @Ben2, @Ben_, @Ben\u0301: @Ben's", [['ben', 31, 4]]],
  ['@Ben… so', [['ben', 0, 4]]],
  ['@Ben🦊', [['ben', 0, 4]]],
  ['@Ben Carter', [['ben', 0, 4]]], // whoever was picked first has the place
  ['@Ben Carter @Ben Carter', [['ben', 0, 4], ['bc', 12, 11]]], // prettier-ignore
  ['no more', []],
])('finds the names in "%s"', (text, expected) => {
  expect(mentionSpans(text, picked)).toEqual(
    expected.map(([userId, offset, length]) => ({ userId, offset, length })),
  )
})

function write(type: string) {
  const text = ref('')
  const mentions = effectScope().run(() =>
    useMentionAutocomplete({
      text: () => text.value,
      // The caret stays at the end, as if the text had just been typed.
      caret: () => text.value.length,
      conversation: () => ({ id: 1, type, communityId: 'sky' }) as Conversation,
    }),
  )!
  return { text, mentions }
}

// Kind of chat, what is written, the names suggested, and the text once the first is applied.
// Without a suggestion nothing is applied, so the last is left out.
it.each<[string, string, string[], string?]>([
  ['group', '@', ['My rival', 'grace', 'Vera'], '@ben_c '],
  ['group', 'hi @RIV', ['My rival'], 'hi @ben_c '],
  ['group', '@ver', ['Vera'], '@anonymous '],
  ['group', 'mail@', []],
  ['group', '@b c', []],
  ['direct', '@', []],
  ['community', '@', ['Big Ben', 'grace'], '@Big Ben '], // by the names that they have there
  ['community', '@riv', ['Big Ben'], '@Big Ben '], // and by those above their messages
])('suggests in a %s chat for "%s": %s', async (type, written, expected, inserted) => {
  vi.spyOn(useCommunitiesStore(), 'loadMembers').mockResolvedValue()
  // Ben's nickname is trimmed, Grace's empty one gives way to her profile name, and Vera is no
  // member, so she is not suggested.
  vi.spyOn(useCommunitiesStore(), 'members').mockReturnValue([
    { user_id: 'anna', role_ids: [], nickname: 'Annie' },
    { user_id: 'ben', role_ids: [], nickname: ' Big Ben' },
    { user_id: 'grace', role_ids: [], nickname: '' },
  ])
  const { text, mentions } = write(type)
  text.value = written
  await nextTick()
  await vi.waitFor(() => expect(mentions.suggestions.value.map(({ name }) => name)).toEqual(expected))
  const [first] = mentions.suggestions.value
  const applied = first && mentions.apply(first)
  expect(applied?.text).toBe(inserted)
  // Also when its writer comes back to the draft after a restart.
  setActivePinia(createPinia())
  // A new instance with empty stores has to find the mention, so it cannot lean on what the first
  // one kept in itself.
  if (applied) expect(write(type).mentions.collect(applied.text)).toHaveLength(1)
})

it('suggests those, too, who have joined since the last "@"', async () => {
  // Holds for the first request only; the second "@" gets the full list from beforeEach.
  vi.mocked(fetchParticipants).mockResolvedValueOnce([{ id: 'grace' }])
  const { text, mentions } = write('group')
  const sees = (...names: string[]) =>
    vi.waitFor(() => expect(mentions.suggestions.value.map(({ name }) => name)).toEqual(names))
  text.value = '@'
  await sees('grace')
  text.value = ''
  // Lets the empty text be noticed. Without the tick a watcher would find the same "@" as before,
  // and nothing would be asked again.
  await nextTick()
  text.value = '@'
  await sees('My rival', 'grace', 'Vera')
})

it('tells two people apart who are called the same, though the first is taken out again', async () => {
  // Added after beforeEach has listed the people, so the participants are set anew below.
  people.zoe = { name: 'Zoe', username: null }
  vi.mocked(fetchParticipants).mockResolvedValue([{ id: 'vera' }, { id: 'zoe' }])
  const { text, mentions } = write('group')
  for (const name of ['Vera', 'Zoe']) {
    text.value += `@${name}`
    await vi.waitFor(() => expect(mentions.suggestions.value).toMatchObject([{ name }]))
    text.value = mentions.apply(mentions.suggestions.value[0]!)!.text
    await nextTick()
  }
  text.value = text.value.replace('@anonymous ', '')
  expect(mentions.collect(text.value)).toMatchObject([{ userId: 'zoe' }])
})
