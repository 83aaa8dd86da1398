// The chats that were chosen to get something, and its way to them.
import { computed, ref } from 'vue'
import { useConversationsStore } from '@/messages/conversationsStore'

export function useTargets() {
  const conversations = useConversationsStore()
  /** In the order in which they were chosen */
  const selectedIds = ref<number[]>([])
  const isSending = ref(false)
  const hasFailed = ref(false)
  /** Changes when something else is to be sent: what is under way then no longer matters here. */
  let turn = Symbol()

  return {
    selectedIds,
    selectedConversations: computed(() =>
      selectedIds.value.flatMap((id) => conversations.byId.get(id) ?? []),
    ),
    isSending,
    hasFailed,
    reset(): void {
      turn = Symbol()
      selectedIds.value = []
      isSending.value = hasFailed.value = false
    },
    toggleSelect(conversationId: number): void {
      hasFailed.value = false
      selectedIds.value = selectedIds.value.includes(conversationId)
        ? selectedIds.value.filter((id) => id !== conversationId)
        : [...selectedIds.value, conversationId]
    },
    /** The one that was chosen, if its user can go on writing there. A group shows posts and has no composer. */
    soleComposer(): number | null {
      const [only, ...others] = selectedIds.value
      if (only === undefined || others.length || hasFailed.value) return null
      return conversations.byId.get(only)?.type === 'group' ? null : only
    },
    /** Answers whether everybody has it. Those who don't stay chosen, so that nobody gets it twice. */
    async deliver(send: (conversationId: number) => Promise<unknown>, log: string): Promise<boolean> {
      const mine = turn
      const targets = [...selectedIds.value]
      isSending.value = true
      hasFailed.value = false
      const results = await Promise.allSettled(targets.map(send))
      if (turn !== mine) return false
      isSending.value = false
      const reached = new Set(targets.filter((_target, index) => results[index]?.status === 'fulfilled'))
      selectedIds.value = selectedIds.value.filter((id) => !reached.has(id))
      const failure = results.find((result) => result.status === 'rejected')
      if (failure) console.error(log, failure.reason)
      hasFailed.value = failure !== undefined
      return !selectedIds.value.length
    },
  }
}
