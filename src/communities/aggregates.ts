// A community among the chats: one row that speaks for all its channels.
import { defineStore } from 'pinia'
import { computed, watch, type ComputedRef } from 'vue'
import { currentUser } from '@/core/session/useAuth'
import { parseTimestampMs } from '@/data/timestamps'
import type { Conversation } from '@/data/types'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useCommunitiesStore } from './communitiesStore'
import { keepCommunitySnapshot, readCommunitySnapshot } from './communitySnapshot'
import type { Community } from './records'

export interface CommunityAggregate {
  community: Community
  /** The channel in which something was written last */
  lastConversation: Conversation | null
  lastMessageAt: string | null
  unreadCount: number
}

const timeOf = (conversation: Conversation | null) => parseTimestampMs(conversation?.lastMessageAt)

/** The latest first. */
export function buildCommunityAggregates(
  communities: readonly Community[],
  conversationsOf: ReadonlyMap<string, readonly Conversation[]>,
): CommunityAggregate[] {
  return communities
    .map((community) => {
      const conversations = conversationsOf.get(community.id) ?? []
      const lastConversation = conversations.reduce<Conversation | null>(
        (last, one) => (!last || timeOf(one) > timeOf(last) ? one : last),
        null,
      )
      return {
        community,
        lastConversation,
        lastMessageAt: lastConversation?.lastMessageAt ?? null,
        unreadCount: conversations.reduce((sum, one) => sum + one.unreadCount, 0),
      }
    })
    .sort(
      (a, b) =>
        timeOf(b.lastConversation) - timeOf(a.lastConversation) ||
        a.community.name.localeCompare(b.community.name),
    )
}

const isSame = (a: CommunityAggregate, b: CommunityAggregate) =>
  a.community === b.community && a.lastConversation === b.lastConversation && a.unreadCount === b.unreadCount

const snapshotDelayMs = 1000

/** Computed once for all who show them. */
const useAggregatesStore = defineStore('communities.aggregates', () => {
  const store = useCommunitiesStore()
  const conversations = useConversationsStore()
  /** What has not changed stays the same object, so that a message redraws the row of its own community alone. */
  const current = computed((before: CommunityAggregate[] = []) => {
    const held = new Map(before.map((one) => [one.community.id, one]))
    const next = buildCommunityAggregates(store.communities, conversations.byCommunityId).map((one) => {
      const old = held.get(one.community.id)
      return old && isSame(old, one) ? old : one
    })
    const isUnchanged = next.length === before.length && next.every((one, index) => one === before[index])
    return isUnchanged ? before : next
  })

  const areKnown = computed(
    () => store.loaded && (conversations.items.length > 0 || conversations.isComplete),
  )
  const userId = computed(() => currentUser.value?.id)
  const snapshot = computed(() => (userId.value ? readCommunitySnapshot(userId.value) : []))
  watch([areKnown, current], ([isKnown, aggregates], _before, onCleanup) => {
    if (!isKnown || !userId.value) return
    const timer = setTimeout(keepCommunitySnapshot, snapshotDelayMs, userId.value, aggregates)
    onCleanup(() => clearTimeout(timer))
  })
  return { aggregates: computed(() => (areKnown.value ? current.value : snapshot.value)) }
})

export function useCommunityAggregates(): ComputedRef<CommunityAggregate[]> {
  const store = useAggregatesStore()
  return computed(() => store.aggregates)
}
