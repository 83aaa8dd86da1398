// What a camera writes into a photo or a film beside the picture: above all where it was taken, which is often somebody's
// home. It stays on the device. How a photo is turned and its colours stay in the file, and nothing is encoded anew.
import { boxNotes } from './boxNotes'
import { jpegNotes, lettersOf, pngNotes, webpNotes, type Cut } from './photoNotes'

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer())

async function notesIn(file: Blob): Promise<Cut[]> {
  const beginning = lettersOf(await bytesOf(file.slice(0, 12)), 0, 12)
  if (beginning.startsWith('\xff\xd8\xff')) return jpegNotes(await bytesOf(file))
  if (beginning.startsWith('\x89PNG')) return pngNotes(await bytesOf(file))
  if (/^RIFF[^]{4}WEBP/.test(beginning)) return webpNotes(await bytesOf(file))
  if (/^[^]{4}(ftyp|moov|mdat|wide|free|skip)/.test(beginning)) return boxNotes(file)
  return []
}

/** The same object when it has none. What can't be read or understood is left to the service. */
export async function withoutCameraNotes(file: Blob): Promise<Blob> {
  const cuts = await notesIn(file).catch(() => [])
  if (!cuts.length) return file
  const parts: BlobPart[] = []
  let at = 0
  for (const { from, to, by } of cuts.sort((one, other) => one.from - other.from)) {
    if (from < at) continue // told twice
    parts.push(file.slice(at, from), by ?? '')
    at = to
  }
  parts.push(file.slice(at))
  const { type } = file
  return file instanceof File
    ? new File(parts, file.name, { type, lastModified: file.lastModified })
    : new Blob(parts, { type })
}
