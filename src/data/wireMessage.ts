// Turns what the service sends, and other people wrote, into records whose every field has its type.
// Nothing here throws: a wrong value becomes the field's default, an unusable element of a list is left out.
import { canStandInPath } from '@/core/pathSegment'
import type {
  AttachmentType,
  LinkPreview,
  MessageAttachment,
  MessageComments,
  MessageReaction,
  MessageReplyRef,
  MessageStatus,
  MessageType,
  PostShareRef,
  TelegramPostPreview,
  WireComments,
  WireMention,
  WireMessage,
  WireReplyRef,
} from './types'
import {
  fieldsOf,
  fileNameOf,
  finite,
  idOf,
  keyOf,
  line,
  listOf,
  numeric,
  orZero,
  positive,
  recordsOf,
  text,
  trimmed,
  type Fields,
} from './wireFields'

/**
 * The set is built from MessageType, so a misspelt kind fails to compile, yet it is exposed as a
 * set of unknown so that has() accepts an unchecked value without a cast.
 */
const messageTypes: ReadonlySet<unknown> = new Set<MessageType>([
  'text',
  'image',
  'video',
  'voice',
  'video_circle',
  'file',
  'sticker',
  'system',
  'post_share',
])
/**
 * Voice and video_circle are kinds of message, not of attachment. An attachment that claims one of
 * them becomes a file in normalizeAttachment.
 */
const attachmentTypes: ReadonlySet<unknown> = new Set<AttachmentType>([
  'image',
  'video',
  'audio',
  'file',
  'sticker',
])

/**
 * The match is exact, blanks included, so callers trim first: ' voice ' passes only as 'voice'.
 */
export const isMessageType = (value: unknown): value is MessageType => messageTypes.has(value)
export const isAttachmentType = (value: unknown): value is AttachmentType => attachmentTypes.has(value)

/**
 * Returns null only when the value is no record or lacks a usable id or conversation id. Whatever
 * else is wrong costs a single field or list element, so callers need one null check and can then
 * rely on the types.
 */
export function normalizeWireMessage(value: unknown): WireMessage | null {
  const wire = fieldsOf(value)
  const id = idOf(wire?.id)
  const conversationId = idOf(wire?.conversation_id)
  // An id of 0 or 1.5 is refused, while the text '42' is accepted and becomes the number 42.
  if (!wire || id === null || conversationId === null) return null

  // Worked out before the record because user_id and user.id both fall back to it. They use || and
  // not ??, so an empty text falls back too: sender 'anna' with an unusable user gives a user with
  // id 'anna' and an empty name.
  const senderId = text(wire.sender_id) ?? ''
  const user = fieldsOf(wire.user)
  // A kind this code does not know, such as 'poll', is shown as 'text' instead of losing the
  // message.
  const type = trimmed(wire.type)
  const message: WireMessage = {
    id,
    conversation_id: conversationId,
    sender_id: senderId,
    user_id: text(wire.user_id) || senderId,
    user: { id: text(user?.id) || senderId, name: line(user?.name) },
    type: isMessageType(type) ? type : 'text',
    has_media: Boolean(wire.has_media),
    is_video_circle: Boolean(wire.is_video_circle),
    is_edited: Boolean(wire.is_edited),
    is_forwarded: Boolean(wire.is_forwarded),
    is_read: Boolean(wire.is_read),
    read_by_others: Boolean(wire.read_by_others),
    is_listened: Boolean(wire.is_listened),
    media_size: finite(wire.media_size),
    duration_seconds: finite(wire.duration_seconds),
    mime_type: text(wire.mime_type) ?? '',
    forwarded_from_id: text(wire.forwarded_from_id) || undefined,
    forwarded_from_name: line(wire.forwarded_from_name) || undefined,
    client_message_id: text(wire.client_message_id),
    waveform_peaks: text(wire.waveform_peaks),
    transcript: text(wire.transcript),
    created_at: text(wire.created_at),
    body: text(wire.body) ?? '',
    reply_to: normalizeReply(wire.reply_to),
    link_preview: normalizeLinkPreview(wire.link_preview),
    post_share: normalizePostShare(wire.post_share),
    attachments: recordsOf(wire.attachments, normalizeAttachment),
    reactions: normalizeReactions(wire.reactions),
    comments: normalizeComments(wire.comments),
    mentions: normalizeMentions(wire.mentions),
    thread_root_id: positive(wire.thread_root_id),
    pinned_at: text(wire.pinned_at) ?? null,
    pinned_by: text(wire.pinned_by) ?? null,
  }
  // Has to come after the record is built, since singleAttachment reads the normalized fields. It
  // also applies when the service did send a list but nothing in it was usable. Without has_media
  // the list stays empty.
  if (message.has_media && !message.attachments.length) message.attachments = [singleAttachment(message)]
  return message
}

