// Choosing in the chat list who gets the messages that were picked in a conversation.
import { computed, watch } from 'vue'
import { useComposerStore } from '@/conversation/composer/composerStore'
import { forwardMessages } from '@/messages/repository/messages'
import { useTargets } from './useTargets'

export function useForwardMode(openConversation: (conversationId: number) => unknown) {
  const composer = useComposerStore()
  const { reset, soleComposer, deliver, ...targets } = useTargets()
  watch(() => composer.forwardQueue, reset)

  const forwardMode = computed(
    () => composer.forwardQueue !== null && composer.forwardQueue.targetId === undefined,
  )
  const cancelForward = (): void => composer.clearForwardQueue()

  async function sendForward(): Promise<void> {
    const queue = composer.forwardQueue
    if (!queue || !targets.selectedIds.value.length || targets.isSending.value) return
    const only = soleComposer()
    if (only !== null) {
      composer.forwardTo(only)
      await openConversation(only)
      return
    }
    const send = (id: number) => forwardMessages(id, queue.messageIds, queue.sourceConvId)
    if (await deliver(send, '[useForwardMode] forward failed:')) cancelForward()
  }

  return { ...targets, forwardMode, sendForward, cancelForward }
}
