// The own account as the settings show it: the same record for every panel, asked for again each time one opens.
import { ref, watch } from 'vue'
import { loadOwnAccount, ownAccount } from '@/core/session/useAuth'
import { onReconnect } from '@/runtime/onReconnect'

/** `account` is null until the service has answered once. `panel` names the asking one in the log. */
export function useOwnAccount(panel: string, isOpen: () => boolean) {
  const hasFailed = ref(false)

  async function load(): Promise<void> {
    hasFailed.value = false
    try {
      await loadOwnAccount()
    } catch (error) {
      console.error(`[${panel}] Failed to load account:`, error)
      hasFailed.value = true
    }
  }
  watch(isOpen, (open) => open && load(), { immediate: true })
  onReconnect(() => hasFailed.value && void load())
  watch(ownAccount, () => (hasFailed.value = false)) // somebody else's question was answered

  return { account: ownAccount, hasFailed, load }
}
