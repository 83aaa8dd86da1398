// Away from the newest messages: to one far back, from there towards the newest again, and home; and into the comments of
// one message.
import { RequestError } from '@/core/errors'
import { onUserDataReset } from '@/core/userDataReset'
import { ChatApiError } from '@/data/chatTransport'
import { isTempMessageId } from '../messageRules'
import { cacheMessages } from '../repository/cacheQueue'
import { isInStep, loseStep } from '../repository/continuity'
import { fetchMessagesPage, MessageNotFoundError, pageSize } from '../repository/messages'
import { loadMessageContext } from '../repository/threadSync'
import { newestGates, pageGates } from './gate'
import { markConversationRead } from './marks'
import {
  activeConversationId,
  chatsWithMessages,
  chronologicalListOf,
  findMessage,
  hasMore,
  hasMoreNewer,
  holdHistory,
  isDetachedFromLatest,
  listOf,
  receive,
  setList,
  stretches,
} from './state'
import {
  dropLoads,
  forgetOlder,
  leaveList,
  prefetchMedia,
  reloadThread,
  serverIdsOf,
  takeRange,
} from './thread'

/** How many comments are read at once */
const threadPageSize = 100

/** The newest jump or way home of each chat: the answers of earlier ones lose. */
const jumps = new Map<number, symbol>()

function beginJump(conversationId: number): () => boolean {
  const mine = Symbol()
  jumps.set(conversationId, mine)
  return () => jumps.get(conversationId) === mine
}

export type JumpResult = 'present' | 'loaded' | 'cancelled' | 'not_found' | 'failed'

/** Shows the message with those around it in place of the list. */
export async function jumpToMessage(
  conversationId: number,
  messageId: number,
  viewerId: string | null,
): Promise<JumpResult> {
  const isPresent = () => chronologicalListOf(conversationId).some(({ id }) => id === messageId)
  if (isPresent()) return 'present'
  const isLatest = beginJump(conversationId)
  const openGate = newestGates.shut(conversationId)
  try {
    const context = await loadMessageContext(conversationId, messageId, viewerId)
    if (!isLatest()) return 'cancelled'
    if (isPresent()) return 'present'
    dropLoads(conversationId)
    const ids = serverIdsOf(context.messages)
    const around = new Set(ids)
    setList(
      conversationId,
      listOf(conversationId).filter(({ id }) => around.has(id) || isTempMessageId(id)),
    )
    receive(conversationId, context.messages)
    stretches.set(conversationId, { oldest: Math.min(...ids), newest: Math.max(...ids) })
    hasMore.set(conversationId, context.hasMoreBefore)
    hasMoreNewer.set(conversationId, context.hasMoreAfter)
    if (context.isCached) void refreshAround(conversationId, messageId, viewerId, isLatest)
    else noteWhenAttached(conversationId, viewerId)
    prefetchMedia(context.messages)
    return 'loaded'
  } catch (error) {
    if (!isLatest()) return 'cancelled'
    if (isNotFound(error)) return 'not_found'
    console.error('[messagesStore] jumpToMessage failed:', error)
    return 'failed'
  } finally {
    openGate()
  }
}

/** What was shown from the cache may have been changed or deleted since: the service's messages take its place. */
async function refreshAround(
  conversationId: number,
  messageId: number,
  viewerId: string | null,
  isLatest: () => boolean,
): Promise<void> {
  const known = listOf(conversationId)
  const shown = stretches.get(conversationId)
  const openPages = pageGates.shut(conversationId)
  const side = pageSize / 2
  const ask = (query: object) => fetchMessagesPage(conversationId, { limit: side, ...query }, viewerId)
  try {
    const [older, newer] = await Promise.all([
      ask({ before_id: messageId + 1, limit: side + 1 }),
      ask({ after_id: messageId }),
    ])
    // The chat may have been opened anew meanwhile, at its newest messages.
    if (!isLatest() || !findMessage(conversationId, messageId)) return
    const messages = [...newer.messages, ...older.messages]
    const ids = serverIdsOf(messages)
    const [oldest, newest] = [Math.min(...ids, messageId), Math.max(...ids, messageId)]
    takeRange(conversationId, messages, known, older.hasMore ? oldest : 0, newest + 1)
    // Whoever has scrolled on meanwhile has asked for what follows.
    if (stretches.get(conversationId) !== shown) return
    stretches.set(conversationId, { oldest, newest })
    hasMore.set(conversationId, older.hasMore)
  } catch (error) {
    console.warn('[messagesStore] messages around a jump not refreshed:', error)
  } finally {
    openPages()
  }
}

