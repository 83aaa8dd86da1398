/*
 * Checks the paging of a tab with the requests mocked: which answers count when the list is loaded
 * anew, and what a failure does to `hasMore`. Answers are queued in the order in which `load` asks
 * for them.
 */
import { expect, it, vi } from 'vitest'
import { sampleMessage } from '@/data/sampleRecords'
import { fetchSharedMedia } from '@/messages/sharedMedia'
import { useSharedMediaTab } from './useSharedMediaTab'

vi.mock('@/messages/sharedMedia', () => ({ fetchSharedMedia: vi.fn(), fetchSharedLinks: vi.fn() }))
const fetch = vi.mocked(fetchSharedMedia)
const page = (...ids: number[]) => ({
  messages: ids.map((id) => sampleMessage({ id })),
  hasMore: ids.length > 1,
})

it('leaves no gap when the list is emptied while a later page is on its way', async () => {
  const tab = useSharedMediaTab(() => 1, 'photo')
  const ids = () => tab.messages.value.map(({ id }) => id)
  fetch.mockResolvedValueOnce(page(9, 8))
  await tab.load(true)
  let answer = (_page: ReturnType<typeof page>) => {}
  fetch.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const later = tab.load(false)
  // 8 is the smallest id of the first page [9, 8], so the next page begins below it.
  expect(fetch.mock.lastCall?.[2]).toEqual({ before_id: 8 })
  fetch.mockResolvedValueOnce(page(10, 9))
  await tab.load(true)
  // Comes after the list was begun anew. Appending it would give 10, 9, 7, 6, with 8 missing and
  // never asked for again.
  answer(page(7, 6))
  await later
  expect([ids(), tab.isLoadingMore.value]).toEqual([[10, 9], false])
})

it('asks again for a later page that failed, but not for a first one', async () => {
  const tab = useSharedMediaTab(() => 1, 'photo')
  fetch.mockResolvedValueOnce(page(9, 8))
  await tab.load(true)
  fetch.mockRejectedValueOnce(new Error('offline'))
  await tab.load(false)
  expect([tab.loadError.value, tab.hasMore.value]).toEqual([true, true])
  fetch.mockRejectedValueOnce(new Error('offline'))
  await tab.load(true)
  expect([tab.loadError.value, tab.hasMore.value]).toEqual([true, false])
})
