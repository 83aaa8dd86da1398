import { computed, watch } from 'vue'
import { currentUser } from '@/core/session/useAuth'
import { personName } from '@/data/chatName'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { isHiddenUserName } from '@/data/specialUsers'
import type { Conversation } from '@/data/types'

/** Who wrote the last message of a channel, unless it was the viewer or nobody. */
export function useLastSender(conversation: () => Conversation | null) {
  const profiles = usePeerProfilesStore()
  const id = computed(() => {
    const last = conversation()
    const senderId = last?.lastMessageType === 'system' ? null : last?.lastMessageSenderId
    return senderId && senderId !== 'system' && senderId !== currentUser.value?.id ? senderId : null
  })
  watch(id, (senderId) => senderId && void profiles.ensure([senderId]), { immediate: true })
  const name = computed(() => {
    const given = conversation()?.lastMessageSenderName ?? ''
    return id.value ? personName(id.value, given) || given : ''
  })
  return {
    id,
    name,
    /** There is room for little more than what they wrote. What stands in for a hidden name is no name to shorten. */
    firstName: computed(() =>
      isHiddenUserName(name.value) ? name.value : (name.value.trim().split(/\s+/, 1)[0] ?? ''),
    ),
  }
}
