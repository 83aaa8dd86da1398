// The phone's own SQLite, through the platform's plugin.
import { CapacitorSQLite, SQLiteConnection, type SQLiteDBConnection } from '@capacitor-community/sqlite'
import { platform } from '@/core/platform/device'
import { deviceFiles } from '@/core/platform/files'
import { runsOf, type DatabaseConnection, type SqliteBinding } from './binding'

const plugin = new SQLiteConnection(CapacitorSQLite)

/** The plugin keeps one connection per name, also over a reload of the web view, and refuses a second one. */
async function connect(name: string): Promise<SQLiteDBConnection> {
  const consistent = (await plugin.checkConnectionsConsistency()).result
  const known = (await plugin.isConnection(name, false)).result
  return consistent && known
    ? plugin.retrieveConnection(name, false)
    : plugin.createConnection(name, false, 'no-encryption', 1, false)
}

/** Android's plugin reads the schema of all tables before a statement that begins with DELETE, and holds all others up. */
const plain = (statement: string): string => statement.replace(/^\s*DELETE\b/i, '/**/DELETE')

async function open(name: string): Promise<DatabaseConnection> {
  const database = await connect(name)
  if (!(await database.isDBOpen()).result) await database.open()
  // Asked as a query, because Android refuses to execute what answers a row.
  await database.query('PRAGMA journal_mode = WAL')
  return {
    async query<Row extends object>(statement: string, values: (string | number | null)[] = []) {
      return { values: ((await database.query(statement, values)).values ?? []) as Row[] }
    },
    async run(statement, values = []) {
      await database.run(plain(statement), values)
    },
    async execute(statement) {
      await database.execute(statement, false)
    },
    async runBatch(entries, inTransaction = true) {
      // One run each: for a list of lists Android writes the values into the statement's text.
      const set = entries.flatMap((entry) =>
        runsOf(entry).map((values) => ({ statement: plain(entry.statement), values })),
      )
      if (set.length) await database.executeSet(set, inTransaction)
    },
    isOpen: async () => Boolean((await database.isDBOpen()).result),
    async close() {
      await database.close()
      await plugin.closeConnection(name, false)
    },
  }
}

const exists = async (name: string): Promise<boolean> => Boolean((await plugin.isDatabase(name)).result)

/** The plugin lists files, whose names have an ending that it adds to each name it is given. */
const names = async (): Promise<string[]> =>
  ((await plugin.getDatabaseList()).values ?? []).map((file: string) => file.replace(/SQLite\.db$/, ''))

async function remove(name: string): Promise<void> {
  if (!(await exists(name))) return
  const database = await connect(name)
  try {
    // The file is deleted alone: what still stands in the log beside it has to be folded in first.
    await database.open()
    await database.query('PRAGMA wal_checkpoint(TRUNCATE)')
    await database.query('PRAGMA journal_mode = DELETE')
  } catch {
    // a broken file is deleted all the same
  }
  try {
    await database.delete()
  } catch {
    // The plugin opens what it deletes, and refuses when it is too broken for that. Its files lie in the app's folder on
    // iOS, and beside it on Android.
    const folder = platform() === 'android' ? '../databases/' : ''
    for (const ending of ['', '-wal', '-shm'])
      await deviceFiles()?.remove(`${folder}${name}SQLite.db${ending}`)
  } finally {
    await plugin.closeConnection(name, false)
  }
}

export const binding: SqliteBinding = { open, exists, names, delete: remove }
