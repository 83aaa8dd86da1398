// A message with files is written down before it is sent, files and all, and crossed out once it has arrived: so it
// outlives a lost connection and the end of the app. Where there is no local database nothing is written down.
import { outboxFiles } from '@/core/platform/files'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { getDatabase, hasCache } from '@/data/database'
import { readCachedRows, writeCachedRows } from '@/data/quietCache'
import { tempMessageIdBase, type Message, type MessageType } from '@/data/types'
import { isTempMessageId } from '../messageRules'
import { attachmentsOf, filesWithout, folderOf, outboxFolder, readFiles, saveFile } from './outboxFiles'
import { Parcel, type ParcelFile } from './parcel'

const maxAttempts = 5

/** One row of the table `media_outbox`. */
interface OutboxRow {
  client_message_id: string
  message_temp_id: number
  conversation_id: number
  sender_id: string
  sender_name: string | null
  caption: string | null
  reply_to_message_id: number | null
  message_type: MessageType
  files_json: string
  duration_seconds: number | null
  waveform_peaks: string | null
  /** "uploading" for as long as an attempt runs, also one that ended with the app */
  status: 'pending' | 'uploading' | 'failed'
  created_at: string
  last_error: string | null
  /** Attempts that failed */
  retries: number
}

/** Answers whether it is written down. Where it cannot be, the parcel is sent all the same. */
export async function saveParcel(parcel: Parcel): Promise<boolean> {
  const store = outboxFiles()
  const sentAt = new Date().toISOString() // a large file takes longer to copy than the next one
  if (!store || !(await hasCache())) return false
  const { label } = parcel
  const holds = holdSession()
  const isWanted = () => holds() && parcel.files.length > 0 && !parcel.isDelivered
  try {
    const saved = new Map<ParcelFile, unknown>()
    for (const file of parcel.files) if (isWanted()) saved.set(file, await saveFile(store, parcel, file))
    const database = await getDatabase()
    if (isWanted()) {
      const row: OutboxRow = {
        client_message_id: label.clientMessageId,
        message_temp_id: label.tempId,
        conversation_id: label.conversationId,
        sender_id: label.senderId,
        sender_name: label.senderName,
        caption: label.caption || null,
        reply_to_message_id: label.replyToId,
        message_type: label.type,
        files_json: JSON.stringify(parcel.files.map((file) => saved.get(file))),
        duration_seconds: label.voice?.seconds ?? null,
        waveform_peaks: label.voice?.peaks ?? null,
        status: 'uploading',
        created_at: sentAt,
        last_error: null,
        retries: 0,
      }
      const columns = Object.keys(row)
      const statement = `INSERT OR REPLACE INTO media_outbox (${columns}) VALUES (${columns.map(() => '?')})`
      await database.run(statement, Object.values(row))
      return true
    }
  } catch (error) {
    console.warn('[messageRepository] not written to the outbox:', error)
  }
  await store.remove(folderOf(label.clientMessageId))
  return false
}

async function findRow(tempId: number): Promise<OutboxRow | undefined> {
  if (!outboxFiles()) return undefined
  return (
    await readCachedRows<OutboxRow>('SELECT * FROM media_outbox WHERE message_temp_id = ?', [tempId])
  )[0]
}

const update = (
  { client_message_id }: OutboxRow,
  changes: Partial<Pick<OutboxRow, 'status' | 'last_error' | 'retries' | 'files_json'>>,
): Promise<void> =>
  writeCachedRows({
    statement: `UPDATE media_outbox SET ${Object.keys(changes).map((column) => `${column} = ?`)}
      WHERE client_message_id = ?`,
    values: [...Object.values(changes), client_message_id],
  })

/** Packs a parcel again from what was written down; nothing when there is none. Fails when a file cannot be read. */
export async function restoreParcel(tempId: number): Promise<Parcel | null> {
  const [store, row] = [outboxFiles(), await findRow(tempId)]
  if (!store || !row) return null
  const { duration_seconds: seconds, waveform_peaks: peaks } = row
  const label = {
    tempId,
    clientMessageId: row.client_message_id,
    conversationId: row.conversation_id,
    senderId: row.sender_id,
    senderName: row.sender_name ?? '',
    type: row.message_type,
    caption: row.caption ?? '',
    replyToId: row.reply_to_message_id,
    voice: row.message_type === 'voice' ? { seconds: seconds ?? 0, peaks: peaks ?? '' } : null,
  }
  return new Parcel(label, await readFiles(store, row))
}

