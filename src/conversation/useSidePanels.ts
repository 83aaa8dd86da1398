// The person on the other side of a direct chat, as the header and what opens from it show them.
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { fetchPerson, usePeerProfilesStore } from '@/data/peerProfiles'
import {
  describeNameForLog,
  isPrivacyDebugEnabled,
  privacyDebugLog,
  privacyDebugWarn,
} from '@/data/privacyDebug'
import { onContactsBookInvalidated } from '@/data/realtime/contacts'
import { fetchUserPresence, usePresenceStore } from '@/data/stores/presence'
import type { PeerProfile } from '@/data/types'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'

export function useSidePanels(conversationId: number) {
  const conversations = useConversationsStore()
  const profiles = usePeerProfilesStore()
  const presence = usePresenceStore()

  const conversation = computed(() => conversations.byId.get(conversationId))
  const peerId = computed(
    () => (conversation.value?.type === 'direct' && conversation.value.peerUserId) || null,
  )
  const loaded = shallowRef<PeerProfile | null>(null)
  /** What stands below a person must not jump: whoever is known already is shown at once. */
  const peerProfile = computed(() => loaded.value ?? profiles.getProfile(peerId.value ?? ''))

  let latest = Symbol()
  async function refreshPeer(): Promise<void> {
    const id = peerId.value
    const mine = (latest = Symbol())
    if (!id) return
    const isAsked = () => latest === mine
    const about = { conversationId, peerUserId: id }
    try {
      const presenceAnswer = fetchUserPresence([id]).catch(() => []) // the profile is worth having without it
      const [profile, [seen]] = await Promise.all([fetchPerson(id), presenceAnswer])
      if (!isAsked()) return
      privacyDebugLog('peer-profile', 'loaded', {
        ...about,
        profile: describeNameForLog(profile.name),
        conversation: describeNameForLog(conversation.value?.name),
      })
      loaded.value = profile
      for (const { isOnline, lastSeenAt } of seen ? [seen, profile] : [profile])
        presence.mergeFromServer(id, isOnline, lastSeenAt)
      profiles.setResolved(id, profile.avatarUrl, profile.avatarMediaId)
    } catch (error) {
      if (isAsked()) privacyDebugWarn('peer-profile', 'load-failed', { ...about, error: String(error) })
    }
  }

  // The first time is up to whoever opens the chat: its messages come first.
  watch(peerId, () => {
    loaded.value = null
    void refreshPeer()
  })
  onScopeDispose(onContactsBookInvalidated(() => void refreshPeer()))

  if (isPrivacyDebugEnabled()) traceNames(conversationId, () => peerProfile.value)

  return { peerProfile, refreshPeer }
}

/** For whoever looks into hidden names: what the open chat has of them, each time that it changes. */
function traceNames(conversationId: number, peerProfile: () => PeerProfile | null): void {
  const conversations = useConversationsStore()
  const messages = useMessagesStore()

  const shown = () => {
    const { name, peerUserId } = conversations.byId.get(conversationId) ?? {}
    const list = messages.chronologicalList(conversationId)
    return {
      conversationId,
      peerUserId,
      name: describeNameForLog(name),
      profile: describeNameForLog(peerProfile()?.name),
      messages: list.length,
      firstSenders: list
        .slice(0, 5)
        .map(({ id, senderId, senderName }) => `${id} ${senderId} ${describeNameForLog(senderName)}`),
    }
  }
  watch(
    () => JSON.stringify(shown()),
    () => privacyDebugLog('chat-panel', 'state-changed', shown()),
    { immediate: true },
  )
}
