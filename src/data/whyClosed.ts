import { t } from '@/core/i18n'
import type { Conversation } from './types'

/** Why nobody can be written to in a chat, if that is so */
export function whyClosed({ iBlocked, peerBlocked, peerDeleted, peerIsBot }: Conversation): string | null {
  if (iBlocked) return t('messenger.conversation.blocked.byYou')
  if (peerBlocked) return t('messenger.conversation.blocked.byPeer')
  return peerDeleted ? t(`messenger.conversation.deletedPeer.${peerIsBot ? 'bot' : 'account'}`) : null
}
