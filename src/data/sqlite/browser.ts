// One worker holds one open database. Its files lie in a directory of the database's name and belong to one tab at a
// time: a second tab fails to open them.
import type { DatabaseConnection, SqliteBinding } from './binding'
import { connectionOver, type Rows } from './connection'
import type { WorkerAnswer, WorkerRequest } from './worker'

interface Engine {
  /** Answers come in the order of the questions. */
  ask(request: WorkerRequest): Promise<Rows>
  stop(reason: string): void
  isRunning(): boolean
}

function startEngine(): Engine {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  const waiting: { resolve(rows: Rows): void; reject(error: Error): void }[] = []
  let stopped: Error | null = null
  const stop = (reason: string) => {
    stopped ??= new Error(reason)
    worker.terminate()
    for (const { reject } of waiting.splice(0)) reject(stopped)
  }
  worker.onmessage = ({ data }: MessageEvent<WorkerAnswer>) => {
    const asked = waiting.shift()
    if ('error' in data) asked?.reject(new Error(data.error))
    else asked?.resolve(data.rows)
  }
  worker.onerror = (event) => stop(`The database engine did not start: ${event.message}`)
  return {
    ask: (request) =>
      new Promise((resolve, reject) => {
        if (stopped) return reject(stopped)
        waiting.push({ resolve, reject })
        worker.postMessage(request)
      }),
    stop,
    isRunning: () => !stopped,
  }
}

// The engine takes longest to load, so it starts with this file, before anybody knows whose database it will open.
let started: Engine | null = startEngine()

interface TabNews {
  database: string
  is: 'wanted' | 'taken' | 'deleted'
}

/** What this tab does about news of a database that it opens or has open */
const concerned = new Map<string, (news: TabNews['is']) => void>()
const tabs = new BroadcastChannel('parlivo-database')
tabs.onmessage = ({ data }: MessageEvent<TabNews>) => concerned.get(data.database)?.(data.is)
const tell = (database: string, is: TabNews['is']) => tabs.postMessage({ database, is } satisfies TabNews)

// A tab that the browser has put to sleep keeps its files and answers nobody. The lock that it holds beside them shows it.
const answerMs = 1000
let lock = () => {}
let unlock = () => {}
addEventListener('pagehide', () => unlock()) // a page that is reloaded soon lets go of the files, too
addEventListener('pageshow', ({ persisted }) => persisted && lock()) // it has come back with them

async function failIfKeptAsleep(name: string): Promise<never> {
  await new Promise((resolve) => setTimeout(resolve, answerMs))
  const { held } = await navigator.locks.query()
  if (held?.some((lock) => lock.name === name)) throw new Error('The database is kept by a tab that sleeps')
  return new Promise(() => {})
}

async function open(name: string): Promise<DatabaseConnection> {
  const engine = started?.isRunning() ? started : startEngine()
  started = null
  // The engine is patient with locked files, for a page that is just being reloaded. Another tab keeps them and says so,
  // or deletes them after a sign-out.
  concerned.set(name, (news) => {
    if (news !== 'wanted') engine.stop(`The database was ${news} by another tab`)
  })
  tell(name, 'wanted')
  unlock()
  try {
    await Promise.race([engine.ask({ open: name }), failIfKeptAsleep(name)])
  } catch (error) {
    concerned.delete(name)
    engine.stop('The database did not open')
    throw error
  }

  lock = () => void navigator.locks.request(name, () => new Promise<void>((resolve) => (unlock = resolve)))
  lock()
  let deleted = false
  const close = async () => {
    lock = () => {}
    unlock()
    concerned.delete(name)
    await engine.ask({ close: true }).catch(() => {})
    engine.stop('The database is closed')
  }
  concerned.set(name, (news) => {
    if (news === 'wanted') tell(name, 'taken')
    // Whoever signs out in one tab signs out in all: this one holds the files and must let go of them.
    if (news !== 'deleted') return
    deleted = true
    void close()
  })
  tell(name, 'taken')
  return connectionOver({
    perform: async (call) => (deleted ? { columns: [], rows: [] } : engine.ask(call)),
    // Deleted by another tab it stays open and empty: opened again it would make new files for a user who has left.
    isOpen: () => deleted || engine.isRunning(),
    close,
  })
}

const exists = async (name: string): Promise<boolean> => {
  const root = await navigator.storage.getDirectory()
  try {
    await root.getDirectoryHandle(name)
    return true
  } catch {
    return false
  }
}

async function remove(name: string): Promise<void> {
  tell(name, 'deleted')
  const root = await navigator.storage.getDirectory()
  for (let tries = 40; await exists(name); tries--) {
    try {
      await root.removeEntry(name, { recursive: true })
    } catch (error) {
      if (!tries) throw error
      await new Promise((resolve) => setTimeout(resolve, 50)) // the other tab has not let go yet
    }
  }
}

async function names(): Promise<string[]> {
  const found: string[] = []
  for await (const name of (await navigator.storage.getDirectory()).keys()) found.push(name)
  return found
}

export const binding: SqliteBinding = { open, exists, names, delete: remove }