const isNotFound = (error: unknown): boolean =>
  error instanceof MessageNotFoundError ||
  (error instanceof ChatApiError && (error.status === 404 || error.code === 'not_found')) ||
  (error instanceof RequestError && error.response?.status === 404)

/** A list that reaches the newest message again may be kept: the cache has no gap then. And all of it is read. */
function noteWhenAttached(conversationId: number, viewerId: string | null): void {
  if (isDetachedFromLatest(conversationId)) return
  const { oldest } = stretches.get(conversationId) ?? { oldest: Infinity }
  // After an outage the cache may end before this list begins.
  if (!isInStep(conversationId)) forgetOlder(conversationId, oldest)
  cacheMessages(listOf(conversationId).filter(({ id }) => id >= oldest && !isTempMessageId(id)))
  // Of what was deleted during an outage nobody has told whoever was reading far back.
  if (isInStep(conversationId)) void markConversationRead(conversationId)
  else void reloadThread(conversationId, viewerId)
}

/** After a jump, the next messages towards the newest. Fails when the service does not answer. */
export async function loadNewer(conversationId: number, viewerId: string | null): Promise<void> {
  const stretch = stretches.get(conversationId)
  if (!stretch || !isDetachedFromLatest(conversationId)) return
  const openGate = newestGates.shut(conversationId)
  try {
    const query = { after_id: stretch.newest, limit: pageSize }
    const page = await fetchMessagesPage(conversationId, query, viewerId)
    const now = stretches.get(conversationId)
    if (now?.newest !== stretch.newest || !isDetachedFromLatest(conversationId)) return
    receive(conversationId, page.messages)
    stretches.set(conversationId, { ...now, newest: Math.max(now.newest, ...serverIdsOf(page.messages)) })
    hasMoreNewer.set(conversationId, page.hasMore)
    noteWhenAttached(conversationId, viewerId)
    prefetchMedia(page.messages)
  } finally {
    openGate()
  }
}

export async function returnToLatest(conversationId: number, viewerId: string | null): Promise<void> {
  beginJump(conversationId)
  if (isDetachedFromLatest(conversationId)) await reloadThread(conversationId, viewerId)
}

/** Adds the comments of a message to the list, and the message itself. */
export async function loadThreadMessages(
  conversationId: number,
  rootId: number,
  viewerId: string | null,
): Promise<void> {
  const holds = holdHistory(conversationId)
  try {
    const query = { limit: threadPageSize, thread_root_id: rootId }
    const { messages } = await fetchMessagesPage(conversationId, query, viewerId)
    if (!holds()) return
    receive(conversationId, messages)
    prefetchMedia(messages)
  } catch (error) {
    console.error('[messagesStore] loadThreadMessages failed:', error)
  }
}

/** Forgets what was loaded of the chat. */
export function clearThread(conversationId: number): void {
  dropLoads(conversationId)
  jumps.delete(conversationId)
  leaveList(conversationId)
}

/** Every chat is read anew when it is opened next. The one on screen keeps its messages until others take their places. */
export function markAllConversationsNeedResync(): void {
  loseStep()
  for (const id of chatsWithMessages()) if (id !== activeConversationId.value) clearThread(id)
}

onUserDataReset(() => jumps.clear())
