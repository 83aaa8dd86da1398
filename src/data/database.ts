// The signed-in user's local cache: one SQLite database per user, opened once and shared by everybody who reads or
// writes it. Without one the app runs on without a cache.
import { isPhone } from '@/core/platform/device'
import { onLookAgain } from '@/core/platform/lifecycle'
import { dropAllTables, runMigrations } from './migrations'
import type { DatabaseConnection, SqliteBinding } from './sqlite/binding'

const openTimeoutMs = 15_000
const saveDelayMs = 400
const namePrefix = 'parlivo_messenger'

export const databaseNameFor = (userId: string): string =>
  `${namePrefix}_${userId.replace(/[^A-Za-z0-9]/g, '_')}`

/** Stands in where no database is to be had: reads find nothing, writes are dropped. */
export const noCacheConnection: DatabaseConnection = {
  query: async () => ({ values: [] }),
  run: async () => {},
  execute: async () => {},
  runBatch: async () => {},
  isOpen: async () => true,
  close: async () => {},
}

interface Attempt {
  name: string
  connection: Promise<DatabaseConnection>
  /** Fails when the device takes too long. The time runs once, for everybody who waits. */
  inTime: Promise<DatabaseConnection>
}

let loadedBinding: Promise<SqliteBinding> | null = null
/** Whose database it is. The same user's next session is another one: it has nothing to do with late answers to this. */
let bound: { name: string } | null = null
let handle: DatabaseConnection | null = null
let attempt: Attempt | null = null
let noCacheMode = false
/** Somebody went on without the database: it lacks what they would have written. */
let wasMissed = false
let listensForResume = false
let saveTimer: ReturnType<typeof setTimeout> | undefined

function loadSqlite(): Promise<SqliteBinding> {
  loadedBinding ??= (isPhone() ? import('./sqlite/phone') : import('./sqlite/browser')).then(
    (module) => module.binding,
  )
  loadedBinding.catch(() => (loadedBinding = null)) // the next call tries again
  return loadedBinding
}

/** Puts another SQLite under the module, for tests. */
export function useSqlite(binding: SqliteBinding): void {
  loadedBinding = Promise.resolve(binding)
  noCacheMode = false
}

async function withTimeout<T>(operation: Promise<T>, ms: number, label: string): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeUp = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`${label} timeout after ${ms}ms`)), ms)
  })
  return Promise.race([operation, timeUp]).finally(() => clearTimeout(timer))
}

const isPluginLoadError = (error: unknown): boolean =>
  String((error as Error | null)?.message || error).startsWith('CapacitorSQLitePlugin: ')

const turns = new Map<string, Promise<unknown>>()

/** Opening, closing and deleting one database never overlap, however long the device takes over one of them. */
function inTurn<T>(name: string, job: () => Promise<T>): Promise<T> {
  const turn = (turns.get(name) ?? Promise.resolve()).then(job)
  turns.set(
    name,
    turn.catch(() => {}),
  )
  return turn
}

async function createConnection(name: string): Promise<DatabaseConnection> {
  const connection = await (await loadSqlite()).open(name)
  try {
    await connection.execute('PRAGMA foreign_keys = ON')
    await runMigrations(connection)
    return connection
  } catch (error) {
    await connection.close().catch(() => {})
    throw error
  }
}

/** Everybody who asks while a connection is being made shares the attempt. */
function connect(name: string): Attempt {
  if (attempt?.name === name) return attempt
  const connection = inTurn(name, async () => {
    const made = await createConnection(name)
    // Somebody signed out, or the browser gave up: a late connection must not become the next user's.
    if (attempt !== mine) {
      await made.close().catch(() => {})
      throw new Error('The connection came too late')
    }
    attempt = null
    handle = made
    if (wasMissed) for (const callback of lateOpenings) callback()
    wasMissed = false
    return made
  })
  const mine = { name, connection, inTime: withTimeout(connection, openTimeoutMs, 'createConnection') }
  attempt = mine
  connection.catch(() => {
    if (attempt === mine) attempt = null
  })
  mine.inTime.catch(() => {})
  return mine
}

/** The open connection; one that the phone closed while the app was away is dropped. */
async function openHandle(): Promise<DatabaseConnection | null> {
  const known = handle
  if (!known || (await known.isOpen().catch(() => false))) return known
  if (handle === known) handle = null
  return null
}

/** Never fails: without a database, or before anybody signed in, it answers the connection that stands in. */
export async function getDatabase(): Promise<DatabaseConnection> {
  const session = bound
  if (noCacheMode || !session) return noCacheConnection
  const isOver = () => bound !== session
  try {
    const known = await openHandle()
    if (isOver()) return noCacheConnection // opening it now would make the deleted files anew
    const connection = known ?? (await connect(session.name).inTime)
    return isOver() ? noCacheConnection : connection
  } catch (error) {
    if (isOver()) return noCacheConnection
    wasMissed = true
    if (!noCacheMode) giveUp(error)
    return noCacheConnection
  }
}

