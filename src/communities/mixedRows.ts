// Chats and communities in one list: that of the home screen, and the rail beside a community's channels.
import { parseTimestampMs } from '@/data/timestamps'
import type { Conversation } from '@/data/types'
import type { CommunityAggregate } from './aggregates'

export type MixedRow =
  | { key: number; conversation: Conversation; aggregate?: undefined }
  | { key: string; aggregate: CommunityAggregate; conversation?: undefined }

const timeOf = ({ lastMessageAt }: { lastMessageAt: string | null }) => parseTimestampMs(lastMessageAt)

/**
 * Pinned chats first, then all others and the communities, the latest first; of equally late ones the chat. Both lists come
 * in their own order.
 */
export function mixRows(
  conversations: readonly Conversation[],
  aggregates: readonly CommunityAggregate[],
): MixedRow[] {
  const rows: MixedRow[] = []
  let taken = 0
  const takeAggregates = (areLater: (one: CommunityAggregate) => boolean) => {
    for (let next = aggregates[taken]; next && areLater(next); next = aggregates[(taken += 1)])
      rows.push({ key: next.community.id, aggregate: next })
  }
  for (const conversation of conversations) {
    if (!conversation.isPinned) takeAggregates((one) => timeOf(one) > timeOf(conversation))
    rows.push({ key: conversation.id, conversation })
  }
  takeAggregates(() => true)
  return rows
}
