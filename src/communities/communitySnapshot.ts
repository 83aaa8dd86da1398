// The communities of the chat list as they stood there last time, for the moment until the database is open.
import { readLocalJson, writeLocal } from '@/core/localStore'
import type { ConversationRow } from '@/data/types'
import { fieldsOf, listOf } from '@/data/wireFields'
import { conversationFromRow, rowFromConversation } from '@/messages/repository/conversationRows'
import type { CommunityAggregate } from './aggregates'

/**
 * There is one entry for all users. The user id stored inside it tells whose it is, and the next
 * user's list replaces it.
 */
const key = 'parlivo-community-list-v1'
/**
 * Of 30 communities the first 25 are kept, in the order they are given.
 */
const kept = 25

type Kept = Omit<CommunityAggregate, 'lastConversation'> & { last: ConversationRow | null }

export function readCommunitySnapshot(userId: string): CommunityAggregate[] {
  const snapshot = fieldsOf(readLocalJson(key))
  // Another user's snapshot, or none at all, gives an empty list.
  const rows = snapshot?.userId === userId ? listOf(snapshot.rows) : []
  return (rows as Kept[]).map(({ last, ...row }) => ({
    ...row,
    lastConversation: last && conversationFromRow(last),
  }))
}

export function keepCommunitySnapshot(userId: string, aggregates: readonly CommunityAggregate[]): void {
  const rows = aggregates.slice(0, kept).map(({ lastConversation, ...row }): Kept => ({
    ...row,
    last: lastConversation && rowFromConversation(lastConversation, null),
  }))
  writeLocal(key, JSON.stringify({ userId, rows }))
}
