/*
 * Drives the store of past calls through requests that stay open until the test settles them by
 * their place in `answers`, so that it decides which one ends first and what happens in between.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { useCallHistoryStore } from './callHistoryStore'

const answers = vi.hoisted(() => [] as { resolve: (answer: object) => void; reject: () => void }[])
vi.mock('@/data/chatTransport', () => ({
  chatRequest: () => new Promise((resolve, reject) => answers.push({ resolve, reject })),
}))

it('loads once for each user, again when asked to, and keeps what it has when that fails', async () => {
  setActivePinia(createPinia())
  const history = useCallHistoryStore()
  const first = Promise.all([history.load(), history.load()])
  expect(answers.length).toBe(1)
  answers[0]!.resolve({ data: [{ call_id: 'a', caller_id: 'ben', callee_id: 'anna' }] })
  await first
  await history.load()
  expect([answers.length, history.items.length]).toEqual([1, 1])

  // Forced, it asks although the list is there. The failure sets `error`, and the entry from
  // before stays.
  const again = history.load(true)
  answers[1]!.reject()
  await again
  expect([history.error, history.loading, history.items.length]).toEqual([true, false, 1])

  // This request is still open when the user changes. Its answer comes while the next user's is
  // awaited: it may neither fill the list nor end `loading`.
  const late = history.load(true)
  endUserSession()
  await resetUserData()
  const next = history.load()
  answers[2]!.resolve({ data: [{ call_id: 'of the user before' }] })
  await late
  expect([history.loading, history.items]).toEqual([true, []])
  answers[3]!.resolve({})
  await next
  expect([history.loaded, history.loading]).toEqual([true, false])
})
