// The cached messages with their attachments and reactions. Reads find nothing and writes change nothing without a cache.
import { getDatabase, saveDatabase } from '../database'
import type { BatchEntry, SqlValue } from '../sqlite/binding'
import {
  tempMessageIdBase,
  type LinkPreview,
  type Message,
  type MessageReaction,
  type MessageStatus,
} from '../types'
import {
  attachmentFromRow,
  attachmentValues,
  linkPreviewColumns,
  mentionsColumn,
  messageFromRow,
  messageToRow,
  reactionFromRow,
  reactionValues,
  type AttachmentRow,
  type MessageRow,
  type ReactionRow,
} from './messageTables'
import { placeholders, upsertInto } from './statements'

const columns = [
  'id',
  'conversation_id',
  'sender_id',
  'sender_name',
  'type',
  'content',
  'status',
  'is_edited',
  'is_forwarded',
  'forwarded_from_id',
  'forwarded_from_name',
  'created_at',
  'client_message_id',
  'duration_seconds',
  'waveform_peaks',
  'transcript',
  'media_size',
  'is_listened',
  'reply_to_id',
  'reply_to_sender_id',
  'reply_to_sender_name',
  'reply_to_body',
  'reply_to_type',
  'reply_to_has_attachments',
  'reply_to_attachment_type',
  'reply_to_attachment_thumbnail',
  'reply_to_quote',
  'reply_to_quote_stale',
  'reply_to_deleted',
  'link_preview_url',
  'link_preview_domain',
  'link_preview_title',
  'link_preview_description',
  'link_preview_image',
  'post_share_json',
  'thread_root_id',
  'mentions_json',
  'pinned_at',
  'pinned_by',
] as const satisfies readonly (keyof MessageRow)[]

const select = `SELECT ${columns.join(', ')} FROM messages`

// Pages of the service come without what only other answers carry: a transcript, the thread, the listened mark.
const upsertMessage = upsertInto('messages', columns, {
  conversation_id: false,
  sender_id: false,
  // What the service does not have yet may change its place.
  created_at: `CASE WHEN id < ${tempMessageIdBase} THEN created_at ELSE excluded.created_at END`,
  thread_root_id: 'IFNULL(excluded.thread_root_id, thread_root_id)',
  transcript: 'IFNULL(excluded.transcript, transcript)',
  is_listened: 'MAX(excluded.is_listened, is_listened)',
})

// An attachment without an id, or whose id belongs to another message, gets a free one that rises with the order.
const freeAttachmentId = 'MAX(?2, (SELECT IFNULL(MAX(id), 0) + 1 FROM message_attachments))'
const insertAttachment = `INSERT INTO message_attachments (id, message_id, media_id, type, file_name, mime_type,
    file_size, width, height, duration_seconds, thumbnail_media_id, is_video_circle)
  SELECT CASE WHEN ?1 > 0 AND NOT EXISTS (SELECT 1 FROM message_attachments WHERE id = ?1) THEN ?1
    ELSE ${freeAttachmentId} END, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13`

// The one file of a voice note is kept under the message's id, which can be the real id of another message's photo.
const makeRoomForAttachment = `UPDATE message_attachments SET id = ${freeAttachmentId}
  WHERE id = ?1 AND message_id <> ?3 AND media_id = ''`

const insertReaction = `INSERT OR REPLACE INTO message_reactions (message_id, emoji, count, self, user_ids)
  VALUES (?, ?, ?, ?, ?)`

// Once the service's copy is here, the sender's own copy must go, whichever of the two was written last.
const deleteConfirmedCopies = `DELETE FROM messages
  WHERE client_message_id = ?1 AND sender_id = ?2 AND id >= ${tempMessageIdBase}
    AND EXISTS (SELECT 1 FROM messages AS confirmed WHERE confirmed.client_message_id = ?1
      AND confirmed.sender_id = ?2 AND confirmed.id < ${tempMessageIdBase})`

async function write(entries: BatchEntry[]): Promise<void> {
  await (await getDatabase()).runBatch(entries)
  saveDatabase()
}

function attachmentEntries(messages: readonly Message[]): BatchEntry[] {
  const generated = Date.now() * 16
  const rows = messages.flatMap((message) =>
    message.attachments.map((attachment, position) => {
      const id = Number.isSafeInteger(attachment.id) && attachment.id > 0 ? attachment.id : 0
      return { real: attachment.mediaId !== '', id, message, attachment, free: generated + (position % 16) }
    }),
  )
  const real = rows.filter((row) => row.real)
  return [
    {
      statement: makeRoomForAttachment,
      values: real.filter(({ id }) => id).map(({ id, free, message }) => [id, free, message.id]),
    },
    {
      statement: insertAttachment,
      // The real ones first, so that they keep their ids.
      values: [...real, ...rows.filter((row) => !row.real)].map(({ id, free, message, attachment }) => [
        id,
        free,
        ...attachmentValues(attachment, message.id),
      ]),
    },
  ]
}