/** An attempt begins: no other one picks the parcel up meanwhile. */
export async function noteAttempt(tempId: number): Promise<void> {
  const row = await findRow(tempId)
  if (row) await update(row, { status: 'uploading' })
}

/**
 * Answers whether the outbox will send it again by itself. An attempt that had little hope does not count: on a network
 * that leads nowhere a few looks at the app would use all of them up.
 */
export async function noteFailure(
  tempId: number,
  error: unknown,
  { isRefused, counts }: { isRefused: boolean; counts: boolean },
): Promise<boolean> {
  const row = await findRow(tempId)
  if (!row) return false
  const retries = row.retries + Number(counts)
  const status = isRefused || retries >= maxAttempts ? 'failed' : 'pending'
  await update(row, { status, retries, last_error: error instanceof Error ? error.message : 'send_failed' })
  return status === 'pending'
}

/** Lets a parcel that was given up wait for the next connection. Answers whether there is one. */
export async function queueAgain(tempId: number): Promise<boolean> {
  const row = await findRow(tempId)
  if (row) await update(row, { status: 'pending', retries: 0, last_error: null })
  return row !== undefined
}

export interface WaitingParcel {
  tempId: number
  conversationId: number
  /** Its answer was lost, but the message has come in since. */
  isDelivered: 0 | 1
}

/** The oldest that is not among these. Refused ones are tried again with a new connection. */
export async function nextWaiting(
  tried: readonly number[],
  isHopeful: boolean,
): Promise<WaitingParcel | undefined> {
  if (!outboxFiles()) return undefined
  const rows = await readCachedRows<WaitingParcel>(
    `SELECT message_temp_id AS tempId, conversation_id AS conversationId,
       EXISTS (SELECT 1 FROM messages WHERE messages.client_message_id = media_outbox.client_message_id
         AND messages.id < ${tempMessageIdBase}) AS isDelivered
     FROM media_outbox
     WHERE status <> 'uploading' AND (isDelivered OR retries < ? AND (status = 'pending' OR ?))
       AND message_temp_id NOT IN (${tried.map(() => '?')})
     ORDER BY created_at, message_temp_id LIMIT 1`,
    [maxAttempts, Number(isHopeful), ...tried],
  )
  return rows[0]
}

export async function listIdsOf(conversationId: number): Promise<number[]> {
  if (!outboxFiles()) return []
  const statement = 'SELECT message_temp_id FROM media_outbox WHERE conversation_id = ?'
  const rows = await readCachedRows<Pick<OutboxRow, 'message_temp_id'>>(statement, [conversationId])
  return rows.map(({ message_temp_id }) => message_temp_id)
}

/** Drops one file of a parcel. */
export async function crossOutFile(tempId: number, attachmentId: number): Promise<void> {
  const row = await findRow(tempId)
  if (row) await update(row, { files_json: filesWithout(row, attachmentId) })
}

export async function crossOut(tempId: number): Promise<void> {
  const row = await findRow(tempId)
  if (!row) return
  const statement = 'DELETE FROM media_outbox WHERE client_message_id = ?'
  await writeCachedRows({ statement, values: [row.client_message_id] })
  await outboxFiles()?.remove(folderOf(row.client_message_id))
}

/**
 * For the start of the messenger, before anything is sent: what the end of the app cut off waits again. It has an attempt
 * left, also where its sender had asked for one more: its message would be shown as being sent for ever.
 */
export const reopenOutbox = (): Promise<void> =>
  writeCachedRows({
    statement: `UPDATE media_outbox SET status = 'pending', retries = MIN(retries, ?)
      WHERE status = 'uploading'`,
    values: [maxAttempts - 1],
  })

/** Gives unsent messages that come from the cache their files back. */
export async function hydrateFromOutbox(messages: Message[]): Promise<Message[]> {
  const store = outboxFiles()
  const unsent = messages.filter(({ id }) => isTempMessageId(id)).map(({ id }) => id)
  if (!store || !unsent.length) return messages
  const rows = await readCachedRows<OutboxRow>(
    `SELECT * FROM media_outbox WHERE message_temp_id IN (${unsent.map(() => '?')})`,
    unsent,
  )
  const attachments = new Map(
    await Promise.all(
      rows.map(async (row) => [row.message_temp_id, await attachmentsOf(store, row)] as const),
    ),
  )
  return messages.map((message) => {
    const saved = attachments.get(message.id)
    return saved?.length ? { ...message, attachments: saved } : message
  })
}

onUserDataReset(() => outboxFiles()?.remove(outboxFolder))
