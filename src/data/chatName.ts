import { t } from '@/core/i18n'
import { usePeerProfilesStore } from './peerProfiles'
import { hiddenUserNameMarker, visibleName } from './specialUsers'
import type { Conversation } from './types'

/** What a person is called everywhere: as the service says or, where it hides that, as their profile does. */
export const personName = (id: string | null | undefined, name: string | null | undefined): string =>
  visibleName(name) || (id && usePeerProfilesStore().nameFor(id)) || ''

/** What a chat is called everywhere. One that was just begun has no name of its own yet: the other person's stands in. */
export function chatName({ name, type, peerUserId }: Conversation): string {
  if (type !== 'direct') return name.trim() || t('messenger.chat.unnamedChat')
  if (!name.trim() && peerUserId) return usePeerProfilesStore().nameOr(peerUserId, hiddenUserNameMarker)
  return personName(peerUserId, name) || hiddenUserNameMarker
}
