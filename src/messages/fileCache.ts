// Downloads that a phone keeps as files, found through a table of the local database and bounded in size. A cache that
// fails answers nothing, and whoever asked reads from the service.
import { deviceFiles } from '@/core/platform/files'
import { holdSession } from '@/core/session/generation'
import { hasCache } from '@/data/database'
import { readCachedRows, writeCachedRows } from '@/data/quietCache'
import type { SqlRow, SqlValue } from '@/data/sqlite/binding'

export interface CachedFile {
  /** Made for the web view */
  url: string
  mimeType: string | null
}

/** Files that share one bound. */
interface Pool {
  table: 'media_cache' | 'voice_cache'
  condition: string
  maxBytes: number
}

interface FileRow {
  local_path: string
  mime_type: string | null
}

/** `key` names the row's columns with their values. */
export async function findFile(table: Pool['table'], key: SqlRow): Promise<CachedFile | null> {
  const condition = Object.keys(key).map((column) => `${column} = ?`)
  const [row] = await readCachedRows<FileRow>(
    `SELECT local_path, mime_type FROM ${table} WHERE ${condition.join(' AND ')}`,
    Object.values(key),
  )
  if (!row) return null
  const url = await deviceFiles()?.addressOf(row.local_path)
  if (url) return { url, mimeType: row.mime_type }
  await forget(table, [row])
  return null
}

/** Keeps a download under its key; the oldest files of the pool make room for it. */
export async function keepFile(
  pool: Pool,
  key: Record<string, SqlValue>,
  path: string,
  content: Blob,
  mimeType: string,
): Promise<CachedFile | null> {
  const files = deviceFiles()
  const holds = holdSession()
  // Without the table nobody would find the file again, nor remove it.
  if (!files || !(await hasCache())) return null
  if (content.type.startsWith('text/html')) return null // somebody else's page in the place of the file
  await makeRoom(pool, content.size)
  const isWritten = await files.write(path, content).then(
    () => true,
    () => false,
  )
  // Half a file would keep its room. And the folder may have been emptied for the next user while this was written.
  if (!isWritten || !holds()) {
    await files.remove(path)
    return null
  }
  const row = {
    ...key,
    local_path: path,
    mime_type: mimeType,
    file_size: content.size,
    cached_at: new Date().toISOString(),
  }
  await writeCachedRows({
    statement: `INSERT OR REPLACE INTO ${pool.table} (${Object.keys(row)}) VALUES (${Object.keys(row).map(() => '?')})`,
    values: Object.values(row),
  })
  const url = await files.addressOf(path)
  return url ? { url, mimeType } : null
}

async function makeRoom({ table, condition, maxBytes }: Pool, bytes: number): Promise<void> {
  // Counted from the newest file on: what comes after the bound is reached has to go.
  const rows = await readCachedRows<FileRow>(
    `SELECT local_path FROM (
       SELECT local_path, SUM(file_size) OVER (ORDER BY cached_at DESC, local_path) AS total
       FROM ${table} WHERE ${condition}
     ) WHERE total > ?`,
    [maxBytes - bytes],
  )
  await forget(table, rows)
}

async function forget(table: Pool['table'], rows: FileRow[]): Promise<void> {
  await Promise.all(rows.map(({ local_path }) => deviceFiles()?.remove(local_path)))
  await writeCachedRows({
    statement: `DELETE FROM ${table} WHERE local_path = ?`,
    values: rows.map(({ local_path }) => [local_path]),
  })
}