/** Replaces the attachments and reactions of those messages that have some, or of all. */
function upsertEntries(messages: readonly Message[], replaceEmpty: boolean): BatchEntry[] {
  const rows = messages.map(messageToRow)
  const idsWith = (list: 'attachments' | 'reactions') =>
    messages.filter((message) => replaceEmpty || message[list].length).map(({ id }) => [id])
  return [
    { statement: upsertMessage, values: rows.map((row) => columns.map((column) => row[column])) },
    { statement: 'DELETE FROM message_attachments WHERE message_id = ?', values: idsWith('attachments') },
    ...attachmentEntries(messages),
    { statement: 'DELETE FROM message_reactions WHERE message_id = ?', values: idsWith('reactions') },
    {
      statement: insertReaction,
      values: messages.flatMap(({ id, reactions }) =>
        reactions.map((reaction) => reactionValues(reaction, id)),
      ),
    },
    {
      statement: deleteConfirmedCopies,
      values: messages.flatMap(({ clientMessageId, senderId }) =>
        clientMessageId ? [[clientMessageId, senderId]] : [],
      ),
    },
  ]
}

/** Fails when the conversation has no row. Stored attachments and reactions stay when the message brings none. */
export const upsertCachedMessage = (message: Message): Promise<void> => write(upsertEntries([message], false))

/** A page, in one transaction. Its messages have the attachments and reactions they bring, and no others. */
export async function upsertCachedMessages(messages: readonly Message[]): Promise<void> {
  const latest = [...new Map(messages.map((message) => [message.id, message])).values()]
  if (latest.length) await write(upsertEntries(latest, latest.length > 1))
}

async function read(condition: string, values: SqlValue[]): Promise<Message[]> {
  const database = await getDatabase()
  // None of the three waits for the answer of another.
  const among = `message_id IN (SELECT id FROM messages WHERE ${condition})`
  const [{ values: rows }, attachments, reactions] = await Promise.all([
    database.query<MessageRow>(`${select} WHERE ${condition}`, values),
    database.query<AttachmentRow>(`SELECT * FROM message_attachments WHERE ${among} ORDER BY id`, values),
    database.query<ReactionRow>(`SELECT * FROM message_reactions WHERE ${among} ORDER BY emoji`, values),
  ])
  const attachmentsOf = byMessage(attachments.values, attachmentFromRow)
  const reactionsOf = byMessage(reactions.values, reactionFromRow)
  return rows.map((row) =>
    messageFromRow(row, attachmentsOf.get(row.id) ?? [], reactionsOf.get(row.id) ?? []),
  )
}

function byMessage<Row extends { message_id: number }, Item>(rows: Row[], map: (row: Row) => Item) {
  const groups = new Map<number, Item[]>()
  for (const row of rows) {
    const group = groups.get(row.message_id)
    if (group) group.push(map(row))
    else groups.set(row.message_id, [map(row)])
  }
  return groups
}

/** Newest first */
export const getLatestCachedMessages = (conversationId: number, limit: number): Promise<Message[]> =>
  read('conversation_id = ? ORDER BY created_at DESC, id DESC LIMIT ?', [conversationId, limit])

/** Those that the service does not have */
export const getUnsentCachedMessages = (conversationId: number): Promise<Message[]> =>
  read(`conversation_id = ? AND id >= ${tempMessageIdBase}`, [conversationId])

/** Those of all chats, without what the service turned out to have */
export const getAllUnsentCachedMessages = (): Promise<Message[]> =>
  read(
    `id >= ${tempMessageIdBase} AND NOT EXISTS (SELECT 1 FROM messages AS sent
      WHERE sent.client_message_id = messages.client_message_id AND sent.id < ${tempMessageIdBase})`,
    [],
  )

// The plus keeps SQLite from looking the messages up by id: it would sort all of them to find the first few by time.

/** Messages with a smaller id, newest first */
export const getCachedMessagesBefore = (
  conversationId: number,
  messageId: number,
  limit: number,
): Promise<Message[]> =>
  read('conversation_id = ? AND +id < ? ORDER BY created_at DESC, id DESC LIMIT ?', [
    conversationId,
    messageId,
    limit,
  ])

/** Messages with a greater id, oldest first */
export const getCachedMessagesAfter = (
  conversationId: number,
  messageId: number,
  limit: number,
): Promise<Message[]> =>
  read('conversation_id = ? AND +id > ? ORDER BY created_at, id LIMIT ?', [conversationId, messageId, limit])

export const getCachedMessage = async (conversationId: number, messageId: number): Promise<Message | null> =>
  (await read('conversation_id = ? AND id = ?', [conversationId, messageId]))[0] ?? null

const change = (changes: Partial<MessageRow>, condition: string, values: SqlValue[]): BatchEntry => ({
  statement: `UPDATE messages SET ${Object.keys(changes)
    .map((column) => `${column} = ?`)
    .join(', ')} WHERE ${condition}`,
  values: [...Object.values(changes), ...values],
})

const update = (id: number, changes: Partial<MessageRow>): Promise<void> =>
  write([change(changes, 'id = ?', [id])])

export const setCachedMessageStatus = (id: number, status: MessageStatus): Promise<void> =>
  update(id, { status })

