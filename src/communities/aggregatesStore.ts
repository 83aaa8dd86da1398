// The communities among the chats, computed once for all who show them.
import { defineStore } from 'pinia'
import { computed, watch, type ComputedRef } from 'vue'
import { currentUser } from '@/core/session/useAuth'
import { useConversationsStore } from '@/messages/conversationsStore'
import { buildCommunityAggregates, type CommunityAggregate } from './aggregates'
import { useCommunitiesStore } from './communitiesStore'
import { keepCommunitySnapshot, readCommunitySnapshot } from './communitySnapshot'

/**
 * Records are compared by identity, so a change counts only when it comes as a new object.
 * lastMessageAt needs no check, as it is taken from lastConversation.
 */
const isSame = (a: CommunityAggregate, b: CommunityAggregate) =>
  a.community === b.community && a.lastConversation === b.lastConversation && a.unreadCount === b.unreadCount

const snapshotDelayMs = 1000

const useAggregatesStore = defineStore('communities.aggregates', () => {
  const store = useCommunitiesStore()
  const conversations = useConversationsStore()
  /** What has not changed stays the same object, so that a message redraws the row of its own community alone. */
  const current = computed((before: CommunityAggregate[] = []) => {
    // Looked up by id, so a row that moves in the list still finds its old object.
    const held = new Map(before.map((one) => [one.community.id, one]))
    const next = buildCommunityAggregates(store.communities, conversations.byCommunityId).map((one) => {
      const old = held.get(one.community.id)
      return old && isSame(old, one) ? old : one
    })
    // Position by position: the same rows in another order are a change and give a new array.
    const isUnchanged = next.length === before.length && next.every((one, index) => one === before[index])
    return isUnchanged ? before : next
  })

  // Rows built from only one of the two lists would lack channels or unread counts, so the
  // snapshot is shown until both have come.
  const areKnown = computed(() => store.loaded && conversations.isListed)
  const userId = computed(() => currentUser.value?.id)
  const snapshot = computed(() => (userId.value ? readCommunitySnapshot(userId.value) : []))
  watch([areKnown, current], ([isKnown, aggregates], _before, onCleanup) => {
    if (!isKnown || !userId.value) return
    // Each change restarts the delay, so a burst of messages is written once, a second after the
    // last of them.
    const timer = setTimeout(keepCommunitySnapshot, snapshotDelayMs, userId.value, aggregates)
    onCleanup(() => clearTimeout(timer))
  })
  return { aggregates: computed(() => (areKnown.value ? current.value : snapshot.value)) }
})

export function useCommunityAggregates(): ComputedRef<CommunityAggregate[]> {
  const store = useAggregatesStore()
  return computed(() => store.aggregates)
}
