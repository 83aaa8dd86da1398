// Who may write to the user first, as this device remembers it. The account has the same choice.
import { readonly, ref } from 'vue'
import { readLocal, writeLocal } from '@/core/localStore'
import { isVisibility } from '@/core/privacy/visibility'
import type { Visibility } from '@/core/session/authApi'
import { onUserDataReset } from '@/core/userDataReset'

const key = 'messenger_user_prefs_v1'

function read(): Visibility {
  try {
    const kept = (JSON.parse(readLocal(key) ?? 'null') as { dmAccessMode?: unknown } | null)?.dmAccessMode
    return isVisibility(kept) ? kept : 'everyone'
  } catch {
    return 'everyone'
  }
}

const dmAccessMode = ref(read())

function setDmAccessMode(value: Visibility): void {
  dmAccessMode.value = value
  writeLocal(key, JSON.stringify({ dmAccessMode: value }))
}
onUserDataReset(() => setDmAccessMode('everyone'))

export const useDmAccessPrefs = () => ({ dmAccessMode: readonly(dmAccessMode), setDmAccessMode })
