// The user's past calls.
import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import { createLoader } from '@/core/async'
import { onUserDataReset } from '@/core/userDataReset'
import { chatRequest } from '@/data/chatTransport'
import { fieldsOf, finite, keyOf, recordsOf, type Fields } from '@/data/wireFields'

export interface CallHistoryEntry {
  call_id: string
  caller_id: string
  callee_id: string
  call_type: string
  /** Missing when nobody answered */
  accepted_at?: string | null
  ended_at?: string | null
  duration_seconds?: number
  created_at: string
}

/**
 * Null for a call that lacks one of its three ids. These are the only fields looked at; the others
 * pass as they came.
 */
function callFromWire(wire: Fields): CallHistoryEntry | null {
  const [call_id, caller_id, callee_id] = [wire.call_id, wire.caller_id, wire.callee_id].map(keyOf)
  if (!call_id || !caller_id || !callee_id) return null
  return { ...wire, call_id, caller_id, callee_id } as CallHistoryEntry
}

interface Wanted {
  peerUserId?: string
  limit?: number
  offset?: number
}

export async function fetchCallHistory({ peerUserId, limit, offset }: Wanted = {}): Promise<{
  items: CallHistoryEntry[]
  total: number
}> {
  // `||` turns 0 and an empty id into null as well, so an offset of 0 is the same as none.
  const query = { peer_user_id: peerUserId || null, limit: limit || null, offset: offset || null }
  const answer = fieldsOf(await chatRequest('/v1/chat/call-history', { query }))
  return { items: recordsOf(answer?.data, callFromWire), total: finite(answer?.total) ?? 0 }
}

export const useCallHistoryStore = defineStore('calls.callHistory', () => {
  const items = shallowRef<readonly CallHistoryEntry[]>([])
  const loading = ref(false)
  const error = ref(false)
  const loaded = ref(false)

  const list = createLoader(async (isCurrent) => {
    loading.value = true
    error.value = false
    try {
      const answer = await fetchCallHistory({ limit: 100 })
      // An answer that has been overtaken, by a change of user for one, must not fill the list.
      if (!isCurrent()) return
      items.value = answer.items
      loaded.value = true
    } catch {
      if (isCurrent()) error.value = true
    } finally {
      // A late load leaves the flag alone, or it would end the `loading` of the one that followed
      // it.
      if (isCurrent()) loading.value = false
    }
  })

  // `loading` has to be cleared here: the load under way no longer does it, and `load()` would
  // turn the next user away.
  onUserDataReset(() => {
    items.value = []
    error.value = loaded.value = loading.value = false
  })

  return {
    items,
    loading,
    error,
    loaded,
    /** Once is enough, unless `force` asks for the news. */
    load: async (force = false): Promise<void> => {
      // While a load is under way, an unforced call returns at once and does not wait for the
      // list. After a first load that failed, `loaded` is still false, so the next call asks
      // again.
      if (force || !(loading.value || loaded.value)) await list.load()
    },
  }
})
