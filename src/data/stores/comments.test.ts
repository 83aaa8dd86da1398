/*
 * Checks which posts the comments store asks about, and what it keeps when answers fail, arrive
 * late or bring bad values. The transport is mocked, and each test gets a new store, so the
 * requests counted are its own.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { resetUserData } from '@/core/userDataReset'
import { chatRequest } from '../chatTransport'
import { useCommentsStore } from './comments'

vi.mock('../chatTransport')
const request = vi.mocked(chatRequest)
const answer = (...items: unknown[]) => ({ data: items })
const comments = (messageId: number, count: unknown) => ({
  message_id: messageId,
  comments: { conversation_id: 1, message_id: messageId, count, views: 9 },
})
const asked = () => request.mock.calls.map(([path, options]) => [path, options?.query?.message_ids])

let store: ReturnType<typeof useCommentsStore>
beforeEach(() => {
  request.mockReset()
  setActivePinia(createPinia())
  store = useCommentsStore()
})

it('asks once for each post, and again only for what failed', async () => {
  request.mockRejectedValueOnce(new Error('offline'))
  // The duplicate, 0 and -1 are dropped, which leaves '3'. The failed request does not reject
  // here.
  await store.ensure(1, [3, 0, -1, 3])
  request.mockResolvedValue(answer(comments(3, 'x'), comments(4, 2), { message_id: 5 }, null))
  // Post 3 is asked again after its failure. The repeat asks nothing, not even for 5, whose answer
  // had no comments. The count 'x' is read as 0.
  await store.ensure(1, [3, 4, 5])
  await store.ensure(1, [3, 4, 5])
  expect(asked()).toEqual([
    ['/v1/chat/conversations/1/comments', '3'],
    ['/v1/chat/conversations/1/comments', '3,4,5'],
  ])
  expect([3, 4, 5].map((id) => store.get(id)?.count)).toEqual([0, 2, undefined])
})

it('keeps what came over the socket while the answer was under way', async () => {
  // Holds the answer back until the socket's count of 8 is in; the later 7 must not replace it.
  let give = (_: unknown) => {}
  request.mockReturnValue(new Promise((resolve) => (give = resolve)))
  const loading = store.ensure(1, [3, 4])
  store.apply(3, { conversationId: 1, messageId: 3, count: 8, views: 9 })
  give(answer(comments(3, 7), comments(4, 7)))
  await loading
  expect([store.get(3)?.count, store.get(4)?.count]).toEqual([8, 7])
})

it('refreshes a long channel in several short requests, and nothing of the user before', async () => {
  request.mockResolvedValue(answer())
  await store.ensure(
    1,
    Array.from({ length: 250 }, (_, index) => index + 1),
  )
  // Forgets the calls made by ensure, so that the three counted below come from refresh alone.
  // Each part is sent although all of them fail.
  request.mockReset().mockRejectedValue(new Error('offline'))
  await store.refresh(1)
  expect(
    request.mock.calls.map(([, options]) => String(options?.query?.message_ids).split(',').length),
  ).toEqual([100, 100, 50])
  await resetUserData()
  await store.refresh(1)
  expect(request).toHaveBeenCalledTimes(3)
})
