// What the viewer leaves on messages: that they were read, and reactions.
import { getSessionUserId, holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { isRefusal } from '@/data/chatTransport'
import { getCachedMessage, replaceCachedReactions } from '@/data/messageDao/messages'
import type { Message, MessageReaction } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { isTempMessageId, toggleReactionLocally } from '../messageRules'
import { changeCache } from '../repository/cacheQueue'
import { keepTrying } from '../repository/keepTrying'
import { addReaction, putConversationRead, removeReaction } from '../repository/messages'
import { changeTurns } from '../repository/turns'
import { activeConversationId, findMessage, isBeingRead, newestIdOf, patchMessage, seenUpToId } from './state'

/** Chats whose read mark is on its way, and whether another has to follow */
const readMarks = new Map<number, { isAskedAgain: boolean }>()
onUserDataReset(() => readMarks.clear())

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

/** Whoever is down at the newest messages again has read what came meanwhile. */
export function setScrolledBack(conversationId: number, isBack: boolean): void {
  if (conversationId !== activeConversationId.value) return // it is sliding away
  const hasSeenAll = isBeingRead(conversationId)
  seenUpToId.value = isBack ? newestIdOf(conversationId) : Infinity
  if (!hasSeenAll) void markConversationRead(conversationId)
}

/** Messages that come in while a mark is on its way share the next one. */
async function sendReadMark(conversationId: number): Promise<void> {
  const running = readMarks.get(conversationId)
  if (running) return void (running.isAskedAgain = true)
  const mark = { isAskedAgain: false }
  readMarks.set(conversationId, mark)
  const holds = holdSession()
  const put = async () => {
    mark.isAskedAgain = false
    if (holds()) await putConversationRead(conversationId)
  }
  try {
    // One that never arrived would leave the messages unread for those who wrote them.
    do await keepTrying(put, (error) => holds() && !isRefusal(error))
    while (holds() && mark.isAskedAgain)
  } catch (error) {
    if (holds()) console.error('[messagesStore] markRead failed:', error)
  } finally {
    if (readMarks.get(conversationId) === mark) readMarks.delete(conversationId)
  }
}

interface Intent {
  emoji: string
  isGiven: boolean
}
/** Reactions that are on their way: what the service has said last, and what the viewer has done since */
const underWay = new Map<number, { confirmed: MessageReaction[]; intents: Intent[] }>()
onUserDataReset(() => underWay.clear())

function withIntent(reactions: MessageReaction[], { emoji, isGiven }: Intent, viewerId: string) {
  const isThere = reactions.some((reaction) => reaction.emoji === emoji && reaction.self)
  return isThere === isGiven ? reactions : (toggleReactionLocally(reactions, emoji, viewerId) ?? reactions)
}

/** What the service says. Answers the message, if the list holds it. */
export function confirmReactions(
  conversationId: number,
  messageId: number,
  reactions: MessageReaction[],
): Message | undefined {
  const waiting = underWay.get(messageId)
  if (waiting) waiting.confirmed = reactions
  const viewerId = getSessionUserId() ?? ''
  const shown = (waiting?.intents ?? []).reduce(
    (list, intent) => withIntent(list, intent, viewerId),
    reactions,
  )
  // Also where the list has yet to go back to it: then it is read from there.
  void changeCache(async () => {
    if (await getCachedMessage(conversationId, messageId)) await replaceCachedReactions(messageId, reactions)
  })
  return patchMessage(conversationId, messageId, { reactions: shown })
}

/** Answers false when it was taken back because the service did not get it. */
export async function toggleReaction(
  conversationId: number,
  messageId: number,
  emoji: string,
  viewerId: string,
): Promise<boolean> {
  const message = findMessage(conversationId, messageId)
  if (!message || message.status === 'sending' || isTempMessageId(messageId)) return true
  const { reactions } = message
  const next = toggleReactionLocally(reactions, emoji, viewerId)
  if (!next) return true
  const isGiven = !reactions.some((reaction) => reaction.emoji === emoji && reaction.self)
  const intent = { emoji, isGiven }
  const waiting = underWay.get(messageId) ?? { confirmed: reactions, intents: [] }
  underWay.set(messageId, waiting)
  waiting.intents.push(intent)
  patchMessage(conversationId, messageId, { reactions: next })

  const holds = holdSession()
  try {
    await changeTurns.take(messageId, async () => {
      if (holds()) await (isGiven ? addReaction : removeReaction)(conversationId, messageId, emoji)
    })
    // The event that says so may be lost.
    waiting.confirmed = withIntent(waiting.confirmed, intent, viewerId)
  } catch (error) {
    if (holds()) console.error('[messagesStore] toggleReaction failed:', error)
  }
  if (!holds()) return true
  waiting.intents = waiting.intents.filter((other) => other !== intent)
  if (!waiting.intents.length) underWay.delete(messageId)
  confirmReactions(conversationId, messageId, waiting.confirmed)
  return withIntent(waiting.confirmed, intent, viewerId) === waiting.confirmed
}
