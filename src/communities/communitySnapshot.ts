// The communities of the chat list as they stood there last time, for the moment until the database is open.
import { readLocal, removeLocal, writeLocal } from '@/core/localStore'
import { onUserDataReset } from '@/core/userDataReset'
import type { ConversationRow } from '@/data/types'
import { conversationFromRow, rowFromConversation } from '@/messages/repository/conversationRows'
import type { CommunityAggregate } from './aggregates'

const key = 'parlivo-community-list-v1'
const kept = 25

type Kept = Omit<CommunityAggregate, 'lastConversation'> & { last: ConversationRow | null }

export function readCommunitySnapshot(userId: string): CommunityAggregate[] {
  try {
    const snapshot: { userId: string; rows: Kept[] } = JSON.parse(readLocal(key) ?? '{}')
    if (snapshot.userId !== userId) return []
    return snapshot.rows.map(({ last, ...row }) => ({
      ...row,
      lastConversation: last && conversationFromRow(last),
    }))
  } catch {
    return [] // another version of the app wrote it
  }
}

export function keepCommunitySnapshot(userId: string, aggregates: readonly CommunityAggregate[]): void {
  const rows = aggregates.slice(0, kept).map(({ lastConversation, ...row }): Kept => ({
    ...row,
    last: lastConversation && rowFromConversation(lastConversation, null),
  }))
  writeLocal(key, JSON.stringify({ userId, rows }))
}

onUserDataReset(() => removeLocal(key))
