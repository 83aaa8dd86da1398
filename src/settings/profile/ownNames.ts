// What the user is called, for everything in the settings that shows or changes it.
import { computed } from 'vue'
import { currentUser, ownAccount } from '@/core/session/useAuth'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { readCachedOwnProfile } from '@/data/profileCache'

export interface OwnNames {
  firstName: string
  lastName: string
  nickname: string
}

/** As the service last confirmed them; before its first answer, as this device remembers them. */
export const ownNames = computed<OwnNames>(() => {
  const account = ownAccount.value
  const kept = account ? null : readCachedOwnProfile()
  return {
    firstName: account?.first_name?.trim() ?? kept?.firstName ?? '',
    lastName: account?.last_name?.trim() ?? kept?.lastName ?? '',
    nickname: account?.nickname?.trim() ?? kept?.nickname ?? '',
  }
})

/** The own name and picture also stand among those of others. No event tells this device what was changed on it. */
export const renewOwnProfile = (): void => void usePeerProfilesStore().renew(currentUser.value?.id ?? '')
