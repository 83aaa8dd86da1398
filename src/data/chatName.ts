import { t } from '@/core/i18n'
import { usePeerProfilesStore } from './peerProfiles'
import { hiddenUserNameMarker } from './specialUsers'
import type { Conversation } from './types'

/** What a chat is called everywhere. One that was just begun has no name of its own yet: the other person's stands in. */
export function chatName({ name, type, peerUserId }: Conversation): string {
  if (name.trim()) return name.trim()
  if (type !== 'direct') return t('messenger.chat.unnamedChat')
  return (peerUserId && usePeerProfilesStore().nameFor(peerUserId)) || hiddenUserNameMarker
}
