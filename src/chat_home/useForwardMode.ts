// Choosing in the chat list who gets the messages that were picked in a conversation.
import { computed, ref, shallowRef, watch } from 'vue'
import { useComposerStore, type ForwardQueue } from '@/conversation/composerStore'
import { useConversationsStore } from '@/messages/conversationsStore'
import { forwardMessages } from '@/messages/repository/messages'

export function useForwardMode(openConversation: (conversationId: number) => unknown) {
  const conversations = useConversationsStore()
  const composer = useComposerStore()

  /** In the order in which they were chosen */
  const selectedIds = ref<number[]>([])
  const queueOnItsWay = shallowRef<ForwardQueue | null>(null)
  const isSending = computed(
    () => queueOnItsWay.value !== null && queueOnItsWay.value === composer.forwardQueue,
  )
  const hasFailed = ref(false)
  const forwardMode = computed(
    () => composer.forwardQueue !== null && composer.forwardQueue.targetId === undefined,
  )
  const selectedConversations = computed(() =>
    selectedIds.value.flatMap((id) => conversations.byId.get(id) ?? []),
  )

  watch(
    () => composer.forwardQueue,
    () => {
      selectedIds.value = []
      hasFailed.value = false
    },
  )

  function toggleSelect(conversationId: number): void {
    hasFailed.value = false
    selectedIds.value = selectedIds.value.includes(conversationId)
      ? selectedIds.value.filter((id) => id !== conversationId)
      : [...selectedIds.value, conversationId]
  }

  /** A group shows posts and has no composer that could send the messages. */
  const hasComposer = (conversationId: number): boolean =>
    conversations.byId.get(conversationId)?.type !== 'group'

  async function sendForward(): Promise<void> {
    const queue = composer.forwardQueue
    const [first, ...others] = selectedIds.value
    if (!queue || first === undefined || isSending.value) return
    const isRetry = hasFailed.value
    if (others.length || isRetry || !hasComposer(first)) return sendToAll(queue, [first, ...others])
    composer.forwardTo(first)
    await openConversation(first)
  }

  async function sendToAll(queue: ForwardQueue, targets: number[]): Promise<void> {
    queueOnItsWay.value = queue
    hasFailed.value = false
    const results = await Promise.allSettled(
      targets.map((target) => forwardMessages(target, queue.messageIds, queue.sourceConvId)),
    )
    // It may have been cancelled, and other messages picked.
    if (composer.forwardQueue !== queue) return
    queueOnItsWay.value = null
    // Whoever has the messages must not get them again with the next try.
    const reached = new Set(targets.filter((_target, index) => results[index]?.status === 'fulfilled'))
    selectedIds.value = selectedIds.value.filter((id) => !reached.has(id))
    const failure = results.find((result) => result.status === 'rejected')
    if (failure) console.error('[useForwardMode] forward failed:', failure.reason)
    hasFailed.value = failure !== undefined
    if (!selectedIds.value.length) cancelForward()
  }

  const cancelForward = (): void => composer.clearForwardQueue()

  return {
    forwardMode,
    selectedIds,
    selectedConversations,
    isSending,
    hasFailed,
    toggleSelect,
    sendForward,
    cancelForward,
  }
}
