// The first screen of the chat list as it was last time. Opening the database takes longer than drawing the whole page:
// until it is there, these are shown.
import { readLocal, removeLocal, writeLocal } from '@/core/localStore'
import { onUserDataReset } from '@/core/userDataReset'
import type { Conversation, ConversationRow } from '@/data/types'
import { conversationFromRow, rowFromConversation } from './repository/conversationRows'

const key = 'parlivo-chat-list-v1'
const kept = 25

export function readChatListSnapshot(userId: string): Conversation[] {
  try {
    const snapshot: { userId: string; rows: ConversationRow[] } = JSON.parse(readLocal(key) ?? '{}')
    return snapshot.userId === userId ? snapshot.rows.map(conversationFromRow) : []
  } catch {
    return [] // another version of the app wrote it
  }
}

export function keepChatListSnapshot(userId: string, conversations: readonly Conversation[]): void {
  const rows = conversations
    .filter(({ type }) => type !== 'community')
    .slice(0, kept)
    .map((conversation) => rowFromConversation(conversation, null))
  writeLocal(key, JSON.stringify({ userId, rows }))
}

onUserDataReset(() => removeLocal(key))
