// Who may write to the user first, as this device remembers it. The account has the same choice.
import { readonly, ref } from 'vue'
import { readLocalJson, writeLocal } from '@/core/localStore'
import { isVisibility } from '@/core/privacy/visibility'
import type { Visibility } from '@/core/session/authApi'
import { onUserDataReset } from '@/core/userDataReset'
import { fieldsOf } from '@/data/wireFields'

const key = 'messenger_user_prefs_v1'

function read(): Visibility {
  const kept = fieldsOf(readLocalJson(key))?.dmAccessMode
  return isVisibility(kept) ? kept : 'everyone'
}

const dmAccessMode = ref(read())

function setDmAccessMode(value: Visibility): void {
  dmAccessMode.value = value
  writeLocal(key, JSON.stringify({ dmAccessMode: value }))
}
onUserDataReset(() => void (dmAccessMode.value = 'everyone'))

export const useDmAccessPrefs = () => ({ dmAccessMode: readonly(dmAccessMode), setDmAccessMode })
