/*
 * Runs the polls store as different users and checks what it keeps, how votes are toggled and how
 * `buildPollView` counts them. `signIn` resets the user's data, begins a session and returns a
 * store in a new Pinia. A test creates a poll, gets its id from the message through `pollIdOf`,
 * and reads the result as a view for one user. Local storage is emptied before each test, so polls
 * last over a sign-in but not into the next test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { beginUserSession } from '@/core/session/generation'
import { currentUser, type SessionUser } from '@/core/session/useAuth'
import { resetUserData } from '@/core/userDataReset'
import { buildPollView, type PollDraft } from './pollsDb'
import { usePollsStore } from './pollsStore'

const signIn = async (id: string) => {
  await resetUserData()
  beginUserSession(id)
  setActivePinia(createPinia())
  currentUser.value = { id, name: '' } as SessionUser
  return usePollsStore()
}
/**
 * The spaces around 'sea' and the empty third option are there on purpose: a poll made from this
 * has just the options 'lake' and 'sea'.
 */
const draft = (fields: Partial<PollDraft> = {}): PollDraft => ({
  question: 'Where?',
  multiple: false,
  options: ['lake', ' sea ', ''],
  ...fields,
})

beforeEach(() => localStorage.clear())

it('keeps each user their own polls, over a restart', async () => {
  const anna = await signIn('anna')
  await anna.createPoll(1, draft())
  await (await signIn('ben')).createPoll(1, draft({ question: 'What?' }))
  const again = await signIn('anna')
  await again.ensureLoaded(1)
  const [message] = again.pollsFor(1)
  expect(again.pollsFor(1)).toEqual([message])
  expect(again.message(message!.id)).toBe(message)
  expect(again.pollView(1, again.pollIdOf(message!.id), 'anna')).toMatchObject({
    question: 'Where?',
    options: [{ text: 'lake' }, { text: 'sea' }],
  })
})

// Each entry of the third column is one call, and an inner array votes for several options at
// once. [[0, 2], 0] first chooses 0 and 2, then takes 0 back, which leaves [2]; [[2, 0]] comes
// back in ascending order.
it.each<[string, boolean, (number | number[])[], number[]]>([
  ['a single choice', false, [1], [1]],
  ['one that is taken back', false, [1, 1], []],
  ['another one in its place', false, [1, 0], [0]],
  ['several', true, [[2, 0]], [0, 2]],
  ['several, one of them taken back', true, [[0, 2], 0], [2]],
])('counts %s', async (_, multiple, votes, expected) => {
  const store = await signIn('anna')
  const message = await store.createPoll(1, draft({ multiple, options: ['a', 'b', 'c'] }))
  const id = store.pollIdOf(message!.id)
  for (const vote of votes) await store.toggleVote(1, id, vote)
  expect(store.pollView(1, id, 'anna')?.myVotes).toEqual(expected)
})

it('loses no vote when two are counted at once, and finds no poll of another chat', async () => {
  const store = await signIn('anna')
  const message = await store.createPoll(1, draft({ multiple: true }))
  const id = store.pollIdOf(message!.id)
  // Neither vote waits for the other. If both began from the same stored poll, the later one to be
  // saved would wipe out the first.
  await Promise.all([store.toggleVote(1, id, 0), store.toggleVote(1, id, 1)])
  expect(store.pollView(1, id, 'anna')?.myVotes).toEqual([0, 1])
  await expect(store.toggleVote(2, id, 0)).rejects.toThrow('poll_not_found')
})

it('adds up the votes of all, and hides results until their time', () => {
  const poll = {
    id: 'p',
    conversationId: 1,
    senderId: 'a',
    senderName: 'A',
    createdAt: '',
    question: '',
    multiple: true,
    anonymous: false,
    options: ['x', 'y'],
    votes: { a: [0, 1], b: [1] },
  }
  // A number is an offset from now in milliseconds, while a string is passed on as it is, to try
  // something that is no time.
  const until = (ms: number | string) =>
    buildPollView(
      { ...poll, hide_results_until: typeof ms === 'string' ? ms : new Date(Date.now() + ms).toISOString() },
      'b',
    )
  // 'a' chose both options and 'b' the second, so they have 1 and 2 votes; the total of 3 counts
  // votes, not the two voters. An empty question gets a default title.
  expect(until(3_600_000)).toMatchObject({
    question: 'Опрос',
    options: [{ votes: 1 }, { votes: 2 }],
    totalVotes: 3,
    resultsHidden: true,
  })
  expect([until(-3_600_000).resultsHidden, until('soon').resultsHidden]).toEqual([false, false])
})
