// The cached chat list: the table `conversations`. Reads find nothing and writes change nothing without a cache.
import { getDatabase, saveDatabase } from '../database'
import type { SqlValue } from '../sqlite/binding'
import type { ConversationRow } from '../types'
import { placeholders, upsertInto } from './statements'

const columns = [
  'id',
  'type',
  'name',
  'peer_user_id',
  'peer_deleted',
  'peer_is_bot',
  'peer_blocked',
  'i_blocked',
  'avatar_media_id',
  'unread_count',
  'is_pinned',
  'pin_order',
  'is_muted',
  'last_message_at',
  'last_message_preview',
  'last_message_photo_count',
  'last_message_video_count',
  'last_message_voice_count',
  'last_message_file_count',
  'last_message_sender_id',
  'last_message_sender_name',
  'last_message_status',
  'last_message_is_reply',
  'last_message_id',
  'last_message_type',
  'last_message_read_by_others',
  'last_message_is_listened',
  'last_reaction_emoji',
  'last_reaction_user_name',
  'last_reaction_message_kind',
  'last_reaction_preview',
  'last_reaction_at',
  'history_revision',
  'messages_synced_revision',
  'community_id',
  'channel_id',
  'created_at',
  'updated_at',
] as const satisfies readonly (keyof ConversationRow)[]

// The device alone knows these two: a row made from the service's answer must not overwrite them.
const upsert = upsertInto('conversations', columns, { messages_synced_revision: false, created_at: false })
const select = `SELECT ${columns.join(', ')} FROM conversations`

const now = (): string => new Date().toISOString()

async function write(statement: string, values?: SqlValue[]): Promise<void> {
  await (await getDatabase()).run(statement, values)
  saveDatabase()
}

/** As the chat list shows them: a pin without a place comes after those with one. */
export async function listCachedConversations(): Promise<ConversationRow[]> {
  const database = await getDatabase()
  const { values } = await database.query<ConversationRow>(
    `${select} ORDER BY is_pinned DESC, CASE WHEN is_pinned THEN IFNULL(pin_order, 999) END,
      last_message_at DESC, updated_at DESC`,
  )
  return values
}

export async function getCachedConversation(id: number): Promise<ConversationRow | null> {
  const database = await getDatabase()
  return (await database.query<ConversationRow>(`${select} WHERE id = ?`, [id])).values[0] ?? null
}

/** Null when the chat's messages must be fetched again. */
export async function getMessagesSyncedRevision(id: number): Promise<number | null> {
  const database = await getDatabase()
  const { values } = await database.query<Pick<ConversationRow, 'messages_synced_revision'>>(
    'SELECT messages_synced_revision FROM conversations WHERE id = ?',
    [id],
  )
  return values[0]?.messages_synced_revision ?? null
}

export const setMessagesSyncedRevision = (id: number, revision: number | null): Promise<void> =>
  write('UPDATE conversations SET messages_synced_revision = ?, updated_at = ? WHERE id = ?', [
    revision,
    now(),
    id,
  ])

/** A stored row keeps its synced revision and its `created_at`, and its messages. */
export async function upsertCachedConversations(rows: readonly ConversationRow[]): Promise<void> {
  if (!rows.length) return
  const database = await getDatabase()
  await database.runBatch([
    { statement: upsert, values: rows.map((row) => columns.map((column) => row[column])) },
  ])
  saveDatabase()
}

/** Answers the ids of the conversations that are gone, their messages with them. */
export async function deleteCachedConversationsExcept(keptIds: readonly number[]): Promise<number[]> {
  const database = await getDatabase()
  const kept = new Set(keptIds)
  const { values } = await database.query<{ id: number }>('SELECT id FROM conversations')
  const gone = values.map(({ id }) => id).filter((id) => !kept.has(id))
  if (gone.length) await write(`DELETE FROM conversations WHERE id IN (${placeholders(gone)})`, gone)
  return gone
}

export const deleteCachedConversation = (id: number): Promise<void> =>
  write('DELETE FROM conversations WHERE id = ?', [id])

/**
 * Forgets the names of the chats with these people, or of all chats, and has their messages fetched again: what was
 * cached may show a name that its owner has hidden since.
 */
export const clearCachedConversationNames = (peerIds: readonly string[] = []): Promise<void> =>
  write(
    // Below zero stands where messages are missing, which is still so.
    `UPDATE conversations SET name = NULL,
      messages_synced_revision = NULLIF(MIN(messages_synced_revision, 0), 0), updated_at = ?
      ${peerIds.length ? `WHERE type = 'direct' AND peer_user_id IN (${placeholders(peerIds)})` : ''}`,
    [now(), ...peerIds],
  )
