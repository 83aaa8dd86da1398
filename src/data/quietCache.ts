// For rows that only make the next start faster: a cache that fails is noted and changes nothing else.
import { holdSession } from '@/core/session/generation'
import { getDatabase, saveDatabase } from './database'
import type { BatchEntry, SqlValue } from './sqlite/binding'

export async function readCachedRows<Row extends object>(
  statement: string,
  values?: SqlValue[],
): Promise<Row[]> {
  try {
    return (await (await getDatabase()).query<Row>(statement, values)).values
  } catch (error) {
    console.warn('[cache] not read:', error)
    return []
  }
}

/** All entries or none. */
export async function writeCachedRows(...entries: BatchEntry[]): Promise<void> {
  if (entries.every(({ values }) => values?.length === 0)) return
  const holds = holdSession()
  try {
    const database = await getDatabase()
    // Opening may take long enough for somebody else to sign in, and these rows are not theirs.
    if (!holds()) return
    await database.runBatch(entries)
    saveDatabase()
  } catch (error) {
    console.warn('[cache] not written:', error)
  }
}
