// A community among the chats: one row that speaks for all its channels.
import { defineStore } from 'pinia'
import { computed, type ComputedRef } from 'vue'
import { parseTimestampMs } from '@/data/timestamps'
import type { Conversation } from '@/data/types'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useCommunitiesStore } from './communitiesStore'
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

/** Computed once for all who show them. */
const useAggregatesStore = defineStore('communities.aggregates', () => {
  const store = useCommunitiesStore()
  const conversations = useConversationsStore()
  return {
    /** What has not changed stays the same object, so that a message redraws the row of its own community alone. */
    aggregates: computed((before: CommunityAggregate[] = []) => {
      const held = new Map(before.map((one) => [one.community.id, one]))
      const next = buildCommunityAggregates(store.communities, conversations.byCommunityId).map((one) => {
        const old = held.get(one.community.id)
        return old && isSame(old, one) ? old : one
      })
      const isUnchanged = next.length === before.length && next.every((one, index) => one === before[index])
      return isUnchanged ? before : next
    }),
  }
})

export function useCommunityAggregates(): ComputedRef<CommunityAggregate[]> {
  const store = useAggregatesStore()
  return computed(() => store.aggregates)
}
