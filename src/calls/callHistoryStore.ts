// The user's past calls.
import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import { chatRequest } from '@/data/chatTransport'
import { fieldsOf, finite, listOf } from '@/data/wireFields'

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

interface Wanted {
  peerUserId?: string
  limit?: number
  offset?: number
}

export async function fetchCallHistory({ peerUserId, limit, offset }: Wanted = {}): Promise<{
  items: CallHistoryEntry[]
  total: number
}> {
  const query = { peer_user_id: peerUserId || null, limit: limit || null, offset: offset || null }
  const answer = fieldsOf(await chatRequest('/v1/chat/call-history', { query }))
  return { items: listOf(answer?.data) as CallHistoryEntry[], total: finite(answer?.total) ?? 0 }
}

export const useCallHistoryStore = defineStore('calls.callHistory', () => {
  const items = shallowRef<readonly CallHistoryEntry[]>([])
  const loading = ref(false)
  const error = ref(false)
  const loaded = ref(false)
  let running: Promise<void> | null = null

  /** Once is enough, unless `force` asks for the news. Calls that come while it loads share the answer. */
  async function load(force = false): Promise<void> {
    if (running) return running
    if (loaded.value && !force) return
    loading.value = true
    error.value = false
    const mine: Promise<void> = fetchCallHistory({ limit: 100 }).then(
      (answer) => {
        if (running !== mine) return // another user is here
        items.value = answer.items
        loaded.value = true
        rest()
      },
      () => {
        if (running !== mine) return
        error.value = true
        rest()
      },
    )
    running = mine
    return mine
  }

  function rest(): void {
    running = null
    loading.value = false
  }

  onUserDataReset(() => {
    rest()
    items.value = []
    error.value = loaded.value = false
  })

  return { items, loading, error, loaded, load }
})
