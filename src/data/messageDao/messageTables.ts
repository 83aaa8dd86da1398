// How messages, their attachments and their reactions stand in the local tables.
import { parsed } from '@/core/json'
import type { SqlValue } from '../sqlite/binding'
import type {
  LinkPreview,
  MentionSpan,
  Message,
  MessageAttachment,
  MessageReaction,
  MessageReplyRef,
  MessageStatus,
  MessageType,
  PostShareRef,
} from '../types'
import { isAttachmentType, isMessageType, normalizeLinkPreview } from '../wireMessage'

/**
 * One message as SQLite keeps it: flags are 0 or 1, lists and the shared post are JSON text, and
 * the reply and the link preview are spread over columns of their own. Attachments and reactions
 * are rows of other tables, tied to it by `message_id`. A new column has to be added to both
 * `messageToRow` and `messageFromRow`, or its value is lost on the way.
 */
export interface MessageRow {
  id: number
  conversation_id: number
  sender_id: string
  sender_name: string | null
  type: MessageType
  content: string | null
  status: MessageStatus
  is_edited: number
  is_forwarded: number
  forwarded_from_id: string | null
  forwarded_from_name: string | null
  created_at: string
  client_message_id: string | null
  duration_seconds: number | null
  waveform_peaks: string | null
  transcript: string | null
  media_size: number | null
  is_listened: number
  reply_to_id: number | null
  reply_to_sender_id: string | null
  reply_to_sender_name: string | null
  reply_to_body: string | null
  reply_to_type: string | null
  reply_to_has_attachments: number
  reply_to_attachment_type: string | null
  reply_to_attachment_thumbnail: string | null
  reply_to_quote: string | null
  reply_to_quote_stale: number
  reply_to_deleted: number
  link_preview_url: string | null
  link_preview_domain: string | null
  link_preview_title: string | null
  link_preview_description: string | null
  link_preview_image: string | null
  post_share_json: string | null
  thread_root_id: number | null
  mentions_json: string | null
  pinned_at: string | null
  pinned_by: string | null
}

/**
 * `type` is plain text here, unlike in `MessageRow`; `attachmentFromRow` checks it when reading.
 */
export interface AttachmentRow {
  id: number
  message_id: number
  media_id: string
  type: string
  file_name: string | null
  mime_type: string | null
  file_size: number | null
  width: number | null
  height: number | null
  duration_seconds: number | null
  thumbnail_media_id: string | null
  is_video_circle: number
}

/**
 * `user_ids` is a JSON list. `count` is stored beside it and is not worked out from its length.
 */
export interface ReactionRow {
  message_id: number
  emoji: string
  count: number
  self: number
  user_ids: string
}

/**
 * Without a reply every column still gets a value, null or 0, so the row has the same shape either
 * way. `replyFromRow` tells the two cases apart by `reply_to_id` alone.
 */
const replyColumns = (reply: MessageReplyRef | null) => ({
  reply_to_id: reply?.id ?? null,
  reply_to_sender_id: reply?.senderId ?? null,
  reply_to_sender_name: reply?.senderName ?? null,
  reply_to_body: reply?.body ?? null,
  reply_to_type: reply?.type ?? null,
  reply_to_has_attachments: Number(reply?.hasAttachments ?? false),
  reply_to_attachment_type: reply?.attachmentType ?? null,
  reply_to_attachment_thumbnail: reply?.attachmentThumbnail ?? null,
  reply_to_quote: reply?.quote ?? null,
  reply_to_quote_stale: Number(reply?.quoteStale ?? false),
  reply_to_deleted: Number(reply?.deleted ?? false),
})

/**
 * A null preview empties all five columns, which reads back as no preview. Only these five fields
 * are stored; whatever else a `LinkPreview` carries does not survive the cache.
 */
export const linkPreviewColumns = (preview: LinkPreview | null) => ({
  link_preview_url: preview?.url ?? null,
  link_preview_domain: preview?.domain ?? null,
  link_preview_title: preview?.title ?? null,
  link_preview_description: preview?.description ?? null,
  link_preview_image: preview?.image ?? null,
})

/**
 * An empty list and a missing one are both stored as null, and both come back as undefined.
 */
export const mentionsColumn = (mentions: MentionSpan[] | undefined): string | null =>
  mentions?.length ? JSON.stringify(mentions) : null

/**
 * The attachments and reactions of the message are not in the result: they have to be written
 * apart, with `attachmentValues` and `reactionValues`. Empty sender names become null, so that an
 * unknown name has one form in the table.
 */
export const messageToRow = (message: Message): MessageRow => ({
  id: message.id,
  conversation_id: message.conversationId,
  sender_id: message.senderId,
  sender_name: message.senderName || null,
  type: message.type,
  content: message.content,
  status: message.status,
  is_edited: Number(message.isEdited),
  is_forwarded: Number(message.isForwarded),
  forwarded_from_id: message.forwardedFromId,
  forwarded_from_name: message.forwardedFromName || null,
  created_at: message.createdAt,
  client_message_id: message.clientMessageId ?? null,
  duration_seconds: message.durationSeconds,
  waveform_peaks: message.waveformPeaks,
  transcript: message.transcript,
  media_size: message.mediaSize,
  is_listened: Number(message.isListened),
  ...replyColumns(message.replyTo),
  ...linkPreviewColumns(message.linkPreview),
  post_share_json: message.postShare && JSON.stringify(message.postShare),
  thread_root_id: message.threadRootId,
  mentions_json: mentionsColumn(message.mentions),
  pinned_at: message.pinnedAt,
  pinned_by: message.pinnedBy,
})

