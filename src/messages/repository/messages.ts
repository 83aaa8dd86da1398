// Messages on the chat service, and how its answers become the messages of this client.
import { pathSegment } from '@/core/pathSegment'
import { chatApi } from '@/core/session/http'
import { essential, removal, RequestError, statusOf } from '@/core/errors'
import { chatRequest, type ChatRequestOptions } from '@/data/chatTransport'
import { describeNameForLog, isPrivacyDebugEnabled, privacyDebugLog } from '@/data/privacyDebug'
import type { LinkPreview, MentionSpan, Message, PostShareRef, WireMessage } from '@/data/types'
import { fieldsOf, recordsOf } from '@/data/wireFields'
import {
  commentsFromWire,
  deriveWireMessageStatus,
  normalizeWireMessage,
  replyToFromWire,
} from '@/data/wireMessage'
import { newClientMessageId } from '../messageRules'

export type DeleteScope = 'for_me' | 'for_everyone'

/**
 * `hasMore` speaks of the direction that the query asked for.
 */
export interface MessagePage {
  messages: Message[]
  hasMore: boolean
}

export interface MessageContext {
  messages: Message[]
  hasMoreBefore: boolean
  hasMoreAfter: boolean
}

/**
 * Thrown when an answer arrives without the message asked for, which callers can tell from a
 * failed request by the class or by `code`.
 */
export class MessageNotFoundError extends Error {
  override readonly name = 'MessageNotFoundError'
  readonly code = 'not_found'
  constructor(messageId: number) {
    super(`message ${messageId} not found`)
  }
}

/** New messages of a chat wait until its history is read: a dead connection must not hold them for ever. */
const readTimeoutMs = 15_000
/** What gets no answer must not hold up the next text, or the dialog it was sent from, for ever. */
const postTimeoutMs = 30_000
export const pageSize = 50

/**
 * Compares with undefined rather than testing for truth, so that an id of 0 would still name a
 * message and not the whole list.
 */
const pathOf = (conversationId: number, messageId?: number): string =>
  `/v1/chat/conversations/${conversationId}/messages${messageId === undefined ? '' : `/${messageId}`}`

/**
 * Drops the answer: for requests where it is enough that they did not fail.
 */
async function send(method: string, path: string, body?: object): Promise<void> {
  await chatRequest(path, { method, body, timeoutMs: postTimeoutMs })
}

/**
 * For what is the same when it is done twice: where the line breaks before the answer, nobody else tells whether it was
 * done. Who has waited in vain has waited long enough.
 */
const sendSurely: typeof send = (...request) =>
  send(...request).catch((error: unknown) => {
    // One repeat at most: the second `send` has no catch of its own, so its failure reaches the
    // caller. ECONNABORTED, the code of a timeout, is passed on at once; a repeat could double the
    // wait from 30 to 60 seconds.
    if (error instanceof RequestError && error.code !== 'ECONNABORTED') return send(...request)
    throw error
  })

/**
 * Expects a wire message that went through `normalizeWireMessage`, as it reads `wire.user.name`
 * without a check. Most optional fields become null when absent, and a missing time becomes an
 * empty string. The status depends on who is looking, so a null viewer is handed on as an empty
 * id.
 */
export function mapWireMessage(wire: WireMessage, viewerId: string | null): Message {
  return {
    id: wire.id,
    conversationId: wire.conversation_id,
    senderId: wire.user_id,
    senderName: wire.user.name.trim(),
    type: wire.type,
    content: wire.body,
    status: deriveWireMessageStatus(wire, viewerId ?? ''),
    isEdited: wire.is_edited,
    isForwarded: wire.is_forwarded,
    forwardedFromId: wire.forwarded_from_id ?? null,
    forwardedFromName: wire.forwarded_from_name ?? null,
    createdAt: wire.created_at ?? '',
    clientMessageId: wire.client_message_id,
    replyTo: replyToFromWire(wire.reply_to),
    attachments: wire.attachments,
    reactions: wire.reactions,
    linkPreview: wire.link_preview,
    postShare: wire.post_share,
    mentions: wire.mentions?.map(({ user_id: userId, offset, length, label }) => ({
      userId,
      offset,
      length,
      label,
    })),
    comments: wire.comments ? commentsFromWire(wire.comments) : null,
    waveformPeaks: wire.waveform_peaks ?? null,
    durationSeconds: wire.duration_seconds ?? null,
    mediaSize: wire.media_size ?? null,
    isListened: wire.is_listened,
    transcript: wire.transcript ?? null,
    pinnedAt: wire.pinned_at,
    pinnedBy: wire.pinned_by,
    threadRootId: wire.thread_root_id ?? null,
  }
}

