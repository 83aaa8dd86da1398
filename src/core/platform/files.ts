// The app's own folder on a phone: unsent media, and copies of what was downloaded. A browser keeps unsent media only;
// whoever finds no folder here does without.
import { Capacitor } from '@capacitor/core'
import { base64Of } from './base64'
import { browserFiles } from './browserFiles'
import { isPhone } from './device'
import type { FileStore } from './fileStore'

const load = () => import('@capacitor/filesystem')

/** Files cross the bridge as text. One text of a whole video would take 350 MB; whole triples of bytes can be joined. */
const pieceBytes = 3 * 256 * 1024

/** iOS gives sound and video no status; what is missing fails there. */
async function fetchFile(address: string): Promise<Blob> {
  const answer = await fetch(address)
  if (answer.status >= 400) throw new Error(`Not readable: ${address}`)
  return answer.blob()
}

const phoneFiles: FileStore = {
  async write(path, content) {
    const { Directory, Filesystem } = await load()
    for (let start = 0; start === 0 || start < content.size; start += pieceBytes) {
      const data = await base64Of(content.slice(start, start + pieceBytes))
      const piece = { path, data, directory: Directory.Data }
      if (start) await Filesystem.appendFile(piece)
      else await Filesystem.writeFile({ ...piece, recursive: true })
    }
  },

  async read(path) {
    const address = await phoneFiles.addressOf(path)
    if (!address) throw new Error(`Not readable: ${path}`)
    return fetchFile(address)
  },

  async addressOf(path) {
    const { Directory, Filesystem } = await load()
    try {
      const { size, uri } = await Filesystem.stat({ path, directory: Directory.Data })
      return size > 0 ? Capacitor.convertFileSrc(uri) : null
    } catch {
      return null
    }
  },

  async remove(path) {
    const { Directory, Filesystem } = await load()
    const place = { path, directory: Directory.Data }
    try {
      const { type } = await Filesystem.stat(place)
      if (type === 'directory') await Filesystem.rmdir({ ...place, recursive: true })
      else await Filesystem.deleteFile(place)
    } catch {
      // gone already, or to be removed with its folder when the user leaves
    }
  },
}

let files: FileStore | null = isPhone() ? phoneFiles : null

export const deviceFiles = (): FileStore | null => files

/** Where unsent files wait; nothing where they are lost with the page. */
export const outboxFiles = (): FileStore | null =>
  files ?? (typeof indexedDB === 'undefined' ? null : browserFiles)

/** Lets tests follow the phone's rules without one. */
export const provideDeviceFiles = (store: FileStore | null): void => void (files = store)

/** How the page reads a file of the phone. */
export const nativeFileAddress = (path: string): string => Capacitor.convertFileSrc(path)

/** A file anywhere on the phone, by the path that another app or a plugin of ours gives. */
export const readNativeFile = (path: string): Promise<Blob> => fetchFile(nativeFileAddress(path))
