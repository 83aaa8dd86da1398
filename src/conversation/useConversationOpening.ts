import { nextTick, onScopeDispose, watch } from 'vue'
import { consumeOpenedFromPush, setActiveNotificationConversation } from '@/core/push'
import { messengerRealtime } from '@/data/realtime/client'
import { useTypingStore } from '@/data/stores/typing'
import { useMessagesStore } from '@/messages/messagesStore'
import { useMessengerRuntimeStore } from '@/runtime/runtime'
import { useComposerStore } from './composer/composerStore'

interface Opened {
  refreshPeer: () => Promise<void>
  showNewest: () => void
  /** There is none until the chat has a list to show them. */
  sharedFilesSender: () => (() => Promise<void>) | undefined
}

/** Requests would hold up the messages on their way to the screen; and what nobody sees was not read. */
const painted = (): Promise<void> =>
  new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))

/** Opens a chat for its reader; when the calling panel goes, nothing of that is left behind. */
export function useConversationOpening(
  conversationId: number,
  { refreshPeer, showNewest, sharedFilesSender }: Opened,
): void {
  const messages = useMessagesStore()
  const typing = useTypingStore()
  const runtime = useMessengerRuntimeStore()
  const composer = useComposerStore()
  let isOpen = true

  async function open(viewerId: string | null): Promise<void> {
    messages.setActiveConversation(conversationId)
    setActiveNotificationConversation(conversationId)
    typing.clearConversation(conversationId)
    const forceSync = consumeOpenedFromPush(conversationId)
    const isLoaded = await messages.loadThread(conversationId, viewerId, { forceSync })
    await painted()
    // The reader may have left: the subscription would outlive the panel, and be renewed at every reconnect.
    if (!isOpen) return
    messengerRealtime.subscribeConversation(conversationId)
    // Messages that did not come were not read.
    const marked = isLoaded && messages.markConversationRead(conversationId)
    void refreshPeer()
    await marked
    await nextTick()
    if (!isOpen) return
    showNewest()
  }

  // Not after the chat is loaded: its reader may have left by then. Beside the list it may also be open already when
  // something is shared into it.
  watch(
    () => (runtime.isReady && composer.hasSharedFiles(conversationId) ? sharedFilesSender() : undefined),
    (send) => void send?.(),
    { immediate: true },
  )

  // After a reload the panel is there before the local database is.
  watch(
    () => runtime.isReady,
    (isReady) => isReady && open(runtime.userId),
    { immediate: true },
  )

  onScopeDispose(() => {
    isOpen = false
    messengerRealtime.unsubscribeConversation(conversationId)
    typing.clearConversation(conversationId)
    // Another chat may have been opened over this one.
    if (messages.activeConversationId !== conversationId) return
    messages.setActiveConversation(null)
    setActiveNotificationConversation(null)
  })
}
