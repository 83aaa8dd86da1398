import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { readNativeFile } from '@/core/platform/files'
import { resetUserData } from '@/core/userDataReset'
import { uploadChatMedia, type MediaUploadResult } from '@/data/mediaApi'
import { useConversationsStore } from '@/messages/conversationsStore'
import { postMediaMessage } from '@/messages/repository/mediaPosts'
import { pendingSharedFiles } from './shareIntake'
import { useShareMode } from './useShareMode'

vi.mock('@/core/platform/files', async (original) => ({
  ...(await original<object>()),
  readNativeFile: vi.fn(),
}))
vi.mock('@/data/mediaApi', async (original) => ({ ...(await original<object>()), uploadChatMedia: vi.fn() }))
vi.mock('@/messages/repository/mediaPosts', async (original) => ({
  ...(await original<object>()),
  postMediaMessage: vi.fn(),
}))

const [anna, ben] = [1, 2]

beforeEach(() => {
  setActivePinia(createPinia())
  for (const id of [anna, ben]) useConversationsStore().applyRemoteConversation({ id, type: 'direct' })
  return resetUserData
})

it('sends several chats all files or, when one can not be read, none, and says so', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(readNativeFile).mockImplementation(async (path) => {
    if (path === '/gone' && !isBack) throw new Error('no such file')
    return new Blob(['…'])
  })
  let isBack = false
  const upload = vi.mocked(uploadChatMedia).mockResolvedValue({} as MediaUploadResult)
  const { toggleSelect, sendShare, hasFailed, isShareMode } = effectScope().run(() => useShareMode(() => {}))!
  pendingSharedFiles.value = ['/lake', '/gone'].map((path) => ({ path, name: path, mimeType: 'text/plain' }))
  await Promise.resolve()
  for (const id of [anna, ben]) toggleSelect(id)
  await sendShare()
  expect([upload.mock.calls.length, hasFailed.value, isShareMode.value]).toEqual([0, true, true])

  isBack = true
  await sendShare()
  expect([upload.mock.calls.length, hasFailed.value, isShareMode.value]).toEqual([2, false, false])
  expect(vi.mocked(postMediaMessage).mock.calls.map(([id, results]) => [id, results.length])).toEqual([
    [anna, 2],
    [ben, 2],
  ])
})