/**
 * Each item is read on its own: one that cannot be normalized yields null here instead of failing
 * the whole list.
 */
export const mapWireMessageList = (list: unknown, viewerId: string | null): Message[] =>
  recordsOf(list, (item) => {
    const wire = normalizeWireMessage(item)
    return wire && mapWireMessage(wire, viewerId)
  })

/**
 * `before_id` is taken as exclusive: `contextFromPages` adds 1 to it in order to get the message
 * itself as well.
 */
interface PageQuery {
  limit?: number
  before_id?: number
  after_id?: number
  thread_root_id?: number
}

export async function fetchMessagesPage(
  conversationId: number,
  query: PageQuery = { limit: pageSize },
  viewerId: string | null = null,
): Promise<MessagePage> {
  const answer = fieldsOf(
    await chatRequest(pathOf(conversationId), { query: { ...query }, timeoutMs: readTimeoutMs }),
  )
  // `essential` keeps two cases apart: `data: null` is an empty chat, while an answer without
  // `data` fails as an outage. Without it, a stranger's reply would look like a chat with no
  // messages.
  const messages = mapWireMessageList(essential(answer?.data), viewerId)
  const more = fieldsOf(answer?.meta)?.has_more
  // Without `has_more` a full page is taken as a sign of more: of 50 asked for, 50 give true and
  // 49 give false. If the history ends exactly there, the next page is simply empty. The count is
  // taken after mapping, and a query without a limit is measured against `pageSize`.
  const hasMore = more == null ? messages.length >= (query.limit ?? pageSize) : Boolean(more)
  // Names pass through `describeNameForLog` before they reach the log, and only the first five
  // messages are listed.
  if (isPrivacyDebugEnabled())
    privacyDebugLog('messages-api', 'page-loaded', {
      conversationId,
      count: messages.length,
      hasMore,
      first: messages.slice(0, 5).map(({ id, senderId, senderName }) => ({
        id,
        senderId,
        senderName: describeNameForLog(senderName),
      })),
    })
  return { messages, hasMore }
}

/** The message with up to 25 on each side. */
export async function fetchMessageContext(
  conversationId: number,
  messageId: number,
  viewerId: string | null,
): Promise<MessageContext> {
  const path = `${pathOf(conversationId, messageId)}/context`
  let answer
  try {
    answer = fieldsOf(await chatRequest(path, { query: { limit: pageSize }, timeoutMs: readTimeoutMs }))
  } catch (error) {
    // One that knows no such path may say so in plain text, as a proxy would.
    const isPlain = error instanceof RequestError && error.code === 'ERR_BAD_REQUEST'
    // A 404 may also mean that the message is gone. Both cases go on to the pages, where
    // `requireMessage` decides. An error without a status counts as 0 and matches neither number.
    const isUnknown = isPlain || [404, 405].includes(statusOf(error) ?? 0)
    if (isUnknown) return contextFromPages(conversationId, messageId, viewerId)
    throw error
  }
  const messages = mapWireMessageList(essential(answer?.data), viewerId)
  // A list that lacks the message is no context for it, even if the request succeeded.
  requireMessage(messages, messageId)
  const meta = fieldsOf(answer?.meta)
  // A flag that is missing or null counts as true: asking once too often costs a request, while a
  // false would end the scrolling before the history does.
  return {
    messages,
    hasMoreBefore: Boolean(meta?.has_more_before ?? true),
    hasMoreAfter: Boolean(meta?.has_more_after ?? true),
  }
}

