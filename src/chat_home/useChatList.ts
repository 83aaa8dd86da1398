// All there is to show of the chat list, from the first moment on.
import { computed, watch } from 'vue'
import { connectivityState } from '@/core/connectivity'
import { currentUser } from '@/core/session/useAuth'
import { keepChatListSnapshot, readChatListSnapshot } from '@/messages/chatListSnapshot'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessengerRuntimeStore } from '@/runtime/runtime'

const snapshotDelayMs = 1000

/** Loads the list as soon as there is a database to load it from. */
export function useChatList() {
  const runtime = useMessengerRuntimeStore()
  const store = useConversationsStore()

  watch(
    () => runtime.isReady,
    (isReady) => {
      if (isReady && !store.isLoading && !store.items.length) void store.load()
    },
    { immediate: true },
  )

  /** Why there are no chats although there may be some */
  const missing = computed(() => {
    if (store.items.length || store.isComplete) return null
    if (!runtime.isReady || store.isLoading || store.isSyncing) return 'loading'
    if (store.error) return 'failed'
    return connectivityState.value === 'ok' ? null : 'offline'
  })

  const snapshot = computed(() => (currentUser.value ? readChatListSnapshot(currentUser.value.id) : []))
  watch(
    () => store.items,
    (items, _before, onCleanup) => {
      if (!items.length || !currentUser.value) return
      const timer = setTimeout(keepChatListSnapshot, snapshotDelayMs, currentUser.value.id, items)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )

  return { missing, items: computed(() => (missing.value ? snapshot.value : store.inOrder)) }
}
