// Chats and whole communities that make no sound on this user's devices. The service has the list; a copy serves starts
// without a network.
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive } from 'vue'
import { createLoader } from '@/core/async'
import { readLocalJson, writeLocal } from '@/core/localStore'
import { pathSegment } from '@/core/pathSegment'
import { holdSession } from '@/core/session/generation'
import { tellOtherWindows } from '@/core/otherWindows'
import { onUserDataReset } from '@/core/userDataReset'
import { chatRequest } from '@/data/chatTransport'
import { fieldsOf, idOf, listOf, recordsOf, text } from '@/data/wireFields'

const storageKey = 'parlivo-notification-mutes-v1'

/** What is muted: "conversation:17", "community:c1" */
type Mute = `${'conversation' | 'community'}:${string}`

const conversationMute = (id: number): Mute => `conversation:${id}`
const communityMute = (id: string): Mute => `community:${id}`

/**
 * A stored entry without text is dropped, and entries stored twice merge in the set built from
 * this. The cast checks nothing: an entry without one of the two prefixes would match no lookup,
 * and the next list from the service removes it.
 */
const readCopy = (): Mute[] => listOf(readLocalJson(storageKey)).filter((mute) => text(mute)) as Mute[]

async function fetchNotificationMutes(): Promise<Mute[]> {
  const answer = fieldsOf(await chatRequest('/v1/chat/notifications/mutes'))
  // A row with an unknown scope or without a usable id gives null instead of a mute. An id of "c1"
  // with the scope "community" becomes "community:c1".
  return recordsOf(answer?.data, ({ scope, target_id: id }) => {
    if (scope === 'community') return text(id) ? communityMute(String(id)) : null
    const conversationId = scope === 'conversation' && idOf(id)
    return conversationId ? conversationMute(conversationId) : null
  })
}

export const useNotificationMutesStore = defineStore('notificationMutes', () => {
  const mutes = shallowReactive(new Set(readCopy()))
  const changing = ref<Mute | null>(null)
  const loaded = ref(false)
  const isLoading = ref(false)
  /** The conversations that carry the messages of channels, as far as they were looked up */
  const conversationOfChannel = shallowReactive(new Map<string, number>())

  // `mark` outdates this loader, so an answer that was asked for before a change cannot put the
  // old state back.
  const list = createLoader(async (isCurrent) => {
    isLoading.value = true
    try {
      const listed = new Set(await fetchNotificationMutes())
      if (!isCurrent()) return
      // The set is edited in place because the lookups below read this one reactive object. With a
      // and b known and b and c listed, a goes, b is not touched and c comes in.
      for (const mute of mutes) if (!listed.has(mute)) mutes.delete(mute)
      for (const mute of listed) mutes.add(mute)
      // `keepCopy` is declared further down, which works because the setup has run through by the
      // time the await is over.
      keepCopy()
      loaded.value = true
    } catch {
      // what was known stays
    } finally {
      if (isCurrent()) isLoading.value = false
    }
  })

  function mark(mute: Mute, isMuted: boolean): void {
    list.outdate()
    if (isMuted) mutes.add(mute)
    else mutes.delete(mute)
  }

  // The set is spread first, since JSON would turn a Set into an empty object.
  const keepCopy = (): void => writeLocal(storageKey, JSON.stringify([...mutes]))

  /** Shown at once, taken back when the service refuses. One at a time: answers false while another one is under way. */
  async function set(mute: Mute, path: string, isMuted: boolean): Promise<boolean> {
    // The lock covers the whole store, not one mute. Nothing is awaited between this test and
    // taking the lock, so two calls cannot both pass.
    if (changing.value) return false
    // Taken before the request, so that an answer arriving after a change of session leaves the
    // next user's mutes alone.
    const holds = holdSession()
    const before = mutes.has(mute)
    changing.value = mute
    mark(mute, isMuted)
    try {
      await chatRequest(`/v1/chat/${path}/mute`, { method: isMuted ? 'PUT' : 'DELETE' })
      tellOtherWindows()
      if (holds()) mark(mute, isMuted) // a list may have come meanwhile
      return true
    } catch {
      // Back to what was there, not to the opposite of the wish: muting something already muted
      // and being refused leaves it muted.
      if (holds()) mark(mute, before)
      return false
    } finally {
      // After a session change `changing` may already belong to a new call, so only the reset
      // below may clear it then.
      if (holds()) {
        keepCopy()
        changing.value = null
      }
    }
  }

  onUserDataReset(() => {
    mutes.clear()
    conversationOfChannel.clear()
    loaded.value = isLoading.value = false
    changing.value = null
  })

  const channelKey = (communityId: string, channelId: string) => `${communityId}:${channelId}`

  return {
    /** Once, unless `force` asks for it again. Never fails. */
    load: async (force = false): Promise<void> => {
      // A failed load leaves `loaded` false, so a later call asks again.
      if (force || !(isLoading.value || loaded.value)) await list.load()
    },
    isBusy: computed(() => changing.value !== null),
    isConversationMuted: (id: number): boolean => mutes.has(conversationMute(id)),
    isCommunityMuted: (id: string): boolean => mutes.has(communityMute(id)),
    setConversationMuted: (id: number, muted: boolean): Promise<boolean> =>
      set(conversationMute(id), `conversations/${id}`, muted),
    setCommunityMuted: (id: string, muted: boolean): Promise<boolean> =>
      set(communityMute(id), `communities/${pathSegment(id)}`, muted),

    registerChannelConversation: (communityId: string, channelId: string, conversationId: number): void =>
      void conversationOfChannel.set(channelKey(communityId, channelId), conversationId),
    channelConversationId: (communityId: string, channelId: string): number | null =>
      conversationOfChannel.get(channelKey(communityId, channelId)) ?? null,
  }
})
