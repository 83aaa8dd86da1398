/*
 * Runs the loaders of shared media against a fake service that hands out prepared pages in turn,
 * and checks which links are kept and how many requests it takes to look for one message.
 */
import { expect, it } from 'vitest'
import { fakeService, type Asked } from '@/core/session/fakeService'
import { fetchSharedLinks, loadSharedMediaAround } from './sharedMedia'

let asked: Asked[] = []
function answerWith(pages: unknown[][]) {
  // The request being answered already counts in `asked`, so the first gets `pages[0]`. `has_more`
  // turns false only with the last prepared page.
  asked = fakeService(() => {
    const data = pages[asked.length - 1] ?? []
    return { status: 200, body: { data, meta: { has_more: asked.length < pages.length } } }
  })
}

it('lists links to the web and nothing else that could be opened', async () => {
  const link = { message_id: 1, created_at: 'then' }
  answerWith([
    [
      { ...link, url: ' https://a.test/page ', title: ' A ' },
      { ...link, url: 'http://b.test', domain: 'B' },
      { ...link, url: 'javascript:alert(1)' },
      { ...link, url: 'intent://x' },
      { ...link, url: 'https://c.test', message_id: 0 },
      null,
    ],
  ])
  const { links } = await fetchSharedLinks(1)
  expect(links.map(({ url, hostname, title }) => [url, hostname, title])).toEqual([
    ['https://a.test/page', 'a.test', 'A'],
    ['http://b.test/', 'b.test', null],
  ])
})

it.each([
  [9, 1, [8, 9]],
  [5, 2, [4, 5, 8, 9]],
  [1, 2, [4, 5, 8, 9]],
])('looks for the pictures around message %i in %i pages', async (id, requests, found) => {
  const page = (...ids: number[]) => ids.map((one) => ({ id: one, conversation_id: 1, type: 'image' }))
  // The search ends after two requests. Message 1 is on the third page, so it stays unfound and
  // `hasMore` is still true.
  answerWith([page(9, 8), page(5, 4), page(1)])
  const { messages, hasMore } = await loadSharedMediaAround(1, 'image', id, 'anna')
  expect(messages.map((message) => message.id).sort()).toEqual(found)
  expect(asked).toHaveLength(requests)
  // 8 is the smallest id of the first page.
  if (requests > 1) expect(asked[1]!.address).toContain('kind=photo&limit=50&before_id=8')
  expect(hasMore).toBe(true)
})
