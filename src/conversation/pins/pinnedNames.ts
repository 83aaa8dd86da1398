import { t } from '@/core/i18n'
import { usePeerProfilesStore } from '@/data/peerProfiles'

/** Whoever sent or pinned a message. */
export const pinnedName = (userId: string): string =>
  usePeerProfilesStore().nameOr(userId, t('messenger.conversation.mentionAnonymous'))