/** For a service that cannot answer a context: it says the same as for a message that is gone. */
async function contextFromPages(
  conversationId: number,
  messageId: number,
  viewerId: string | null,
): Promise<MessageContext> {
  // 25 of the 50. For message 7 the first page asks for up to 26 before id 8, which is 7 itself
  // and 25 older ones; the second asks for up to 25 after id 7. The two ranges do not overlap.
  const side = pageSize / 2
  const [before, after] = await Promise.all([
    fetchMessagesPage(conversationId, { before_id: messageId + 1, limit: side + 1 }, viewerId),
    fetchMessagesPage(conversationId, { after_id: messageId, limit: side }, viewerId),
  ])
  // Only the first page can hold the message, since the other starts after it.
  requireMessage(before.messages, messageId)
  // The newer page goes in front. The older one has one extra place for the message itself, hence
  // `>` there and `>=` here: 26 and 25 are the full pages.
  return {
    messages: [...after.messages, ...before.messages],
    hasMoreBefore: before.messages.length > side,
    hasMoreAfter: after.messages.length >= side,
  }
}

function requireMessage(messages: Message[], messageId: number): void {
  if (!messages.some(({ id }) => id === messageId)) throw new MessageNotFoundError(messageId)
}

/**
 * Posts a message of any kind and answers the service's. The service takes each `client_message_id` once, so posting the
 * same message again is safe.
 */
export async function postMessage(
  conversationId: number,
  body: { client_message_id: string } & Record<string, unknown>,
  viewerId: string,
  { timeoutMs = postTimeoutMs }: Pick<ChatRequestOptions, 'timeoutMs'> = {},
): Promise<Message> {
  const answer = await chatRequest(pathOf(conversationId), { method: 'POST', body, timeoutMs })
  // The message may lie under `data` or be the answer itself; both forms are read.
  const wire = normalizeWireMessage(fieldsOf(answer)?.data ?? answer)
  // The service may have stored the message even though its answer is unreadable. Another try must
  // therefore carry the same `client_message_id`.
  if (!wire) throw new Error('invalid_send_response')
  return mapWireMessage(wire, viewerId)
}

export interface TextExtras {
  replyToId?: number | null
  /** A part of the answered message */
  quote?: string | null
  /** Left out, the service looks for a link itself; null keeps it from doing so. */
  linkPreview?: LinkPreview | null
  mentions?: MentionSpan[]
}

export function postTextMessage(
  conversationId: number,
  text: string,
  clientMessageId: string,
  viewerId: string,
  { replyToId, quote, linkPreview, mentions }: TextExtras = {},
): Promise<Message> {
  // A quote goes along only with a reply, and one of mere spaces is dropped. An empty list of
  // mentions is left out, and their `label` stays here: the service gets user, offset and length.
  // `linkPreview` is passed on untouched because undefined and null mean different things.
  const body = {
    body: text,
    client_message_id: clientMessageId,
    reply_to_message_id: replyToId ?? undefined,
    quote_text: (replyToId && quote?.trim()) || undefined,
    link_preview: linkPreview,
    mentions: mentions?.length
      ? mentions.map(({ userId, offset, length }) => ({ user_id: userId, offset, length }))
      : undefined,
  }
  return postMessage(conversationId, body, viewerId)
}

export interface Sticker {
  mediaId: string
  emoji: string
  width?: number
  height?: number
}

/**
 * Every sticker is posted under this name and type, whatever its own file was called.
 */
export const stickerFile = { fileName: 'sticker.webp', mimeType: 'image/webp' }

/**
 * The `emoji` of the sticker is not sent; the service gets the media id, the size and the fixed
 * file details.
 */
export function postStickerMessage(
  conversationId: number,
  { mediaId, width, height }: Sticker,
  clientMessageId: string,
  viewerId: string,
  replyToId?: number | null,
): Promise<Message> {
  const { fileName, mimeType } = stickerFile
  const attachment = { media_id: mediaId, type: 'sticker', file_name: fileName, mime_type: mimeType }
  const body = {
    body: '',
    type: 'sticker',
    attachments: [{ ...attachment, width, height }],
    client_message_id: clientMessageId,
    reply_to_message_id: replyToId ?? undefined,
  }
  return postMessage(conversationId, body, viewerId)
}

/**
 * Carries a reference to the post and an empty text.
 */
