// A community among the chats: one row that speaks for all its channels.
import { parseTimestampMs } from '@/data/timestamps'
import type { Conversation } from '@/data/types'
import type { Community } from './records'

export interface CommunityAggregate {
  community: Community
  /** The channel in which something was written last */
  lastConversation: Conversation | null
  lastMessageAt: string | null
  unreadCount: number
}

const timeOf = (conversation: Conversation | null) => parseTimestampMs(conversation?.lastMessageAt)

/** A channel in which nobody has written has a time, too: that of its making. */
function isLater(a: Conversation, b: Conversation): boolean {
  const [isWritten, wasWritten] = [a, b].map(({ lastMessageSenderId }) => Boolean(lastMessageSenderId))
  return isWritten === wasWritten ? timeOf(a) > timeOf(b) : isWritten!
}

/** The latest first. */
export function buildCommunityAggregates(
  communities: readonly Community[],
  conversationsOf: ReadonlyMap<string, readonly Conversation[]>,
): CommunityAggregate[] {
  return communities
    .map((community) => {
      const conversations = conversationsOf.get(community.id) ?? []
      const lastConversation = conversations.reduce<Conversation | null>(
        (last, one) => (!last || isLater(one, last) ? one : last),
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
