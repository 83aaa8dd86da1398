// What this device has of a chat, and when to ask the service for more.
import { shareRunning } from '@/core/async'
import { getCachedConversation, getMessagesSyncedRevision } from '@/data/messageDao/conversations'
import {
  getCachedMessage,
  getCachedMessagesAfter,
  getCachedMessagesBefore,
  getLatestCachedMessages,
  getUnsentCachedMessages,
} from '@/data/messageDao/messages'
import { parseTimestampMs } from '@/data/timestamps'
import type { ConversationRow, Message } from '@/data/types'
import { compareMessages, isTempMessageId, mergeMessageLists } from '../messageRules'
import { cacheWritten } from './cacheQueue'
import { fetchMessageContext, MessageNotFoundError, pageSize, type MessageContext } from './messages'
import { hydrateFromOutbox } from './outbox'

/** As many messages as an opened chat shows at once */
export const windowSize = 150
/** Times of the chat list and of its messages may differ by this much. */
export const toleranceMs = 500

interface CachedThread {
  /** Newest first */
  messages: Message[]
  conversation: ConversationRow | null
}

/** Empty when there is no cache, or it fails. Whoever asks while it is being read gets the same answer. */
export const loadCachedThread = shareRunning(async (conversationId: number): Promise<CachedThread> => {
  try {
    await cacheWritten()
    const [latest, unsent, conversation] = await Promise.all([
      getLatestCachedMessages(conversationId, windowSize),
      getUnsentCachedMessages(conversationId), // may be older, and are nowhere else
      getCachedConversation(conversationId),
    ])
    // The database compares times as texts, in which the service may leave off zeros.
    const messages = mergeMessageLists(latest, unsent).sort(compareMessages)
    return { messages: await hydrateFromOutbox(messages), conversation }
  } catch (error) {
    console.warn('[messageRepository] cached thread not read:', error)
    return { messages: [], conversation: null }
  }
})

/** Whether the cached messages may lack something that the service has. */
export function needsSync({ messages, conversation }: CachedThread, historyRevision: number | null): boolean {
  const revision = historyRevision ?? conversation?.history_revision ?? null
  if (messages.length < pageSize || revision === null) return true
  if (conversation?.messages_synced_revision !== revision) return true
  const newest = messages.find(({ id }) => !isTempMessageId(id))
  const [listed, cached] = [conversation.last_message_at, newest?.createdAt].map(parseTimestampMs)
  return Boolean(listed && cached && listed - cached > toleranceMs)
}

/**
 * A message with those around it. Where the cache has them all they come from there, as they were when they were last
 * seen: `isCached` says that the service is still to be asked.
 */
export async function loadMessageContext(
  conversationId: number,
  messageId: number,
  viewerId: string | null,
): Promise<MessageContext & { isCached?: boolean }> {
  const cached = await cachedContext(conversationId, messageId).catch(() => null)
  if (cached?.isWhole) return { ...cached, isCached: true }
  try {
    return await fetchMessageContext(conversationId, messageId, viewerId)
  } catch (error) {
    if (cached && !(error instanceof MessageNotFoundError)) return cached
    throw error
  }
}

async function cachedContext(conversationId: number, messageId: number) {
  const target = await getCachedMessage(conversationId, messageId)
  if (!target) return null
  const side = pageSize / 2
  const [older, newer, revision] = await Promise.all([
    getCachedMessagesBefore(conversationId, messageId, side),
    getCachedMessagesAfter(conversationId, messageId, side),
    getMessagesSyncedRevision(conversationId),
  ])
  return {
    messages: [...newer, target, ...older].filter(({ id }) => !isTempMessageId(id)),
    hasMoreBefore: true,
    hasMoreAfter: true,
    // After a time without connection the neighbours in the cache may not be those of the service.
    isWhole: older.length === side && newer.length === side && revision !== null && revision >= 0,
  }
}
