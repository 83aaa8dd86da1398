import { computed, shallowRef, type WritableComputedRef } from 'vue'
import type { Message } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'

/**
 * The message that a menu or a dialog is open for, as it is now: it may be edited, read or deleted meanwhile, and one that
 * is being sent gets another id when it arrives. Nothing once it is gone.
 */
export function heldMessage(): WritableComputedRef<Message | null> {
  const messages = useMessagesStore()
  const held = shallowRef<Message | null>(null)

  function stateOf({ id, conversationId, clientMessageId }: Message): Message | undefined {
    const sent = () =>
      clientMessageId && messages.list(conversationId).find((one) => one.clientMessageId === clientMessageId)
    return messages.message(id) ?? (sent() || undefined)
  }

  return computed({
    get: () => (held.value && stateOf(held.value)) ?? null,
    set: (message) => (held.value = message),
  })
}
