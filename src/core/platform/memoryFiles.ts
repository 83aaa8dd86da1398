// For tests: the phone's folder, kept in memory.
import type { FileStore } from './fileStore'

export interface MemoryFiles extends FileStore {
  files: Map<string, Blob>
}

export function memoryFiles(): MemoryFiles {
  const files = new Map<string, Blob>()
  return {
    files,
    async write(path, content) {
      files.set(path, content)
    },
    // An empty Blob is still an object, so an empty file can be read; only a missing one throws.
    async read(path) {
      const content = files.get(path)
      if (!content) throw new Error(`Not readable: ${path}`)
      return content
    },
    // An empty file gets null, as a missing one does.
    async addressOf(path) {
      return files.get(path)?.size ? `https://localhost/_capacitor_file_/data/${path}` : null
    },
    // Removing "a" takes "a" and "a/b", but leaves "ab".
    async remove(path) {
      for (const name of files.keys()) if (name === path || name.startsWith(`${path}/`)) files.delete(name)
    },
  }
}
