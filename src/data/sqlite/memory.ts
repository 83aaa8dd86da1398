// SQLite in memory under Node: the engine of the browser, for tests of everything that reads or writes the database.
import sqliteModule, { type Database } from '@sqlite.org/sqlite-wasm'
import { getDatabase, initDatabase, unbindDatabase, useSqlite } from '../database'
import type { DatabaseConnection, SqliteBinding } from './binding'
import { connectionOver } from './connection'
import { perform } from './engine'

const engine = sqliteModule()

/** Databases outlive their connections, as files do. */
export function memorySqlite(): SqliteBinding {
  const files = new Map<string, Database>()
  return {
    async open(name) {
      const sqlite = await engine
      const file = files.get(name) ?? new sqlite.oo1.DB(':memory:')
      files.set(name, file)
      let open = true
      return connectionOver({
        perform: async (call) => {
          if (!open) throw new Error('The database is closed')
          return perform(sqlite, file, call)
        },
        isOpen: () => open,
        close: async () => void (open = false),
      })
    },
    exists: async (name) => files.has(name),
    names: async () => [...files.keys()],
    async delete(name) {
      files.get(name)?.close()
      files.delete(name)
    },
  }
}

/** Gives the data layer a fresh, fully migrated database of its own. Call it before each test that needs one. */
export async function openTestDatabase(userId = 'me'): Promise<DatabaseConnection> {
  unbindDatabase()
  useSqlite(memorySqlite())
  await initDatabase(userId)
  return getDatabase()
}