/**
 * Never returns null, so a record with nothing usable in it still becomes an attachment of type
 * 'file'. Width and height must arrive as numbers: the helper used for them turns the text '5'
 * into undefined.
 */
function normalizeAttachment(wire: Fields): MessageAttachment {
  const type = trimmed(wire.type)
  return {
    id: orZero(numeric(wire.id)),
    mediaId: text(wire.media_id) ?? '',
    type: isAttachmentType(type) ? type : 'file',
    fileName: fileNameOf(wire.file_name),
    fileSize: orZero(numeric(wire.file_size)),
    mimeType: text(wire.mime_type) ?? '',
    width: positive(wire.width),
    height: positive(wire.height),
    durationSeconds: finite(wire.duration_seconds),
    thumbnailMediaId: text(wire.thumbnail_media_id),
    isVideoCircle: false,
  }
}

const singleMedia: Partial<Record<MessageType, [AttachmentType, fileName: string, mimeType: string]>> = {
  image: ['image', 'image.jpg', 'image/jpeg'],
  video: ['video', 'video.mp4', 'video/mp4'],
  file: ['file', 'voice.webm', 'audio/webm'],
}

/** Voice notes and circles arrive without a list: their one file hangs on the message itself. */
function singleAttachment(message: WireMessage): MessageAttachment {
  // Kinds without a row in singleMedia, voice and video_circle among them, are taken as audio.
  const [type, fileName, mimeType] = singleMedia[message.type] ?? ['audio', 'voice.webm', 'audio/webm']
  // The flag on the message, not its type, decides the circle's file name and default MIME type. A
  // MIME type sent by the service still wins over both defaults.
  const circle = message.is_video_circle
  return {
    id: message.id,
    mediaId: '',
    type,
    fileName: circle ? 'circle.webm' : fileName,
    fileSize: message.media_size ?? 0,
    mimeType: message.mime_type || (circle ? 'video/webm' : mimeType),
    durationSeconds: message.duration_seconds,
    isVideoCircle: circle,
  }
}

/**
 * Without a usable id the reply becomes null and the message stays, as a plain one. The attachment
 * type is kept as unchecked text here; replyToFromWire compares it with the known kinds.
 */
function normalizeReply(value: unknown): WireReplyRef | null {
  const wire = fieldsOf(value)
  const id = idOf(wire?.id)
  if (!wire || id === null) return null
  return {
    id,
    sender_id: text(wire.sender_id) ?? '',
    user_name: line(wire.user_name),
    body: text(wire.body),
    has_attachments: Boolean(wire.has_attachments),
    attachment_type: text(wire.attachment_type),
    attachment_thumbnail: text(wire.attachment_thumbnail),
    quote: text(wire.quote),
    quote_stale: Boolean(wire.quote_stale),
    deleted: Boolean(wire.deleted),
  }
}

function normalizePostShare(value: unknown): PostShareRef | null {
  const wire = fieldsOf(value)
  // The service may use either spelling; post_id is read only when postId gives null or undefined.
  const postId = text(wire?.postId) ?? text(wire?.post_id)
  return postId ? { postId } : null
}

/**
 * Both ids must be finite or the whole block is dropped, because counts without a target lead
 * nowhere. An unusable count or view number costs only itself.
 */
export function normalizeComments(value: unknown): WireComments | undefined {
  const wire = fieldsOf(value)
  const conversationId = numeric(wire?.conversation_id)
  const messageId = numeric(wire?.message_id)
  if (!wire || !Number.isFinite(conversationId) || !Number.isFinite(messageId)) return undefined
  return {
    conversation_id: conversationId,
    message_id: messageId,
    count: orZero(numeric(wire.count)),
    views: orZero(numeric(wire.views)),
  }
}

function normalizeMentions(value: unknown): WireMention[] | undefined {
  // Returning null tells recordsOf to leave the element out. Numbers may come as text: offset '1'
  // becomes 1.
  const mentions = recordsOf(value, (wire) => {
    const userId = text(wire.user_id)
    const offset = numeric(wire.offset)
    const length = numeric(wire.length)
    // Offset 0 is valid, being the start of the body, but a length of 0 covers nothing and drops
    // the mention.
    if (!userId || !Number.isFinite(offset) || !Number.isFinite(length) || length <= 0) return null
    return { user_id: userId, offset, length, label: line(wire.label) || undefined }
  })
  // Absent, empty and wholly unusable lists all end as undefined, so readers have one case to
  // handle.
  return mentions.length ? mentions : undefined
}

