// The card of somebody who was met in a chat: the writer of a message, or whoever is mentioned in it.
import { computed, ref, shallowRef } from 'vue'
import { classifyApiError } from '@/core/errors'
import { t } from '@/core/i18n'
import { fetchPeerProfile, profileDisplayName, usePeerProfilesStore } from '@/data/peerProfiles'
import { privacyDebugWarn } from '@/data/privacyDebug'
import type { PeerProfile } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'

/**
 * `userId` decides whether the card is open and whom `refresh` asks for. The title takes the
 * profile's name, then the sender name found in this chat's messages, then the text for an unknown
 * user.
 */
export function useUserCard(conversationId: number) {
  const messages = useMessagesStore()
  const userId = ref<string | null>(null)
  const profile = shallowRef<PeerProfile | null>(null)
  const fallbackName = ref('')

  // A new symbol for each refresh: when Ben's card is opened while Anna's profile is still on its
  // way, her answer no longer matches and is dropped.
  let latest = Symbol()
  async function refresh(): Promise<void> {
    const id = userId.value
    const mine = (latest = Symbol())
    if (!id) return
    const loaded = await fetchPeerProfile(id).catch((error: unknown) => {
      privacyDebugWarn('user-card', 'load-failed', { userId: id, error: String(error) })
      // With any other error the profile becomes null, and the title falls back to the name from
      // the chat.
      return classifyApiError(error).kind === 'network' ? profile.value : null // what is known stays
    })
    if (latest !== mine) return
    profile.value = loaded
    if (loaded) usePeerProfilesStore().setResolved(id, loaded.avatarUrl, loaded.avatarMediaId)
  }

  return {
    isOpen: computed(() => userId.value !== null),
    profile,
    title: computed(
      () =>
        profileDisplayName(profile.value) ??
        (fallbackName.value || t('messenger.conversation.info.unknownUser')),
    ),
    // Shows at once what the profile store already has, possibly nothing, and then asks the
    // service. An empty id leaves the card as it is.
    open(id: string): void {
      if (!id) return
      userId.value = id
      profile.value = usePeerProfilesStore().getProfile(id)
      fallbackName.value =
        messages.chronologicalList(conversationId).find(({ senderId }) => senderId === id)?.senderName ?? ''
      void refresh()
    },
    refresh,
    // Clears the id alone; the next `open` replaces the profile and the fallback name.
    close: (): void => void (userId.value = null),
  }
}
