/*
 * Covers sending what another app has shared, both files and text, to several chats or to the wall
 * of a group. Reading, uploading and posting are replaced, while the stores and the choosing of
 * chats run for real. Each test fills the pending refs, lets the watchers run, chooses chats and
 * then sends. A failed send must leave enough behind for a second one to finish the work.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { readNativeFile } from '@/core/platform/files'
import { resetUserData } from '@/core/userDataReset'
import { uploadChatMedia, type MediaUploadResult } from '@/data/mediaApi'
import { useConversationsStore } from '@/messages/conversationsStore'
import { postMediaMessage } from '@/messages/repository/mediaPosts'
import { quickPostText } from '@/messages/repository/messages'
import type { Post } from '@/social/posts/postsApi'
import { usePostsStore } from '@/social/posts/postsStore'
import { pendingSharedFiles, pendingSharedText } from './shareIntake'
import { useShareMode } from './useShareMode'

vi.mock('@/core/platform/files', async (original) => ({
  ...(await original<object>()),
  readNativeFile: vi.fn(),
}))
vi.mock('@/data/mediaApi', async (original) => ({ ...(await original<object>()), uploadChatMedia: vi.fn() }))
vi.mock('@/messages/repository/messages', async (original) => ({
  ...(await original<object>()),
  quickPostText: vi.fn(async () => {}),
}))
vi.mock('@/messages/repository/mediaPosts', async (original) => ({
  ...(await original<object>()),
  postMediaMessage: vi.fn(),
}))

const [anna, ben, group] = [1, 2, 3]

beforeEach(() => {
  setActivePinia(createPinia())
  for (const id of [anna, ben]) useConversationsStore().applyRemoteConversation({ id, type: 'direct' })
  useConversationsStore().applyRemoteConversation({ id: group, type: 'group' })
  // Returned so that Vitest calls it after each test; the pending refs live outside pinia, and a
  // new store alone would not empty them.
  return resetUserData
})

it('sends several chats all files or, when one can not be read, none, and says so', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(readNativeFile).mockImplementation(async (path) => {
    // isBack is read when a file is read, not when the mock is set up, so it may be declared
    // further down and flipped between the two sends.
    if (path === '/gone' && !isBack) throw new Error('no such file')
    return new Blob(['…'])
  })
  let isBack = false
  const upload = vi.mocked(uploadChatMedia).mockResolvedValue({} as MediaUploadResult)
  const { toggleSelect, sendShare, problem, isShareMode } = effectScope().run(() => useShareMode())!
  pendingSharedFiles.value = ['/lake', '/gone'].map((path) => ({ path, name: path, mimeType: 'text/plain' }))
  // Gives the watchers their turn before chats are chosen, as a reset that came later would drop
  // the choice.
  await Promise.resolve()
  for (const id of [anna, ben]) toggleSelect(id)
  await sendShare()
  // Even "/lake", which can be read, was not uploaded: nothing is uploaded until all files have
  // been read.
  expect([upload.mock.calls.length, Boolean(problem.value), isShareMode.value]).toEqual([0, true, true])

  isBack = true
  await sendShare()
  // Two uploads for two files, not four: both chats are served from the same uploaded results.
  expect([upload.mock.calls.length, Boolean(problem.value), isShareMode.value]).toEqual([2, false, false])
  expect(vi.mocked(postMediaMessage).mock.calls.map(([id, results]) => [id, results.length])).toEqual([
    [anna, 2],
    [ben, 2],
  ])
})

it('sends several chats a long text in pieces, and under the same ids when only the answer was lost', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // Hits the first piece for anna. Her second piece is not tried in that round, so her pieces can
  // not arrive out of order.
  vi.mocked(quickPostText).mockRejectedValueOnce(new Error('the answer was lost'))
  const { toggleSelect, sendShare } = effectScope().run(() => useShareMode())!
  // 7500 characters, which make two pieces for each chat.
  pendingSharedText.value = 'word '.repeat(1500)
  await nextTick()
  for (const id of [anna, ben]) toggleSelect(id)
  await sendShare()
  await sendShare()
  const posts = vi.mocked(quickPostText).mock.calls.map(([id, text, clientId]) => ({ id, text, clientId }))
  const [lost, ...again] = posts.filter(({ id }) => id === anna)
  // The second round repeats the lost piece with the same text and clientId, then adds the piece
  // that was still missing.
  expect(again).toEqual([lost, expect.anything()])
  // Two chats with two pieces each make four ids; a new id for the repeated piece would make five.
  expect(new Set(posts.map(({ clientId }) => clientId)).size).toBe(4)
})

it('publishes on the wall of a group what another app has shared, and shows it there', async () => {
  vi.mocked(readNativeFile).mockResolvedValue(new Blob(['…']))
  // The answer carries no file name, so the one expected in the post has to come from the shared
  // file.
  vi.mocked(uploadChatMedia).mockResolvedValue({ media_id: 'm', media_type: 'file' } as MediaUploadResult)
  const publish = vi.spyOn(usePostsStore(), 'createPost').mockResolvedValue({} as Post)
  const { toggleSelect, sendShare } = effectScope().run(() => useShareMode())!
  pendingSharedText.value = 'The way there'
  pendingSharedFiles.value = [{ path: '/map', name: 'map.pdf', mimeType: 'application/pdf' }]
  await nextTick()
  toggleSelect(group)
  expect(await sendShare()).toBe(group)
  // A single call: the text and the file go into one post, and the chat's numeric id becomes a
  // string as owner_id.
  expect(publish.mock.calls).toMatchObject([
    [
      {
        text: 'The way there',
        media: [{ media_id: 'm', kind: 'file', file_name: 'map.pdf' }],
        owner_id: '3',
      },
    ],
  ])
  // Delivery has used up the shared text, so it is not offered a second time.
  expect(pendingSharedText.value).toBeNull()
})
