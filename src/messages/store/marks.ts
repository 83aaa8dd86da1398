// What the viewer leaves on messages: that they were read, and reactions.
import { keepTrying } from '@/core/async'
import { holdSession } from '@/core/session/generation'
import { isRefusal } from '@/data/chatTransport'
import { getCachedMessage, replaceCachedReactions } from '@/data/messageDao/messages'
import type { Message, MessageReaction } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { isTempMessageId, toggleReactionLocally } from '../messageRules'
import { changeCache } from '../repository/cacheQueue'
import { addReaction, putConversationRead, removeReaction } from '../repository/messages'
import { changeTurns } from '../repository/turns'
import { findMessage, isBeingRead, patchMessage } from './state'

/** Chats whose read mark is on its way, and whether another has to follow */
const readMarks = new Map<number, boolean>()

/** Only for the chat that is being read, unless forced. */
export async function markConversationRead(
  conversationId: number,
  { force = false }: { force?: boolean } = {},
): Promise<void> {
  if (!force && !isBeingRead(conversationId)) return
  const conversations = useConversationsStore()
  const conversation = conversations.byId.get(conversationId)
  if (conversation?.unreadCount || conversation?.lastReaction)
    conversations.change(conversationId, { unreadCount: 0, lastReaction: null })
  await sendReadMark(conversationId)
}

/** Messages that come in while a mark is on its way share the next one. */
async function sendReadMark(conversationId: number): Promise<void> {
  const isRunning = readMarks.has(conversationId)
  readMarks.set(conversationId, isRunning)
  if (isRunning) return
  const holds = holdSession()
  const put = async () => {
    readMarks.set(conversationId, false)
    if (holds()) await putConversationRead(conversationId)
  }
  try {
    // One that never arrived would leave the messages unread for those who wrote them.
    do await keepTrying(put, (error) => holds() && !isRefusal(error))
    while (holds() && readMarks.get(conversationId))
  } catch (error) {
    if (holds()) console.error('[messagesStore] markRead failed:', error)
  } finally {
    readMarks.delete(conversationId)
  }
}

/** What the service has said itself: an attempt that ends without an answer has not failed then. */
const confirmed = new WeakSet<MessageReaction[]>()

/** Answers the message, if the list holds it. */
export function confirmReactions(
  conversationId: number,
  messageId: number,
  reactions: MessageReaction[],
): Message | undefined {
  const message = patchMessage(conversationId, messageId, { reactions })
  if (message) confirmed.add(message.reactions)
  // Also where the list has yet to go back to it: then it is read from there.
  void changeCache(async () => {
    if (await getCachedMessage(conversationId, messageId)) await replaceCachedReactions(messageId, reactions)
  })
  return message
}

export async function toggleReaction(
  conversationId: number,
  messageId: number,
  emoji: string,
  viewerId: string,
): Promise<void> {
  const message = findMessage(conversationId, messageId)
  if (!message || message.status === 'sending' || isTempMessageId(messageId)) return
  const { reactions } = message
  const next = toggleReactionLocally(reactions, emoji, viewerId)
  if (!next) return
  patchMessage(conversationId, messageId, { reactions: next })
  const isTakenBack = reactions.some((reaction) => reaction.emoji === emoji && reaction.self)
  const holds = holdSession()
  try {
    await changeTurns.take(messageId, async () => {
      if (holds()) await (isTakenBack ? removeReaction : addReaction)(conversationId, messageId, emoji)
    })
    // The event that says so may be lost, and a page that brings what the list shows already is not written.
    const shown = findMessage(conversationId, messageId)
    if (holds() && shown) confirmReactions(conversationId, messageId, shown.reactions)
  } catch (error) {
    if (!holds()) return
    console.error('[messagesStore] toggleReaction failed:', error)
    // Unless the service has said meanwhile what holds.
    if (findMessage(conversationId, messageId)?.reactions === next && !confirmed.has(next))
      patchMessage(conversationId, messageId, { reactions })
  }
}
