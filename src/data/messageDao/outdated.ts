// Cached messages that the service no longer has.
import { getDatabase, saveDatabase } from '../database'
import { tempMessageIdBase } from '../types'
import { placeholders } from './statements'

/** Deletes a chat's messages from one id up to another, except these. */
export async function deleteCachedMessagesBetween(
  conversationId: number,
  from: number,
  upTo: number,
  keptIds: readonly number[] = [],
): Promise<void> {
  const database = await getDatabase()
  await database.run(
    `DELETE FROM messages WHERE conversation_id = ? AND id >= ? AND id < ? AND id < ${tempMessageIdBase}
      AND id NOT IN (${placeholders(keptIds)})`,
    [conversationId, from, upTo, ...keptIds],
  )
  saveDatabase()
}