export const setCachedMessageListened = (id: number, listened: boolean): Promise<void> =>
  update(id, { is_listened: Number(listened) })

export const setCachedMessageTranscript = (id: number, transcript: string | null): Promise<void> =>
  update(id, { transcript })

export const setCachedMessagePinned = (
  id: number,
  pinnedAt: string | null,
  pinnedBy: string | null,
): Promise<void> => update(id, { pinned_at: pinnedAt, pinned_by: pinnedBy })

export interface TextChange extends Pick<Message, 'content' | 'isEdited' | 'mentions'> {
  /** Left out, the stored one stays. */
  linkPreview?: LinkPreview | null
}

/** Its answers show the new text, too. */
export const updateCachedMessageContent = (
  conversationId: number,
  id: number,
  { content, isEdited, mentions, linkPreview }: TextChange,
): Promise<void> =>
  write([
    change(
      {
        content,
        is_edited: Number(isEdited),
        mentions_json: mentionsColumn(mentions),
        ...(linkPreview === undefined ? {} : linkPreviewColumns(linkPreview)),
      },
      'id = ?',
      [id],
    ),
    {
      statement: `UPDATE messages SET reply_to_body = ?1,
          reply_to_quote_stale = IFNULL(INSTR(?1, reply_to_quote) = 0, 0)
        WHERE conversation_id = ?2 AND reply_to_id = ?3`,
      values: [content, conversationId, id],
    },
  ])

const markCachedRead =
  (kinds: string) =>
  (conversationId: number, senderId: string, upToId: number): Promise<void> =>
    write([
      {
        statement: `UPDATE messages SET status = 'read'
          WHERE conversation_id = ? AND sender_id = ? AND ${kinds} AND id <= ? AND status <> 'read'`,
        values: [conversationId, senderId, upToId],
      },
    ])

/** Somebody read the sender's texts up to this message. */
export const markCachedTextMessagesRead = markCachedRead("type = 'text'")
/** The same for all that is no text, such as photos and voice notes */
export const markCachedOtherMessagesRead = markCachedRead("type <> 'text'")

export const replaceCachedReactions = (id: number, reactions: readonly MessageReaction[]): Promise<void> =>
  write([
    { statement: 'DELETE FROM message_reactions WHERE message_id = ?', values: [id] },
    { statement: insertReaction, values: reactions.map((reaction) => reactionValues(reaction, id)) },
  ])

/** Attachments and reactions go with their message, and what its answers show of it. */
export const deleteCachedMessage = (conversationId: number, id: number): Promise<void> =>
  write([
    { statement: 'DELETE FROM messages WHERE id = ?', values: [id] },
    change(
      {
        reply_to_deleted: 1,
        reply_to_body: null,
        reply_to_type: null,
        reply_to_has_attachments: 0,
        reply_to_attachment_type: null,
        reply_to_attachment_thumbnail: null,
      },
      'conversation_id = ? AND reply_to_id = ?',
      [conversationId, id],
    ),
  ])

export const deleteCachedConversationMessages = (conversationId: number): Promise<void> =>
  write([{ statement: 'DELETE FROM messages WHERE conversation_id = ?', values: [conversationId] }])

/**
 * Deletes the sender's own copy of a text that came back from the service without the id it was sent with. Copies with
 * that id go by themselves when the message is written.
 */
export const deleteCachedSendingDuplicates = (message: Message): Promise<void> =>
  write([
    {
      // One at most: the same text may be on its way a second time.
      statement: `DELETE FROM messages WHERE id = (SELECT id FROM messages
        WHERE conversation_id = ?1 AND sender_id = ?2 AND type = ?3 AND content = ?4 AND status = 'sending'
          AND id >= ${tempMessageIdBase} AND (?5 IS NULL OR client_message_id IS NULL) ORDER BY id LIMIT 1)`,
      values: [
        message.conversationId,
        message.senderId,
        message.type,
        message.content,
        message.clientMessageId ?? null,
      ],
    },
  ])

/**
 * For the start of the messenger, before anything is sent: what the app was sending when it ended shows as failed, so
 * that it can be sent again. Queued media go on by themselves.
 */
export const failInterruptedSends = (): Promise<void> =>
  write([
    {
      statement: `UPDATE messages SET status = 'failed' WHERE id >= ${tempMessageIdBase} AND status = 'sending'
        AND NOT EXISTS (SELECT 1 FROM media_outbox WHERE message_temp_id = messages.id)`,
    },
  ])

/** Forgets the names that these people, or all, had when their messages and the replies to them were cached. */
export function clearCachedSenderNames(userIds: readonly string[] = []): Promise<void> {
  const clear = (name: string, id: string): BatchEntry => ({
    statement: `UPDATE messages SET ${name} = NULL WHERE ${name} IS NOT NULL
      ${userIds.length ? `AND ${id} IN (${placeholders(userIds)})` : ''}`,
    values: [...userIds],
  })
  return write([clear('sender_name', 'sender_id'), clear('reply_to_sender_name', 'reply_to_sender_id')])
}
