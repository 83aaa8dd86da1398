// "Message" on somebody's card or page: the chat opens when the service has answered, if whoever asked is still there.
import { ref, type WatchSource } from 'vue'
import { classifyApiError } from '@/core/errors'
import { t } from '@/core/i18n'
import { useMovingOn } from '@/core/navigation/useMovingOn'
import { useMessengerConversationRoute } from '@/core/shell/useMessengerConversationRoute'
import { toast } from '@/core/ui/toast'
import { useConversationsStore } from './conversationsStore'

/** Why the service opens no chat with somebody; null when it did not refuse. */
export function chatRefusal(error: unknown): string | null {
  const { status } = classifyApiError(error)
  if (status === 403) return t('messenger.conversation.info.messagesClosed')
  return status === 404 ? t('auth.callWait.statuses.accountNotFound') : null
}

/** The `places` change when the card or the list that asks is no longer on screen. */
export function useDirectChat(...places: WatchSource[]) {
  const { openConversation } = useMessengerConversationRoute()
  /** With whom a chat is being opened */
  const openingWith = ref<string | null>(null)
  const wait = useMovingOn(...places)

  /** `found` is called just before the chat opens. */
  async function openChatWith(userId: string, found = () => {}): Promise<void> {
    if (openingWith.value === userId) return
    const movedOn = wait()
    const end = () => (openingWith.value = null)
    movedOn.addEventListener('abort', end)
    openingWith.value = userId
    try {
      const id = await useConversationsStore().ensureDirectConversation(userId)
      if (movedOn.aborted) return
      end()
      found()
      await openConversation(id)
    } catch (error) {
      const refusal = chatRefusal(error)
      if (!refusal) console.error('[useDirectChat] no chat:', error)
      if (movedOn.aborted) return
      end()
      toast(refusal ?? t('messenger.conversation.info.actionFailed'))
    }
  }

  return { openingWith, openChatWith }
}
