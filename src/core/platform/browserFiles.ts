// The same store as a phone's folder, in the browser's own database: there is room for what waits to be sent.
import type { FileStore } from './fileStore'

const databaseName = 'parlivo-files'
const table = 'files'

let opened: Promise<IDBDatabase> | null = null
/** Asked again, a file keeps its address, or the page would draw it anew. */
const addresses = new Map<string, string>()

const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open(databaseName, 1)
  request.onupgradeneeded = () => request.result.createObjectStore(table)
  const opening = answerOf(request)
  opening.catch(() => (opened = null)) // the next call tries again
  return opening
}

async function files(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  return (await (opened ??= open())).transaction(table, mode).objectStore(table)
}

export const browserFiles: FileStore = {
  async write(path, content) {
    await answerOf((await files('readwrite')).put(content, path))
  },

  async read(path) {
    const content: unknown = await answerOf((await files('readonly')).get(path))
    if (!(content instanceof Blob)) throw new Error(`Not readable: ${path}`)
    return content
  },

  async addressOf(path) {
    const known = addresses.get(path)
    if (known) return known
    const content = await browserFiles.read(path).catch(() => null)
    if (!content?.size) return null
    const address = addresses.get(path) ?? URL.createObjectURL(content)
    addresses.set(path, address)
    return address
  },

  async remove(path) {
    // An address stays good for as long as a message shows it; whoever drew it frees it.
    for (const name of addresses.keys())
      if (name === path || name.startsWith(`${path}/`)) addresses.delete(name)
    try {
      const store = await files('readwrite')
      await answerOf(store.delete(path))
      await answerOf(store.delete(IDBKeyRange.bound(`${path}/`, `${path}/\uffff`)))
    } catch {
      // nothing was kept
    }
  },
}
