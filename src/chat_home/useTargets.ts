// The chats that were chosen to get something, and its way to them.
import { computed, ref } from 'vue'
import { channelSign } from '@/communities/channelLabel'
import { useConversationsStore } from '@/messages/conversationsStore'

export function useTargets() {
  const conversations = useConversationsStore()
  const chosenIds = ref<number[]>([])
  /** In the order in which they were chosen; a chat that was deleted since is none of them. */
  const selectedConversations = computed(() =>
    chosenIds.value.flatMap((id) => conversations.byId.get(id) ?? []),
  )
  const selectedIds = computed(() => selectedConversations.value.map(({ id }) => id))
  const isSending = ref(false)
  const hasFailed = ref(false)
  /** Changes when something else is to be sent: what is under way then no longer matters here. */
  let turn = Symbol()

  return {
    selectedIds,
    selectedConversations,
    isSending,
    hasFailed,
    reset(): void {
      turn = Symbol()
      chosenIds.value = []
      isSending.value = hasFailed.value = false
    },
    toggleSelect(conversationId: number): void {
      hasFailed.value = false
      chosenIds.value = selectedIds.value.includes(conversationId)
        ? selectedIds.value.filter((id) => id !== conversationId)
        : [...selectedIds.value, conversationId]
    },
    /**
     * The one that was chosen, if its user can go on writing there. A group and a channel for announcements show posts and
     * have no composer, nor has a chat whose people can't reach each other.
     */
    soleComposer(): number | null {
      const [only, ...others] = selectedConversations.value
      if (!only || others.length || hasFailed.value) return null
      const isWall = only.type === 'group' || channelSign(only) === 'announcement'
      return isWall || only.iBlocked || only.peerBlocked || only.peerDeleted ? null : only.id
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
      chosenIds.value = selectedIds.value.filter((id) => !reached.has(id))
      const failure = results.find((result) => result.status === 'rejected')
      if (failure) console.error(log, failure.reason)
      hasFailed.value = failure !== undefined
      return !failure && !selectedIds.value.length
    },
  }
}
