// The messages of the open chats, and the few writes that everything else in the store ends in.
import { shallowReactive, shallowRef, toRaw } from 'vue'
import { isAppInForeground } from '@/core/foreground'
import { readLocal, writeLocal } from '@/core/localStore'
import { getSessionUserId, holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { isRefusal } from '@/data/chatTransport'
import type { Message, MessageReplyRef } from '@/data/types'
import {
  findCopy,
  isSameRecord,
  isTempMessageId,
  markOwnMessagesRead,
  mergeMessageLists,
  receiveMessages,
  type FindCopy,
} from '../messageRules'
import { cacheMessages } from '../repository/cacheQueue'
import { keepTrying } from '../repository/keepTrying'
import { deleteServerMessage } from '../repository/messages'

export type SendError = 'too_long' | 'send_failed' | 'voice_retry_expired'

const none: Message[] = []

const lists = shallowReactive(new Map<number, Message[]>())
/** A row of the screen reads its own record: a changed message then draws one row anew, not the list. */
const records = shallowReactive(new Map<number, Message>())
const orders = shallowReactive(new Map<number, number[]>())
const reversed = new WeakMap<Message[], Message[]>()
const withdrawnKey = 'parlivo-withdrawn-v1'
const maxWithdrawn = 20
/** The senders' ids of messages that were deleted before the service had answered. The app may end before it does. */
const withdrawn = new Set<string | undefined>(readLocal(withdrawnKey)?.split(' ').filter(Boolean))
/** Deleted messages, under their own ids and their senders': none may come back with an answer that was on its way. */
const deleted = shallowReactive(new Set<number | string | undefined>(withdrawn))

/** Whether there are messages beyond the oldest loaded one; nothing while that is not known */
export const hasMore = shallowReactive(new Map<number, boolean>())
/** Whether the list ends before the newest message, as it does after a jump far back */
export const hasMoreNewer = shallowReactive(new Map<number, boolean>())
export const activeConversationId = shallowRef<number | null>(null)
export const sendError = shallowRef<SendError | null>(null)

/** The messages between which the list has all others. What lies outside is a thread of comments or just sent. */
export const stretches = shallowReactive(new Map<number, { oldest: number; newest: number }>())

/** Deleted, or missing where the list has all others: of what is deleted during an outage nobody tells. */
export function isGone({ id, conversationId, threadRootId }: Message): boolean {
  const { oldest = Infinity, newest = 0 } = stretches.get(conversationId) ?? {}
  const isCovered = threadRootId === null && id >= oldest && id <= newest
  return deleted.has(id) || (isCovered && !records.has(id))
}

/** Where lists begin while those before are being asked for. What this device has from before such a gap waits. */
export const gaps = shallowReactive(new Map<number, number>())

/** Whether the list was read from the service or the cache, and not only filled by what came in */
export const isLoaded = (conversationId: number): boolean => stretches.has(conversationId)

/** Chats whose newest messages may be missing here: the service has not answered yet. */
export const awaited = new Set<number>()

/** The reader of the open chat sees what comes after this one only when they are down there again. */
export const seenUpToId = shallowRef(Infinity)

/** What is on the screen must stay there, whatever comes. */
export const isScrolledBack = (conversationId: number): boolean =>
  conversationId === activeConversationId.value && seenUpToId.value < Infinity

/** Somebody looks at it and sees all that is new. */
export const isBeingRead = (conversationId: number): boolean =>
  conversationId === activeConversationId.value &&
  newestIdOf(conversationId) <= seenUpToId.value &&
  isAppInForeground() &&
  !awaited.has(conversationId) &&
  !isDetachedFromLatest(conversationId)

export const chatsWithMessages = (): number[] => [...toRaw(lists).keys()]

/** Newest first */
export const listOf = (conversationId: number): Message[] => lists.get(conversationId) ?? none

/** That of the newest message that the service has */
export const newestIdOf = (conversationId: number): number =>
  listOf(conversationId).find(({ id }) => !isTempMessageId(id))?.id ?? 0

export function chronologicalListOf(conversationId: number): Message[] {
  const list = listOf(conversationId)
  const known = reversed.get(list) ?? [...list].reverse()
  reversed.set(list, known)
  const begin = gaps.get(conversationId)
  return begin ? known.filter(({ id, threadRootId }) => id >= begin || threadRootId !== null) : known
}

/** Oldest first. Stays the same while messages only change. */
export const chronologicalIdsOf = (conversationId: number): number[] => orders.get(conversationId) ?? []

export const recordOf = (messageId: number): Message | undefined => records.get(messageId)

/** The message, if this chat's list holds it. */
export function findMessage(conversationId: number, messageId: number): Message | undefined {
  const record = toRaw(records).get(messageId)
  return record?.conversationId === conversationId ? record : undefined
}

/** The newest message of each chat that could not be sent. Nobody may overlook it, wherever they are. */
export const failedIn = shallowReactive(new Map<number, Message>())
export const failedMessageOf = (conversationId: number): Message | undefined => failedIn.get(conversationId)

function noteFailed(conversationId: number, list: readonly Message[]): void {
  const failed = list.find(({ id, status }) => isTempMessageId(id) && status === 'failed')
  if (failed) failedIn.set(conversationId, failed)
  else failedIn.delete(conversationId)
}

/** The service's message that has taken the place of one's own unsent copy. */
export const sentCopyOf = ({ id, conversationId, clientMessageId }: Message): Message | undefined =>
  isTempMessageId(id) && clientMessageId
    ? listOf(conversationId).find(
        (message) => message.clientMessageId === clientMessageId && !isTempMessageId(message.id),
      )
    : undefined

/** Those that are whole without a file of this device: texts, stickers and posts */
export const unsentWithoutFiles = (): Message[] =>
  chatsWithMessages().flatMap((conversationId) =>
    listOf(conversationId).filter(
      ({ id, attachments }) => isTempMessageId(id) && attachments.every(({ mediaId }) => mediaId),
    ),
  )

export const isDetachedFromLatest = (conversationId: number): boolean =>
  hasMoreNewer.get(conversationId) === true

/** Every other write ends here. Messages that stay the same must stay the same objects. */
export function setList(conversationId: number, next: Message[]): void {
  const held = toRaw(lists).get(conversationId) ?? none
  if (next === held) return
  const { left, entered } = difference(held, next)
  const enteredIds = new Set(entered.map(({ id }) => id))
  for (const { id } of left) if (!enteredIds.has(id)) records.delete(id)
  for (const message of entered)
    if (toRaw(records).get(message.id) !== message) records.set(message.id, message)
  if (left.length !== entered.length || left.some(({ id }, index) => id !== entered[index]?.id))
    orders.set(conversationId, next.map(({ id }) => id).reverse())
  lists.set(conversationId, next)
  if ([...left, ...entered].some(({ id }) => isTempMessageId(id))) noteFailed(conversationId, next)
}

/** Two lists without what they begin and end with alike: most changes are one message in hundreds. */
function difference(held: Message[], next: Message[]) {
  let start = 0
  while (start < held.length && held[start] === next[start]) start += 1
  let end = 0
  const most = Math.min(held.length, next.length) - start
  while (end < most && held.at(-1 - end) === next.at(-1 - end)) end += 1
  return { left: held.slice(start, held.length - end), entered: next.slice(start, next.length - end) }
}

/** Replaces one message by itself with other values. Answers it, or nothing when the list does not hold it. */
export function patchMessage(
  conversationId: number,
  messageId: number,
  change: Partial<Message>,
): Message | undefined {
  const held = findMessage(conversationId, messageId)
  if (!held) return undefined
  const next = { ...held, ...change }
  if (isSameRecord(held, next)) return held
  setList(
    conversationId,
    listOf(conversationId).map((message) => (message === held ? next : message)),
  )
  return next
}

/** The last clearing of each history */
const clearings = new Map<number, symbol>()
export const noteCleared = (conversationId: number): void => void clearings.set(conversationId, Symbol())

/** Ask the result, after an `await`, whether user and history are the same: what was cleared must not come back. */
export function holdHistory(conversationId: number): () => boolean {
  const holds = holdSession()
  const held = clearings.get(conversationId)
  return () => holds() && clearings.get(conversationId) === held
}

/** What the answers to a message show of it. */
export function patchReplies(
  conversationId: number,
  messageId: number,
  change: (reply: MessageReplyRef) => Partial<MessageReplyRef>,
): void {
  for (const { id, replyTo } of listOf(conversationId))
    if (replyTo?.id === messageId)
      patchMessage(conversationId, id, { replyTo: { ...replyTo, ...change(replyTo) } })
}

/** Shows a message that the service does not have yet. */
export const addLocalCopy = (copy: Message): void =>
  setList(copy.conversationId, mergeMessageLists([copy], listOf(copy.conversationId)))

const removeMessage = (conversationId: number, messageId: number): void =>
  setList(
    conversationId,
    listOf(conversationId).filter(({ id }) => id !== messageId),
  )

/** For a message that its sender or somebody else deleted, not for one that only leaves the list. */
export function forgetMessage(conversationId: number, messageId: number): void {
  const { clientMessageId } = findMessage(conversationId, messageId) ?? {}
  deleted.add(messageId)
  if (clientMessageId) deleted.add(clientMessageId)
  if (clientMessageId && isTempMessageId(messageId)) {
    withdrawn.add(clientMessageId)
    writeLocal(withdrawnKey, [...withdrawn].slice(-maxWithdrawn).join(' '))
  }
  setList(conversationId, admit(listOf(conversationId)))
}

/** Its sender deleted the message while it was on its way: it must not be posted, or be deleted for everyone. */
export const isWithdrawn = ({ clientMessageId }: Pick<Message, 'clientMessageId'>): boolean =>
  withdrawn.has(clientMessageId)

/** How far others have read each chat. The answer to a send may come after they have read what was sent. */
const readByOthers = new Map<number, number>()

export function noteReadByOthers(conversationId: number, upToId: number, viewerId: string): void {
  readByOthers.set(conversationId, Math.max(upToId, readByOthers.get(conversationId) ?? 0))
  setList(conversationId, markOwnMessagesRead(listOf(conversationId), upToId, viewerId))
}

/** An answer keeps whom it answers and what it quotes itself, not what the deleted message said. */
function withoutDeleted(message: Message): Message {
  const { replyTo } = message
  if (!replyTo || replyTo.deleted || !deleted.has(replyTo.id)) return message
  const { id, senderId, senderName, quote, quoteStale } = replyTo
  const left = {
    id,
    senderId,
    senderName,
    quote,
    quoteStale,
    body: null,
    hasAttachments: false,
    deleted: true,
  }
  return { ...message, replyTo: left }
}

/**
 * Those that nobody deleted. A message that its sender deleted before the service had answered, and that the service has
 * after all, is deleted there for everyone.
 */
export function admit(messages: readonly Message[]): Message[] {
  for (const message of messages)
    if (isWithdrawn(message) && !isTempMessageId(message.id) && !deleted.has(message.id)) takeBack(message)
  return messages
    .filter(({ id, clientMessageId }) => !deleted.has(id) && !deleted.has(clientMessageId))
    .map(withoutDeleted)
}

const withReadMarks = (conversationId: number, messages: Message[]): Message[] =>
  markOwnMessagesRead(messages, readByOthers.get(conversationId) ?? 0, getSessionUserId() ?? '')

function takeBack({ conversationId, id }: Message): void {
  const holds = holdSession()
  const remove = async () => {
    if (holds()) await deleteServerMessage(conversationId, id, 'for_everyone')
  }
  deleted.add(id)
  keepTrying(remove, (error) => !isRefusal(error)).catch((error) => {
    console.warn('[messagesStore] deleted message not taken back:', error)
    deleted.delete(id) // to be tried again when it is met again
  })
}

/** Messages of the service take their places in the list, each once. */
export const receive = (conversationId: number, incoming: readonly Message[], find?: FindCopy): void =>
  setReceived(
    conversationId,
    receiveMessages(listOf(conversationId), withReadMarks(conversationId, admit(incoming)), find),
  )

/** For a list in which messages have been received: the cache learns which copies have moved behind them. */
export function setReceived(conversationId: number, next: Message[]): void {
  const held = listOf(conversationId)
  setList(conversationId, next)
  const moved = next.filter((copy) => isTempMessageId(copy.id) && !held.includes(copy))
  if (moved.length) cacheMessages(moved)
}

/**
 * The answer to a send takes the place of the copy shown meanwhile. Answers what the list shows now, which is nothing when
 * the message was deleted: a send that failed for want of an answer loses against the message that the service turns out
 * to have.
 */
export function settleSend(conversationId: number, tempId: number, answer: Message): Message | null {
  const copy = findMessage(conversationId, tempId)
  // Under the sender's id the service's message finds its copy, also where the service does not repeat it.
  const message = { ...answer, clientMessageId: copy?.clientMessageId ?? answer.clientMessageId }
  if (!admit([message]).length) {
    removeMessage(conversationId, tempId)
    return null
  }
  if (!isTempMessageId(message.id)) {
    // What has come by event since, such as a reaction, is newer than the answer.
    const { clientMessageId } = message
    const known = findMessage(conversationId, message.id)
    receive(conversationId, [known ? { ...known, clientMessageId } : message])
    return findMessage(conversationId, message.id) ?? message
  }
  const list = listOf(conversationId)
  const accepted = findCopy(
    list.filter(({ id }) => !isTempMessageId(id)),
    message,
  )
  if (accepted) {
    removeMessage(conversationId, tempId)
    return accepted
  }
  // The list may have moved the copy since it was handed to the request.
  const failed = { ...message, createdAt: copy?.createdAt ?? message.createdAt }
  setList(conversationId, mergeMessageLists(list, [failed]))
  return failed
}

onUserDataReset(() => {
  for (const map of [
    lists,
    records,
    orders,
    hasMore,
    hasMoreNewer,
    stretches,
    gaps,
    clearings,
    readByOthers,
    failedIn,
  ])
    map.clear()
  for (const set of [awaited, deleted, withdrawn]) set.clear()
  activeConversationId.value = null
  seenUpToId.value = Infinity
  sendError.value = null
})
