/*
 * Opens chats in bare effect scopes and compares, as one ordered log, what the opening asked of
 * the stores, the realtime client and the panel. Stubs write into `log` instead of doing the work,
 * and a load stays pending until the test calls `loaded`, so a test decides whether the reader
 * leaves before or after it. Stopping the scope stands for closing the panel.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope, ref } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import * as push from '@/core/push'
import { messengerRealtime } from '@/data/realtime/client'
import { useMessagesStore } from '@/messages/messagesStore'
import { useMessengerRuntimeStore } from '@/runtime/runtime'
import { useComposerStore } from './composer/composerStore'
import { useConversationOpening } from './useConversationOpening'

/** What the service and the panel were asked for */
let log: string[]
/** Loading takes until this is called. */
let loaded: (isLoaded?: boolean) => void
/**
 * Not reset between tests: whoever sets it to false has to set it back, as the sharing test does,
 * or later panels would have no sender.
 */
const hasList = ref(true)
/**
 * The opening goes on only after an animation frame and a timeout, so 50 ms of real time pass
 * before the log is compared.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 50))

beforeEach(() => {
  setActivePinia(createPinia())
  log = []
  const messages = useMessagesStore()
  vi.spyOn(messages, 'loadThread').mockImplementation((id, viewer, options) => {
    log.push(`load ${id} for ${viewer}${options?.forceSync ? ' anew' : ''}`)
    // Each load replaces `loaded`, which therefore settles the latest one only.
    return new Promise((resolve) => (loaded = (isLoaded = true) => resolve(isLoaded)))
  })
  vi.spyOn(messages, 'markConversationRead').mockImplementation(async (id) => void log.push(`read ${id}`))
  vi.spyOn(messengerRealtime, 'subscribeConversation').mockImplementation(
    (id) => void log.push(`follow ${id}`),
  )
  vi.spyOn(messengerRealtime, 'unsubscribeConversation').mockImplementation(
    (id) => void log.push(`unfollow ${id}`),
  )
  useMessengerRuntimeStore().userId = 'anna'
  useMessengerRuntimeStore().isReady = true
})

/**
 * The store is ready by default, so the immediate watch starts loading inside this call and the
 * load entry is logged before it returns. The result closes the panel.
 */
function open(id: number): () => void {
  const panel = effectScope()
  async function sendSharedFiles() {
    log.push(
      `send ${useComposerStore()
        .takeSharedFiles(id)
        .map(({ name }) => name)}`,
    )
  }
  panel.run(() =>
    useConversationOpening(id, {
      refreshPeer: async () => void log.push('peer'),
      showNewest: () => void log.push('newest'),
      sharedFilesSender: () => (hasList.value ? sendSharedFiles : undefined),
    }),
  )
  return () => panel.stop()
}

it('loads a chat, follows it and marks it read; a tapped notification makes it ask the service', async () => {
  vi.spyOn(push, 'consumeOpenedFromPush').mockReturnValueOnce(true)
  open(5)
  expect(useMessagesStore().activeConversationId).toBe(5)
  loaded()
  await settle()
  expect(log).toEqual(['load 5 for anna anew', 'follow 5', 'read 5', 'peer', 'newest'])
})

it('sends what was shared into the chat before it is loaded, as soon as it can be shown, and while it is open', async () => {
  const composer = useComposerStore()
  const share = (id: number, name: string) =>
    composer.shareFilesInto(id, [{ path: name, name, mimeType: '' }])
  const sent = () => log.filter((entry) => entry.startsWith('send'))
  hasList.value = false
  share(5, 'lake')
  // This panel closes while there is no list, so it takes nothing: "lake" stays in the composer
  // and goes out together with "river" from the next panel.
  open(5)()
  share(5, 'river')
  open(5)
  expect(sent()).toEqual([])
  hasList.value = true
  await settle()
  expect(sent()).toEqual(['send lake,river'])
  // Chat 7 has no panel here, so "cat" must not appear among what chat 5 sends.
  share(7, 'cat')
  share(5, 'map')
  await settle()
  expect(sent()).toEqual(['send lake,river', 'send map'])
})

it('follows nothing and sends nothing once its reader has left', async () => {
  const close = open(5)
  // Leaving comes before the load settles. "unfollow 5" is from the disposal; the load that ends
  // afterwards finds the panel closed and adds neither follow, read, peer nor newest.
  close()
  loaded()
  await settle()
  expect(log).toEqual(['load 5 for anna', 'unfollow 5'])
  expect(useMessagesStore().activeConversationId).toBeNull()
})

it('leaves the chat alone that was opened over it', () => {
  const close = open(5)
  open(7)
  // The active chat is 7 by now, so closing 5 must not reset it to null.
  close()
  expect(useMessagesStore().activeConversationId).toBe(7)
})

it('waits for the local database after a reload', async () => {
  const runtime = useMessengerRuntimeStore()
  runtime.isReady = false
  open(5)
  expect(log).toEqual([])
  runtime.isReady = true
  await settle()
  expect(log).toEqual(['load 5 for anna'])
})

it('marks nothing read that did not come', async () => {
  open(5)
  // False is a load that settled without its messages: the chat is still followed, but marking it
  // read is skipped.
  loaded(false)
  await settle()
  expect(log).not.toContain('read 5')
})