/**
 * The caller has to load the attachments and reactions first, since the row does not hold them.
 * Missing or blank text goes back to the form the app uses for each field: an empty string for the
 * sender's name, undefined for `clientMessageId`, null for the transcript. A flag is true only
 * when it is exactly 1, so null reads as false.
 */
export const messageFromRow = (
  row: MessageRow,
  attachments: MessageAttachment[],
  reactions: MessageReaction[],
): Message => {
  // The column may hold any JSON, so the value is used only if it turns out to be a list with
  // something in it.
  const mentions = parsed(row.mentions_json)
  return {
    id: row.id,
    conversationId: row.conversation_id,
    senderId: row.sender_id,
    senderName: row.sender_name?.trim() ?? '',
    type: row.type,
    content: row.content,
    status: row.status,
    isEdited: row.is_edited === 1,
    isForwarded: row.is_forwarded === 1,
    forwardedFromId: row.forwarded_from_id,
    forwardedFromName: row.forwarded_from_name,
    createdAt: row.created_at,
    clientMessageId: row.client_message_id?.trim() || undefined,
    replyTo: replyFromRow(row),
    attachments,
    reactions,
    linkPreview: normalizeLinkPreview({
      url: row.link_preview_url,
      domain: row.link_preview_domain,
      title: row.link_preview_title,
      description: row.link_preview_description,
      image: row.link_preview_image,
    }),
    postShare: parsed(row.post_share_json) as PostShareRef | null,
    mentions: Array.isArray(mentions) && mentions.length ? (mentions as MentionSpan[]) : undefined,
    waveformPeaks: row.waveform_peaks,
    durationSeconds: row.duration_seconds,
    mediaSize: row.media_size,
    isListened: row.is_listened === 1,
    transcript: row.transcript?.trim() || null,
    pinnedAt: row.pinned_at,
    pinnedBy: row.pinned_by,
    threadRootId: row.thread_root_id,
  }
}

/**
 * Without a positive id there is no reply, whatever the other reply columns hold: 0 and -1 give
 * null just as a missing id does.
 */
function replyFromRow(row: MessageRow): MessageReplyRef | null {
  if (!row.reply_to_id || row.reply_to_id <= 0) return null
  // A type that is unknown, or `post_share`, becomes null while the rest of the reply is kept. A
  // blank quote counts as none, but any other is returned with its outer spaces, whereas the
  // sender's name is trimmed.
  const type = row.reply_to_type
  return {
    id: row.reply_to_id,
    senderId: row.reply_to_sender_id,
    senderName: row.reply_to_sender_name?.trim() ?? '',
    body: row.reply_to_body,
    type: isMessageType(type) && type !== 'post_share' ? type : null,
    hasAttachments: row.reply_to_has_attachments === 1,
    attachmentType: row.reply_to_attachment_type?.trim() || undefined,
    attachmentThumbnail: row.reply_to_attachment_thumbnail?.trim() || undefined,
    quote: row.reply_to_quote?.trim() ? row.reply_to_quote : null,
    quoteStale: row.reply_to_quote_stale === 1,
    deleted: row.reply_to_deleted === 1,
  }
}

/** `id` apart: what it becomes depends on what is stored already. */
export const attachmentValues = (attachment: MessageAttachment, messageId: number): SqlValue[] => [
  messageId,
  attachment.mediaId,
  attachment.type,
  attachment.fileName || null,
  attachment.mimeType || null,
  attachment.fileSize,
  attachment.width ?? null,
  attachment.height ?? null,
  attachment.durationSeconds ?? null,
  attachment.thumbnailMediaId ?? null,
  Number(attachment.isVideoCircle),
]

/**
 * A type that is not known is read as `file`, so the attachment is still listed. Widths and
 * heights of 0 or less become undefined rather than a size to lay out with: a row of 0 by 480
 * keeps only its height. A missing file size reads as 0, but a missing duration stays null.
 */
export const attachmentFromRow = (row: AttachmentRow): MessageAttachment => ({
  id: row.id,
  mediaId: row.media_id,
  type: isAttachmentType(row.type) ? row.type : 'file',
  fileName: row.file_name?.trim() ?? '',
  fileSize: row.file_size ?? 0,
  mimeType: row.mime_type?.trim() ?? '',
  width: row.width && row.width > 0 ? row.width : undefined,
  height: row.height && row.height > 0 ? row.height : undefined,
  durationSeconds: row.duration_seconds,
  thumbnailMediaId: row.thumbnail_media_id?.trim() || undefined,
  isVideoCircle: row.is_video_circle === 1,
})

/**
 * The values are matched to columns by position, so their order must stay in step with the
 * statement that inserts them.
 */
export const reactionValues = (reaction: MessageReaction, messageId: number): SqlValue[] => [
  messageId,
  reaction.emoji,
  reaction.count,
  Number(reaction.self),
  JSON.stringify(reaction.userIds),
]

/**
 * Ids are turned into text, so a stored `[7,"anna"]` gives `['7', 'anna']`. Anything but a list
 * gives no ids, while `count` still stands.
 */
export const reactionFromRow = (row: ReactionRow): MessageReaction => {
  const userIds = parsed(row.user_ids)
  return {
    emoji: row.emoji,
    count: row.count,
    userIds: Array.isArray(userIds) ? userIds.map(String) : [],
    self: row.self === 1,
  }
}