/** With a viewer, `self` follows the list of reactors; without one, what the service says. */
export function normalizeReactions(value: unknown, viewerId?: string): MessageReaction[] {
  // An empty viewer id counts as no viewer. normalizeWireMessage passes none, so there self is
  // what the service says.
  return recordsOf(value, (wire) => {
    const emoji = line(wire.emoji)
    if (!canStandInPath(emoji)) return null // whoever joined in could never take it back
    // Ids are compared as text later on, so numbers are converted and empty ones removed: [7, 'a',
    // ''] becomes ['7', 'a'].
    const userIds = listOf(wire.user_ids).map(keyOf).filter(Boolean)
    // The service's count comes first and may exceed the listed ids. Without one the ids are
    // counted, which gives 2 for the example above.
    return {
      emoji,
      count: finite(wire.count) ?? userIds.length,
      userIds,
      self: viewerId ? userIds.includes(viewerId) : Boolean(wire.self),
    }
  })
}

export function normalizeLinkPreview(value: unknown): LinkPreview | null {
  const wire = fieldsOf(value)
  const url = trimmed(wire?.url)
  // The address is trimmed before the check, so one made of blanks drops the preview.
  if (!wire || !url) return null
  return {
    url,
    domain: text(wire.domain),
    title: line(wire.title) || undefined,
    description: line(wire.description) || undefined,
    image: text(wire.image),
    provider: text(wire.provider),
    telegram: normalizeTelegramPost(wire.telegram),
  }
}

function normalizeTelegramPost(value: unknown): TelegramPostPreview | null {
  const wire = fieldsOf(value)
  const channel = text(wire?.channel)
  // The second spelling is tried only when post_id is null or undefined. A post_id of 0 is
  // therefore not replaced; it is refused, and the link preview stays with telegram set to null.
  const postId = idOf(wire?.post_id ?? wire?.postId)
  if (!wire || !channel || postId === null) return null
  return {
    channel,
    channelTitle: text(wire.channel_title),
    postId,
    publishedAt: text(wire.published_at),
    viewsLabel: text(wire.views_label),
    textHtml: text(wire.text_html),
    media: recordsOf(wire.media, (media) => {
      const kind = text(media.kind)
      if (!kind) return null
      // Sizes pass through numeric first, so unlike those of attachments they may arrive as text.
      return {
        kind,
        mediaId: text(media.media_id),
        title: text(media.title),
        sizeLabel: text(media.size_label),
        durationLabel: text(media.duration_label),
        width: finite(numeric(media.width)),
        height: finite(numeric(media.height)),
      }
    }),
  }
}

/**
 * Expects a reply that normalizeReply has built. The comparison is written as a negation so that
 * NaN is refused along with zero and negative ids.
 */
export function replyToFromWire(reply: WireReplyRef | null): MessageReplyRef | null {
  if (!reply || !(reply.id > 0)) return null
  // Checked against the kinds of message, not of attachment: 'image' passes, while 'audio' leaves
  // type undefined and survives only in attachmentType.
  const type = reply.attachment_type?.trim()
  return {
    id: reply.id,
    senderId: reply.sender_id || null,
    senderName: reply.user_name || undefined,
    body: reply.body ?? null,
    type: isMessageType(type) ? type : undefined,
    hasAttachments: reply.has_attachments,
    attachmentType: reply.attachment_type || undefined,
    attachmentThumbnail: reply.attachment_thumbnail || undefined,
    quote: reply.quote?.trim() ? reply.quote : null,
    quoteStale: reply.quote_stale,
    deleted: reply.deleted,
  }
}

/**
 * Only renames; the numbers were checked in normalizeComments.
 */
export const commentsFromWire = (comments: WireComments): MessageComments => ({
  conversationId: comments.conversation_id,
  messageId: comments.message_id,
  count: comments.count,
  views: comments.views,
})

/** Own messages show whether others read them, everybody else's whether the viewer did. */
export function deriveWireMessageStatus(message: WireMessage, viewerId: string): MessageStatus {
  // A message without a sender is nobody's own. Without the first test, an empty viewer id would
  // match an empty sender.
  const own = message.sender_id !== '' && message.sender_id === viewerId
  return (own ? message.read_by_others : message.is_read) ? 'read' : 'sent'
}
