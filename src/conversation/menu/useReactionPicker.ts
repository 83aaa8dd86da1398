import type { Message } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { spawnReactionBurst } from './useReactionBurst'

export function useReactionPicker(conversationId: number, userId: () => string) {
  const messages = useMessagesStore()

  /** Gives the reaction or takes it back; the point is where the finger was. */
  function pick({ id, reactions }: Message, emojiKey: string, x: number, y: number): void {
    const viewerId = userId()
    if (!viewerId) return
    if (!reactions.some(({ emoji, self }) => self && emoji === emojiKey)) spawnReactionBurst(x, y, emojiKey)
    void messages.toggleReaction(conversationId, id, emojiKey, viewerId)
  }

  return { pick }
}
