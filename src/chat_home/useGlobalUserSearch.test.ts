/*
 * Follows one query through a failed search and a repeated one, with fake timers in place of the
 * typing delay and searchUsers replaced.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { searchUsers, type ContactEntry } from '@/contacts/contactsApi'
import { useGlobalUserSearch } from './useGlobalUserSearch'

vi.mock('@/contacts/contactsApi', () => ({ searchUsers: vi.fn() }))
const ben = { user: { id: 'ben' } } as ContactEntry

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('says that a search failed, and not that there is nobody, until the next one', async () => {
  vi.mocked(searchUsers).mockRejectedValueOnce(new Error('offline')).mockResolvedValue([ben])
  const query = ref('')
  const { results, isLoading, hasFailed, search } = effectScope().run(() =>
    useGlobalUserSearch(
      () => query.value,
      () => true,
    ),
  )!
  const state = () => [isLoading.value, hasFailed.value, results.value.length]
  // Two characters are just enough to start a search.
  query.value = 'be'
  await nextTick()
  // Loading shows before any request is made, during the delay.
  expect(state()).toEqual([true, false, 0])
  await vi.runAllTimersAsync()
  expect(state()).toEqual([false, true, 0])
  // A direct call skips the delay, and its success clears hasFailed.
  await search()
  expect(state()).toEqual([false, false, 1])
})
