import { ref, watch } from 'vue'
import { t } from '@/core/i18n'
import { currentUser } from '@/core/session/useAuth'
import { personName } from '@/data/chatName'
import { messageTypePreviewText } from '@/data/messageDisplay'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import type { Message } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { systemMessageText } from '@/messages/systemEventText'

/** What has just come, and what could not be sent, for those who don't see it. `messages` begin with the oldest. */
export function useSpokenMessages(conversationId: number, messages: () => readonly Message[]) {
  const store = useMessagesStore()
  const profiles = usePeerProfilesStore()
  const spoken = ref('')

  const wordsOf = (message: Message) => message.content?.trim() || messageTypePreviewText(message, t)

  function sentenceOf(message: Message): string {
    const { type, content, senderId, senderName } = message
    if (type !== 'system')
      return `${personName(senderId, senderName) || t('messenger.conversation.mentionAnonymous')}: ${wordsOf(message)}`
    const findName = (id: string) => profiles.nameFor(id) ?? (id === senderId ? senderName : null)
    return systemMessageText(content, findName, currentUser.value?.id ?? null, t)
  }

  watch(
    () => messages().at(-1),
    (newest, before) => {
      if (newest?.id === before?.id && newest?.content === before?.content) return
      spoken.value = '' // it was changed or deleted, or there is something newer
      if (!newest || !before || newest.id === before.id || newest.senderId === currentUser.value?.id) return
      if (newest.createdAt <= before.createdAt || store.hasMoreNewer.get(conversationId)) return
      spoken.value = sentenceOf(newest)
    },
  )

  watch(
    () => store.failedMessageOf(conversationId),
    (failed, before) => {
      // An older one shows when the newest has been sent after all.
      if (failed && before && failed.createdAt <= before.createdAt) return
      spoken.value = failed ? `${t('messenger.conversation.composer.sendFailed')}: ${wordsOf(failed)}` : ''
    },
  )

  return spoken
}