export const postPostShareMessage = (
  conversationId: number,
  postShare: PostShareRef,
  clientMessageId: string,
  viewerId: string,
): Promise<Message> =>
  postMessage(
    conversationId,
    { body: '', type: 'post_share', post_share: postShare, client_message_id: clientMessageId },
    viewerId,
  )

/** For places that show no message list, such as a notification. */
export const quickPostText = (
  conversationId: number,
  text: string,
  clientMessageId = newClientMessageId(),
): Promise<void> => send('POST', pathOf(conversationId), { body: text, client_message_id: clientMessageId })

/**
 * Setting the same text twice ends in the same text, which is what allows `sendSurely` here.
 */
export const updateMessageText = (
  conversationId: number,
  messageId: number,
  text: string,
  linkPreview?: LinkPreview | null,
): Promise<void> =>
  sendSurely('PUT', pathOf(conversationId, messageId), { body: text, link_preview: linkPreview })

export async function deleteServerMessage(
  conversationId: number,
  messageId: number,
  scope: DeleteScope = 'for_me',
  { deleteComments }: { deleteComments?: boolean } = {},
): Promise<void> {
  // Only true is sent; false becomes undefined, the same as not having said anything.
  const body = { scope, delete_comments: deleteComments || undefined }
  // The repeat happens inside `removal`, so that it judges the outcome of the last try and not of
  // the first.
  await removal(sendSurely('DELETE', pathOf(conversationId, messageId), body))
}

/**
 * Goes through plain `send`: one try, and a failure is left to the caller.
 */
export const putConversationRead = (conversationId: number): Promise<void> =>
  send('PUT', `/v1/chat/conversations/${conversationId}/read`)

export const addReaction = (conversationId: number, messageId: number, emoji: string): Promise<void> =>
  send('POST', `${pathOf(conversationId, messageId)}/reactions`, { emoji })

/**
 * The emoji is part of the path here, not of the body as in `addReaction`, so it has to pass
 * through `pathSegment`.
 */
export const removeReaction = (conversationId: number, messageId: number, emoji: string): Promise<void> =>
  send('DELETE', `${pathOf(conversationId, messageId)}/reactions/${pathSegment(emoji)}`)

/**
 * The path names the chat that receives the messages; the one they come from goes in the body. The
 * two ids have the same type, so swapped arguments would not be noticed by the compiler.
 */
export const forwardMessages = (
  targetConversationId: number,
  messageIds: number[],
  sourceConversationId: number,
): Promise<void> =>
  send('POST', `/v1/chat/conversations/${targetConversationId}/forward`, {
    message_ids: messageIds,
    source_conversation_id: sourceConversationId,
  })

/**
 * Complaints have one address for all chats, so both ids travel in the body.
 */
export const reportMessage = (
  conversationId: number,
  messageId: number,
  reason: string,
  comment: string,
): Promise<void> =>
  send('POST', '/v1/chat/complaints', {
    conversation_id: conversationId,
    message_id: messageId,
    reason,
    comment,
  })

/** A film on a slow line. Whoever waits for it is to hear that it does not come. */
const mediaTimeoutMs = 60_000

/**
 * Resolves once the whole file is in memory as a blob; there is no progress in between.
 */
export async function fetchMessageMedia(conversationId: number, messageId: number): Promise<Blob> {
  const path = `${pathOf(conversationId, messageId)}/media`
  return (await chatApi.get<Blob>(path, { responseType: 'blob', timeout: mediaTimeoutMs })).data
}

export async function markVoiceListened(conversationId: number, messageId: number): Promise<void> {
  await chatApi.put(`${pathOf(conversationId, messageId)}/listened`)
}

/**
 * 'ready' and 'pending' come from the status of the answer, 'unavailable' from any failure.
 */
export type TranscriptionState = 'pending' | 'ready' | 'unavailable'

/** Never fails. */
export async function requestTranscription(
  conversationId: number,
  messageId: number,
): Promise<TranscriptionState> {
  try {
    const { status } = await chatApi.post(`${pathOf(conversationId, messageId)}/transcribe`, {})
    // 202 is HTTP's "accepted, not finished yet"; any other success counts as finished. The body
    // is not read, so a caller learns the state here but not the text.
    return status === 202 ? 'pending' : 'ready'
  } catch {
    return 'unavailable'
  }
}
