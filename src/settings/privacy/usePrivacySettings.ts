// Who sees and may do what. The account has the choices; a row shows what the service confirmed, or the choice on its way
// there.
import { computed, ref, shallowRef } from 'vue'
import { isVisibility } from '@/core/privacy/visibility'
import { authApi, type Visibility } from '@/core/session/authApi'
import { acceptOwnChanges, loadOwnAccount, ownAccount, updateOwnAccount } from '@/core/session/useAuth'
import { applyPrivacySettingsChangedOnDevice } from '@/runtime/privacyCache'
import { useDmAccessPrefs } from './useDmAccessPrefs'

/** What holds for an account that says nothing. */
const defaults = {
  profile: 'friends',
  name: 'everyone',
  nickname: 'everyone',
  phone: 'friends',
  avatar: 'friends',
  cover: 'friends',
  call: 'everyone',
} as const satisfies Record<string, Visibility>

export type PrivacyField = keyof typeof defaults | 'dm'

export function usePrivacySettings() {
  const { dmAccessMode, setDmAccessMode } = useDmAccessPrefs()
  const isLoading = ref(false)
  const choice = shallowRef<{ field: PrivacyField; value: Visibility } | null>(null)

  /** Null until the service has told: a default would pass for the account's own choice. */
  function valueOf(field: PrivacyField): Visibility | null {
    if (choice.value?.field === field) return choice.value.value
    if (!ownAccount.value) return null
    const value = ownAccount.value[`${field}_visibility`]
    if (isVisibility(value)) return value
    return field === 'dm' ? dmAccessMode.value : defaults[field]
  }

  let loads = 0
  async function load(): Promise<void> {
    const mine = ++loads
    isLoading.value = true
    try {
      await loadOwnAccount()
      await reconcileDm()
    } catch {
      // the rows stay as they were
    }
    if (mine === loads) isLoading.value = false
  }

  /** The account's choice counts; an account without one takes this device's. */
  async function reconcileDm(): Promise<void> {
    const account = ownAccount.value
    if (!account || choice.value) return
    if (isVisibility(account.dm_visibility)) return setDmAccessMode(account.dm_visibility)
    const changes = { dm_visibility: dmAccessMode.value }
    await authApi.updateMe(changes)
    acceptOwnChanges(changes)
  }

  /** Shows the choice at once. Refused, it fails, and the row shows again what holds. */
  async function choose(field: PrivacyField, value: Visibility): Promise<void> {
    if (choice.value) return
    choice.value = { field, value }
    try {
      await updateOwnAccount({ [`${field}_visibility`]: value })
      if (field === 'dm') setDmAccessMode(value)
    } finally {
      choice.value = null
    }
    // The choice holds, whatever becomes of the names on this device.
    applyPrivacySettingsChangedOnDevice().catch((error: unknown) =>
      console.warn('[PrivacySettingsModal] refresh after a change failed:', error),
    )
  }

  return { valueOf, isLoading, isSaving: computed(() => choice.value !== null), load, choose }
}
