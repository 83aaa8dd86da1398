import { ref, watch } from 'vue'
import { sendFriendRequest } from '@/contacts/contactsApi'
import { classifyApiError } from '@/core/errors'
import type { PeerProfile } from '@/data/types'
import { renewContact } from '@/runtime/privacyCache'

type FriendState = 'friend' | 'pending' | 'none'

/** Whether the viewer and somebody are friends, or wait for one of them to agree. */
export function useFriendRequest(peer: () => PeerProfile | null) {
  const state = ref<FriendState>('none')
  const isSending = ref(false)
  watch(
    () => [peer()?.id, peer()?.isFriend, peer()?.relationship],
    () => {
      const { isFriend, relationship } = peer() ?? {}
      // Until the service has answered, no friend is offered to be added.
      if (isFriend || isFriend === null || relationship === 'mutual') state.value = 'friend'
      else state.value = relationship === 'added' || relationship === 'request_outgoing' ? 'pending' : 'none'
    },
    { immediate: true },
  )

  /** Fails when it could not be sent; one that waits already is as good as sent. */
  async function send(): Promise<void> {
    const id = peer()?.id
    if (!id || isSending.value || state.value !== 'none') return
    isSending.value = true
    try {
      const { status } = await sendFriendRequest(id)
      state.value = status === 'mutual' ? 'friend' : 'pending'
      if (status === 'mutual') renewContact(id)
    } catch (error) {
      if (classifyApiError(error).kind !== 'conflict') throw error
      state.value = 'pending'
    } finally {
      isSending.value = false
    }
  }

  return { state, isSending, send }
}
