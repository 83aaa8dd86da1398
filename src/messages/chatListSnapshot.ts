// The first screen of the chat list as it was last time. Opening the database takes longer than drawing the whole page:
// until it is there, these are shown.
import { readLocalJson, writeLocal } from '@/core/localStore'
import type { Conversation, ConversationRow } from '@/data/types'
import { fieldsOf, listOf } from '@/data/wireFields'
import { conversationFromRow, rowFromConversation } from './repository/conversationRows'

const key = 'parlivo-chat-list-v1'
const kept = 25

export function readChatListSnapshot(userId: string): Conversation[] {
  const snapshot = fieldsOf(readLocalJson(key))
  const rows = snapshot?.userId === userId ? listOf(snapshot.rows) : []
  return (rows as ConversationRow[]).map(conversationFromRow)
}

export function keepChatListSnapshot(userId: string, conversations: readonly Conversation[]): void {
  const rows = conversations
    .filter(({ type }) => type !== 'community')
    .slice(0, kept)
    .map((conversation) => rowFromConversation(conversation, null))
  writeLocal(key, JSON.stringify({ userId, rows }))
}
