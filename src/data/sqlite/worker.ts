// The browser's SQLite, off the page's thread, on files of the origin private file system.
import sqliteModule, { type Database, type SAHPoolUtil } from '@sqlite.org/sqlite-wasm'
import type { EngineCall, Rows } from './connection'
import { perform } from './engine'

export type WorkerRequest = EngineCall | { open: string } | { close: true }
export type WorkerAnswer = { rows: Rows } | { error: string }

/**
 * How long a page that is being reloaded or closed may take to let go of its files. A slow phone takes seconds; a tab
 * that keeps them says so at once, and this worker is stopped.
 */
const patienceMs = 10_000

// The engine's other file systems would only warn that this page lacks what they need.
Object.assign(globalThis, {
  sqlite3ApiConfig: { disable: { vfs: { opfs: true, 'opfs-vfs': true, 'opfs-wl': true, kvvfs: true } } },
})
const engine = sqliteModule()

let pool: SAHPoolUtil | undefined
let database: Database

/** Everything else, such as a browser that lacks what the engine needs, stays as it is. */
const isLocked = (error: unknown): boolean =>
  error instanceof DOMException && ['NoModificationAllowedError', 'InvalidStateError'].includes(error.name)

async function open(directory: string): Promise<void> {
  const sqlite = await engine
  await navigator.storage.getDirectory() // fails at once where there is no such file system
  const options = {
    name: 'parlivo',
    directory,
    // Without this a tab that finds the files locked by another one deletes them.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
    verbosity: 0,
  }
  const giveUpAt = performance.now() + patienceMs
  while (!pool) {
    try {
      pool = await sqlite.installOpfsSAHPoolVfs(options)
    } catch (error) {
      if (!isLocked(error) || performance.now() > giveUpAt) throw error
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
  }
  database = new pool.OpfsSAHPoolDb('/cache.db')
  // Write-ahead logging needs shared memory unless the one connection keeps the lock.
  database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL')
}

function close(): void {
  database.close()
  pool?.pauseVfs() // lets go of the files now, not when the worker has ended
}

async function answer(request: WorkerRequest): Promise<WorkerAnswer> {
  let rows: Rows = { columns: [], rows: [] }
  try {
    if ('open' in request) await open(request.open)
    else if ('close' in request) close()
    else rows = perform(await engine, database, request)
    return { rows }
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) }
  }
}

addEventListener('message', async ({ data }: MessageEvent<WorkerRequest>) => postMessage(await answer(data)))