/**
 * A phone may open it at the next try. A browser that could not, or whose other tab has it, goes without until somebody
 * comes back to the page.
 */
function giveUp(error: unknown): void {
  if (isPluginLoadError(error)) {
    console.error('[messenger.db] SQLite plugin is broken — falling back to no-cache mode:', error)
  } else if (!isPhone()) {
    console.warn('[messenger.db] web SQLite init failed — falling back to no-cache mode:', error)
  } else return
  noCacheMode = true
  attempt = null
}

/** Whether what is written now can be read again. */
export const hasCache = async (): Promise<boolean> => (await getDatabase()) !== noCacheConnection

/**
 * Called after every write. In a browser writes go to a log beside the database; folding it in once things are quiet
 * spares a later write from having to, and makes them survive a power cut. A log that is left there is read through at
 * the next start, which takes longer than everything else about opening the database.
 */
export function saveDatabase(): void {
  if (isPhone()) return
  clearTimeout(saveTimer)
  const emptyLog = () => handle?.execute('PRAGMA wal_checkpoint(TRUNCATE)').catch(() => {})
  saveTimer = setTimeout(emptyLog, saveDelayMs)
}

export async function initDatabase(userId: string): Promise<void> {
  const name = databaseNameFor(userId)
  if (bound?.name !== name) {
    const closed = closeDatabase()
    bound = { name }
    if (!isPhone()) noCacheMode = false
    await closed
  }
  if (!listensForResume) {
    listensForResume = true
    onLookAgain(() => void (isPhone() ? reconnect() : tryAgain()))
  }
  await getDatabase()
  void purgeOthers()
}

async function reconnect(): Promise<void> {
  const session = bound
  if (!session || !handle || (await openHandle()) || bound !== session) return
  await connect(session.name).connection.catch((error) =>
    console.warn('[messenger.db] reconnect after resume failed:', error),
  )
}

const lateOpenings = new Set<() => void>()

/** Calls back when there is a cache after all. It knows nothing of what has happened since. */
export const onLateCache = (callback: () => void): void => void lateOpenings.add(callback)

/** Another tab may have let go of the database, or the engine may load now. */
async function tryAgain(): Promise<void> {
  if (!noCacheMode || !bound || attempt) return
  noCacheMode = false
  await getDatabase()
}

/**
 * Somebody else may have signed in before the last user's database could be deleted, and older builds kept one for
 * everybody. Whoever signs in meanwhile keeps theirs.
 */
async function purgeOthers(): Promise<void> {
  const warn = (error: unknown) => console.warn('[messenger.db] legacy database purge failed:', error)
  try {
    const sqlite = await loadSqlite()
    for (const name of await sqlite.names())
      if (name.startsWith(namePrefix))
        await inTurn(name, async () => bound?.name !== name && sqlite.delete(name)).catch(warn)
  } catch (error) {
    warn(error)
  }
}

/** Keeps the user bound: the next `getDatabase` opens it again. */
export async function closeDatabase(): Promise<void> {
  const connection = handle
  attempt = null // what is still being opened closes itself
  handle = null
  if (bound && connection) await inTurn(bound.name, () => connection.close()).catch(() => {})
}

export function unbindDatabase(): void {
  bound = null
  wasMissed = false
  handle = null
  attempt = null
}

/** Deletes this user's database, or the bound one. Nobody is bound afterwards. */
export async function deleteDatabase(userId?: string): Promise<void> {
  const name = userId ? databaseNameFor(userId) : bound?.name
  if (!name) return
  void closeDatabase()
  unbindDatabase() // at once, so that a late writer does not make the files anew
  // A sign-out does not wait for ever. The deletion keeps its turn, also before the same user's next opening.
  const deletion = inTurn(name, () => removeDatabase(name))
  await withTimeout(deletion, openTimeoutMs, 'deleteDatabase')
}

async function removeDatabase(name: string): Promise<void> {
  const sqlite = await loadSqlite()
  try {
    await sqlite.delete(name)
  } catch (error) {
    console.error('[messenger.db] deleteDatabase failed:', error)
  }
  if (!(await sqlite.exists(name).catch(() => false))) return
  console.warn('[messenger.db] database still exists after delete — wiping tables as fallback')
  const connection = await sqlite.open(name)
  try {
    await dropAllTables(connection)
    await connection.execute('VACUUM') // until then everything can still be read in the file
  } finally {
    await connection.close()
  }
}
