/*
 * Toggles the viewer's reaction to a message in the store, and sends off a burst of particles when
 * it is being given.
 */
import { t } from '@/core/i18n'
import type { Message } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { spawnReactionBurst } from './useReactionBurst'

export function useReactionPicker(
  conversationId: number,
  userId: () => string,
  showNotice: (text: string) => void,
) {
  const messages = useMessagesStore()

  /** Gives the reaction or takes it back; the point is where the finger was. */
  async function pick({ id, reactions }: Message, emojiKey: string, x: number, y: number): Promise<void> {
    const viewerId = userId()
    if (!viewerId) return
    // Decided from the reactions as they were before the toggle, and not held up by the request:
    // the burst also flies when that fails later.
    if (!reactions.some(({ emoji, self }) => self && emoji === emojiKey)) spawnReactionBurst(x, y, emojiKey)
    if (!(await messages.toggleReaction(conversationId, id, emojiKey, viewerId)))
      showNotice(t('messenger.conversation.info.actionFailed'))
  }

  return { pick }
}
