/*
 * Plays shares from other apps, absences from the app and posts shared within it in different
 * orders, and checks which pending values are left. The platform mocks keep the registered
 * handlers in `listeners`, and `steps` calls those handlers or sets the pending post itself.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import type { Router } from 'vue-router'
import { resetUserData } from '@/core/userDataReset'
import { pendingPostShare } from '@/messages/pendingPostShare'
import { installShareIntakeListeners, pendingSharedFiles, pendingSharedText } from './shareIntake'
import { usePostShareMode } from './usePostShareMode'

/**
 * Hoisted because `vi.mock` factories run before ordinary constants of the module are set.
 */
const listeners = vi.hoisted(() => new Map<string, (event: unknown) => void>())
vi.mock('@/core/platform/device', async (original) => ({
  ...(await original<object>()),
  isPhone: () => true,
}))
vi.mock('@/core/platform/lifecycle', async (original) => ({
  ...(await original<object>()),
  onActiveChange: (handler: () => void) => void listeners.set('activeChange', handler),
}))
vi.mock('@/core/platform/share', () => ({
  Share: {
    addListener: async (event: string, handler: () => void) => void listeners.set(event, handler),
    getSharedText: async () => ({}),
    getSharedFiles: async () => ({}),
  },
}))

beforeEach(() => {
  setActivePinia(createPinia())
  // Vitest runs the returned function after each test; the pending values live at module level and
  // would otherwise reach the next case.
  return async () => {
    pendingPostShare.value = null
    await resetUserData()
  }
})

const photo = { path: '/lake', name: 'lake.jpg', size: 1, mimeType: 'image/jpeg' }
const steps = {
  text: () => listeners.get('shareReceived')!({ text: 'Hi' }),
  photo: () => listeners.get('shareFilesReceived')!({ files: [photo] }),
  post: () => void (pendingPostShare.value = { postId: 'p', label: 'Pie' }),
  away: () => listeners.get('activeChange')!(false),
}

it.each<[(keyof typeof steps)[], string[]]>([
  [
    ['text', 'photo'],
    ['text', 'photo'],
  ],
  [['text', 'away', 'photo'], ['photo']],
  [['photo', 'away', 'text'], ['text']],
  [['post', 'text'], ['text']],
  [['text', 'away', 'post'], ['post']],
])('after %j waits for its chats: %j', async (happened, expected) => {
  const router = { push: async () => {}, isReady: async () => {} } as unknown as Router
  // Installing again for each case starts with `isNew` true, and the new handlers replace the old
  // ones under the same keys.
  installShareIntakeListeners(router)
  const scope = effectScope()
  scope.run(usePostShareMode)
  await nextTick()
  // The wait matters: `receive` sets its pending value only once `router.push` has settled.
  for (const step of happened) await steps[step]()
  const waiting = {
    text: pendingSharedText.value,
    photo: pendingSharedFiles.value.length,
    post: pendingPostShare.value,
  }
  // Keeps the names of what is still waiting: null and a length of 0 drop out.
  expect(Object.entries(waiting).flatMap(([what, value]) => (value ? what : []))).toEqual(expected)
  scope.stop()
})
