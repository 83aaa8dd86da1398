import { t } from '@/core/i18n'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { hiddenUserNameMarker } from '@/data/specialUsers'
import type { Conversation } from '@/data/types'

/** A chat that was just begun has no name of its own yet: the other person's stands in. */
export function chatName({ name, type, peerUserId }: Conversation): string {
  if (name.trim()) return name.trim()
  if (type !== 'direct') return t('messenger.chat.unnamedChat')
  return (peerUserId && usePeerProfilesStore().nameFor(peerUserId)) || hiddenUserNameMarker
}
