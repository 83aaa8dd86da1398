// Chats whose messages make no sound on this user's devices. The service has the list; a copy serves starts without a
// network.
import { defineStore } from 'pinia'
import { shallowReactive } from 'vue'
import { readLocal, removeLocal, writeLocal } from '@/core/localStore'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { chatRequest } from '@/data/chatTransport'
import { fieldsOf, idOf, listOf } from '@/data/wireFields'

const key = 'parlivo-muted-chats-v1'

function readCopy(): number[] {
  try {
    return listOf(JSON.parse(readLocal(key) ?? '[]')).flatMap((id) => idOf(id) || [])
  } catch {
    return []
  }
}

async function fetchMutedConversations(): Promise<number[]> {
  const answer = fieldsOf(await chatRequest('/v1/chat/notifications/mutes'))
  return listOf(answer?.data).flatMap((item) => {
    const wire = fieldsOf(item)
    return (wire?.scope === 'conversation' && idOf(wire.target_id)) || []
  })
}

export const useNotificationMutesStore = defineStore('notificationMutes', () => {
  const conversations = shallowReactive(new Set(readCopy()))
  /** Changed here since the list was asked for, which may not know of it. */
  const changed = new Set<number>()
  let isLoaded = false
  let isLoading = false
  let isChanging = false

  function mark(id: number, muted: boolean): void {
    changed.add(id)
    if (muted) conversations.add(id)
    else conversations.delete(id)
  }

  const keepCopy = (): void => writeLocal(key, JSON.stringify([...conversations]))

  /** Once, unless `force` asks for it again. Never fails. */
  async function load(force = false): Promise<void> {
    if (isLoading || (isLoaded && !force)) return
    const holds = holdSession()
    changed.clear()
    isLoading = true
    try {
      const muted = new Set(await fetchMutedConversations())
      if (!holds()) return
      for (const id of new Set([...conversations, ...muted])) if (!changed.has(id)) mark(id, muted.has(id))
      keepCopy()
      isLoaded = true
    } catch {
      // what was known stays
    } finally {
      if (holds()) isLoading = false
    }
  }

  /** Shown at once, taken back when the service refuses. One at a time: answers false while another one is under way. */
  async function setConversationMuted(id: number, muted: boolean): Promise<boolean> {
    if (isChanging) return false
    const holds = holdSession()
    const before = conversations.has(id)
    isChanging = true
    mark(id, muted)
    try {
      await chatRequest(`/v1/chat/conversations/${id}/mute`, { method: muted ? 'PUT' : 'DELETE' })
      if (holds()) mark(id, muted) // a list may have come meanwhile
      return true
    } catch {
      if (holds()) mark(id, before)
      return false
    } finally {
      if (holds()) {
        keepCopy()
        isChanging = false
      }
    }
  }

  onUserDataReset(() => {
    conversations.clear()
    removeLocal(key)
    isLoaded = isLoading = isChanging = false
  })

  return {
    load,
    isConversationMuted: (id: number): boolean => conversations.has(id),
    setConversationMuted,
  }
})
