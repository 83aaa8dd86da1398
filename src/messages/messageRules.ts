// How the copies of a message meet: the one the sender sees at once, the service's own, and later ones with more in them.
// Lists are kept newest first.
import { parseTimestampMs } from '@/data/timestamps'
import {
  tempMessageIdBase,
  type MentionSpan,
  type Message,
  type MessageAttachment,
  type MessageReaction,
} from '@/data/types'
import { isWebViewFileUrl } from './mediaSources'

/** In UTF-16 units, after trimming */
export const maxMessageLength = 5000
export const maxVoiceBytes = 4 * 1024 * 1024
const maxReactionsPerUser = 2

let tempIds = 0

export const nextTempMessageId = (): number => tempMessageIdBase + Date.now() + ++tempIds
/** The service has never heard of such a message: its id must not get into a request. */
export const isTempMessageId = (id: number): boolean => id >= tempMessageIdBase

/** Sent along with a message; the service returns it and accepts each one once. */
export const newClientMessageId = (): string =>
  // Missing on pages that are not served over https
  globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2, 11)}`

/** The greater id wins a tie, so that an unsent message comes after everything the service has. */
export const compareMessages = (a: Message, b: Message): number =>
  parseTimestampMs(b.createdAt) - parseTimestampMs(a.createdAt) || b.id - a.id

/** Each message once; of two copies the one in the second list stays. */
export function mergeMessageLists(first: Message[], second: readonly Message[]): Message[] {
  if (!second.length) return first
  const merged = new Map([...first, ...second].map((message) => [message.id, message]))
  return [...merged.values()].sort(compareMessages)
}

/** For a message written now: after everything in the list, also when the clock of the device is behind. */
export function optimisticCreatedAt(list: readonly Message[]): string {
  const newest = list.reduce((time, { createdAt }) => Math.max(time, parseTimestampMs(createdAt)), 0)
  return new Date(Math.max(newest + 1, Date.now())).toISOString()
}

export type FindCopy = (unsent: readonly Message[], message: Message) => Message | undefined

const isCopyOf = (copy: Message, message: Message): boolean =>
  Boolean(copy.clientMessageId) && copy.clientMessageId === message.clientMessageId

/** A forwarded message never has a copy: it may say the same as one that is still unsent. */
const looksLike = (copy: Message, message: Message): boolean =>
  !(copy.clientMessageId && message.clientMessageId) &&
  !message.isForwarded &&
  copy.senderId === message.senderId &&
  copy.type === message.type &&
  (copy.type !== 'text' || copy.content === message.content)

/** The unsent copy of a message. */
export const findCopy: FindCopy = (unsent, message) => unsent.find((copy) => isCopyOf(copy, message))

/**
 * The same for the echo of a message just sent: where one of the two has no id of the sender's, the newest that looks
 * like it. A page of older messages must not be read this way: one photo would replace another.
 */
export const findEchoedCopy: FindCopy = (unsent, message) =>
  findCopy(unsent, message) ?? unsent.find((copy) => looksLike(copy, message))

/**
 * The one way into a list for messages of the service, whether they come as a page, as an event or as the answer to a
 * send: each replaces its unsent copy or the older state of itself. The same list comes back when nothing is new.
 */
export function receiveMessages(
  list: Message[],
  incoming: readonly Message[],
  find: FindCopy = findCopy,
): Message[] {
  let next = [...list]
  let changed = false
  for (const message of incoming) {
    const held = next.find(({ id }) => id === message.id)
    const unsent = next.filter(({ id }) => isTempMessageId(id))
    // One that comes again has replaced its copy before: another may only look like it.
    const copy = (held ? findCopy : find)(unsent, message)
    const later = copy ? unsent.slice(0, unsent.indexOf(copy)) : []
    if (copy) next.splice(next.indexOf(copy), 1)
    const shown = held ? refreshed(held, message) : copy ? sentFrom(copy, message) : message
    if (held) next[next.indexOf(held)] = shown
    else next.splice(positionOf(shown, next), 0, shown)
    next = mergeMessageLists(next, movedBehind(shown, later, copy?.status === 'failed'))
    changed ||= shown !== held || copy !== undefined
  }
  return changed ? next : list
}

/**
 * The list once the service has shown all its messages from one id up to another. `known` is the list as it was when they
 * were asked for: what the answer lacks of it was deleted meanwhile, anything else has come in since.
 */
export function receivePage(
  list: Message[],
  known: readonly Message[],
  page: readonly Message[],
  from: number,
  upTo: number,
): Message[] {
  const before = new Set(known.map(({ id }) => id))
  const present = new Set(page.map(({ id }) => id))
  // Where pages leave out the comments of a thread, they say nothing about them.
  const hasComments = page.some(({ threadRootId }) => threadRootId !== null)
  const isGone = ({ id, threadRootId }: Message): boolean =>
    id >= from &&
    id < Math.min(upTo, tempMessageIdBase) &&
    before.has(id) &&
    !present.has(id) &&
    (hasComments || threadRootId === null)
  return receiveMessages(list.some(isGone) ? list.filter((message) => !isGone(message)) : list, page)
}

/**
 * What was written later and is still on its way reaches the service later, too: it stays behind the message, though the
 * service took that after the device had timed the others. Where it `hadFailed`, as all do when the app ends while they are
 * sent, those that failed stay behind it, too.
 */
function movedBehind({ createdAt }: Message, later: readonly Message[], hadFailed: boolean): Message[] {
  const waiting = later.filter(({ status }) => status === 'sending' || hadFailed).reverse()
  return waiting.map((copy, index) => {
    const earliest = parseTimestampMs(createdAt) + index + 1
    if (parseTimestampMs(copy.createdAt) >= earliest) return copy
    return { ...copy, createdAt: new Date(earliest).toISOString() }
  })
}

function positionOf(message: Message, list: readonly Message[]): number {
  let [low, high] = [0, list.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (compareMessages(list[middle]!, message) < 0) low = middle + 1
    else high = middle
  }
  return low
}

const sentFrom = (copy: Message, message: Message): Message => ({
  ...withPreviewsOf(message, copy),
  clientMessageId: message.clientMessageId ?? copy.clientMessageId,
})

/**
 * What the service says now, with what only this device knows. The record itself comes back when nothing is new, and its
 * row is not drawn again.
 */
function refreshed(held: Message, message: Message): Message {
  const status = held.status === 'read' ? 'read' : message.status
  // A copy from before the text was edited may come late.
  const isOlder = held.isEdited && !message.isEdited
  const { content, isEdited, mentions, linkPreview } = isOlder ? held : message
  const next: Message = {
    ...withPreviewsOf(message, held),
    content,
    isEdited,
    mentions,
    linkPreview,
    status,
    isListened: held.isListened || message.isListened,
    transcript: message.transcript ?? held.transcript,
    threadRootId: message.threadRootId ?? held.threadRootId,
    comments: message.comments ?? held.comments,
    clientMessageId: message.clientMessageId ?? held.clientMessageId,
  }
  return isSameRecord(held, next) ? held : next
}

/** A missing field says the same as an empty one. */
export function isSameRecord(a: unknown, b: unknown): boolean {
  if ((a ?? null) === (b ?? null)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false
  const [one, other] = [new Map(Object.entries(a)), new Map(Object.entries(b))]
  return [...one.keys(), ...other.keys()].every((key) => isSameRecord(one.get(key), other.get(key)))
}

function withPreviewsOf(message: Message, { attachments }: Message): Message {
  if (!message.attachments.length) return { ...message, attachments }
  // Where one is missing there is no telling which picture belongs to which file.
  if (message.attachments.length !== attachments.length) return message
  const merged = message.attachments.map((one, index) => mergeAttachmentPreview(one, attachments[index]))
  return { ...message, attachments: merged }
}

/**
 * The service's attachment with the picked file of its unsent copy, which is there at once while a thumbnail has to be
 * loaded. A video is shown from its file only until there is a thumbnail.
 */
function mergeAttachmentPreview(
  attachment: MessageAttachment,
  local: MessageAttachment | undefined,
): MessageAttachment {
  // The phone's copy of an unsent file goes when the file is sent.
  if (!local || isWebViewFileUrl(local.localUrl ?? local.localVideoUrl)) return attachment
  const size = { width: attachment.width ?? local.width, height: attachment.height ?? local.height }
  if (!attachment.thumbnailMediaId)
    return {
      ...attachment,
      ...size,
      localUrl: local.localUrl ?? attachment.localUrl,
      localVideoUrl: local.localVideoUrl ?? attachment.localVideoUrl,
      localPreviewIsVideo: local.localPreviewIsVideo ?? attachment.localPreviewIsVideo,
    }
  return local.localUrl && !local.localPreviewIsVideo
    ? { ...attachment, ...size, localUrl: local.localUrl, localPreviewIsVideo: false }
    : { ...attachment, ...size }
}

/** After a change of the text, those whose words still stand where they stood. The service's event knows of the others. */
export const mentionsKept = ({ content, mentions }: Message, changed: string): MentionSpan[] | undefined =>
  mentions?.filter(({ offset, length }) => {
    const end = offset + length
    return content?.slice(offset, end) === changed.slice(offset, end)
  })

/** The viewer's messages up to this one have been read by others. */
export function markOwnMessagesRead(list: Message[], upToId: number, viewerId: string): Message[] {
  const isUnread = ({ senderId, id, status }: Message): boolean =>
    senderId === viewerId && id <= upToId && !isTempMessageId(id) && status !== 'read'
  return list.some(isUnread)
    ? list.map((message) => (isUnread(message) ? { ...message, status: 'read' } : message))
    : list
}

/** Sets or takes back the viewer's reaction; nothing when they have as many as anybody may. */
export function toggleReactionLocally(
  reactions: readonly MessageReaction[],
  emoji: string,
  viewerId: string,
): MessageReaction[] | null {
  const present = reactions.find((reaction) => reaction.emoji === emoji)
  if (!present?.self && reactions.filter(({ self }) => self).length >= maxReactionsPerUser) return null
  if (!present) return [...reactions, { emoji, count: 1, userIds: [viewerId], self: true }]
  const others = present.userIds.filter((id) => id !== viewerId)
  const userIds = present.self ? others : [...others, viewerId]
  return reactions.flatMap((reaction) =>
    reaction === present
      ? userIds.length
        ? { emoji, count: userIds.length, userIds, self: !present.self }
        : []
      : reaction,
  )
}

export const withViewerReactionFlags = (
  reactions: MessageReaction[],
  viewerId: string | null,
): MessageReaction[] =>
  viewerId
    ? reactions.map((reaction) => ({ ...reaction, self: reaction.userIds.includes(viewerId) }))
    : reactions
