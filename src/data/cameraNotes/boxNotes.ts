// The notes of cameras in files that are made of boxes: films (MP4, MOV) and HEIC or AVIF photos. What goes is overwritten,
// so that everything else stays where the file says it is. Films are large: only the heads of their boxes are read.
import { lettersOf, turnInPlace, viewOf, type Cut } from './photoNotes'

interface Box {
  type: string
  start: number
  /** Where its content begins */
  body: number
  end: number
}

const read = async (file: Blob, from: number, to: number) =>
  new Uint8Array(await file.slice(from, to).arrayBuffer())

/** Ends at the first box that can't be one. */
async function* boxesIn(file: Blob, from: number, to: number): AsyncGenerator<Box> {
  for (let at = from; at + 8 <= to;) {
    const head = await read(file, at, at + 16)
    const size = viewOf(head).getUint32(0)
    const isLong = size === 1
    const body = at + (isLong ? 16 : 8)
    const end = isLong ? at + Number(viewOf(head).getBigUint64(8)) : size ? at + size : to
    if (end < body || end > to) return
    yield { type: lettersOf(head, 4, 8), start: at, body, end }
    at = end
  }
}

const zeros = (from: number, to: number): Cut => ({ from, to, by: new Uint8Array(to - from) })

/** Marks the box as spare room. Zeros alone would be a place, too: one in the sea. */
const spare = ({ start, body, end }: Box): Cut[] => [
  { from: start + 4, to: start + 8, by: Uint8Array.from('free', (letter) => letter.charCodeAt(0)) },
  zeros(body, end),
]

/** The place as phones write it, notes of all kinds, and the film inside a moving photo */
const boxesOfNotes = ['©xyz', 'loci', 'XMP_', 'mpvd']

/** Programs that edit films put their notes into a box of their own, under this number. */
const isXmp = async (file: Blob, { body }: Box): Promise<boolean> =>
  lettersOf(await read(file, body, body + 16), 0, 16) ===
  '\xbe\x7a\xcf\xcb\x97\xa9\x42\xe8\x9c\x71\x99\x94\x91\xe3\xaf\xac'

/** The numbers of the entries that tell the place, of a list that names each */
async function placeKeys(file: Blob, { body, end }: Box): Promise<Set<number>> {
  const found = new Set<number>()
  let number = 0
  for await (const key of boxesIn(file, body + 8, end)) {
    number += 1
    const name = await read(file, key.body, key.end)
    if (/location/i.test(lettersOf(name, 0, 100))) found.add(number)
  }
  return found
}

async function placeValues(file: Blob, { body, end }: Box, names?: Box): Promise<Cut[]> {
  const keys = names && (await placeKeys(file, names))
  const cuts: Cut[] = []
  for await (const { type, body: from, end: to } of boxesIn(file, body, end)) {
    const number = Array.from(type).reduce((sum, letter) => sum * 256 + letter.charCodeAt(0), 0)
    if (!keys?.has(number) && type !== '©xyz') continue
    // Its kind and language stand before each value.
    for await (const value of boxesIn(file, from, to))
      if (value.type === 'data' && value.body + 8 <= value.end) cuts.push(zeros(value.body + 8, value.end))
  }
  return cuts
}

/** By id, which parts of a photo are notes. */
async function noteItems(file: Blob, { body, end }: Box): Promise<Map<number, 'Exif' | 'XMP'>> {
  const found = new Map<number, 'Exif' | 'XMP'>()
  const list = await read(file, body, end) // at once: a large photo has hundreds of parts
  for (let at = list[0] ? 8 : 6; at + 8 <= list.length;) {
    const size = viewOf(list).getUint32(at)
    if (size < 8) break
    const about = list.subarray(at + 8, at + size)
    const isLong = about[0] === 3
    const id = isLong ? viewOf(about).getUint32(4) : viewOf(about).getUint16(4)
    const kind = lettersOf(about, isLong ? 10 : 8, 200)
    if (kind.startsWith('Exif')) found.set(id, 'Exif')
    if (kind.startsWith('mime') && kind.includes('rdf+xml')) found.set(id, 'XMP')
    at += size
  }
  return found
}

/** Where the parts of a photo lie in its file */
function itemPlaces(list: Uint8Array<ArrayBuffer>): { id: number; from: number; to: number }[] {
  const view = viewOf(list)
  let at = 4
  function next(bytes: number): number {
    let value = 0
    for (let left = bytes; left > 0; left--) value = value * 256 + view.getUint8(at++)
    return value
  }
  const version = view.getUint8(0)
  const sizes = next(2)
  const [offsetSize, lengthSize, baseSize, indexSize] = [12, 8, 4, 0].map((shift) => (sizes >> shift) & 15)
  const idSize = version < 2 ? 2 : 4
  const places = []
  for (let items = next(idSize); items > 0; items--) {
    const id = next(idSize)
    const isElsewhere = version > 0 && (next(2) & 15) > 0
    next(2) // which file, if it is another
    const base = next(baseSize!)
    for (let pieces = next(2); pieces > 0; pieces--) {
      if (version > 0) next(indexSize!)
      const from = base + next(offsetSize!)
      const to = from + next(lengthSize!)
      if (!isElsewhere) places.push({ id, from, to })
    }
  }
  return places
}

/** One list names the parts, another tells where they lie. */
async function itemNotes(file: Blob, names: Box, places: Box): Promise<Cut[]> {
  const kinds = await noteItems(file, names)
  const cuts: Cut[] = []
  for (const { id, from, to } of itemPlaces(await read(file, places.body, places.end))) {
    if (!kinds.has(id) || to > file.size || to - from < 4) continue
    // The first four bytes say how many to skip.
    const by = kinds.get(id) === 'Exif' ? turnInPlace(await read(file, from + 4, to)) : undefined
    cuts.push(zeros(from, from + 4), by ? { from: from + 4, to, by } : zeros(from + 4, to))
  }
  return cuts
}

/** In some films the box has a version, in others its content begins at once. */
async function beginningOfMeta(file: Blob, { body }: Box): Promise<number> {
  return lettersOf(await read(file, body, body + 8), 4, 8) === 'hdlr' ? body : body + 4
}

export async function boxNotes(file: Blob, from = 0, to = file.size): Promise<Cut[]> {
  const cuts: Cut[] = []
  const found = new Map<string, Box>()
  for await (const box of boxesIn(file, from, to)) {
    const { type, body, end } = box
    if (type === 'moof') break // A film that was recorded in a browser has one for every moment.
    found.set(type, box)
    if (boxesOfNotes.includes(type) || (type === 'uuid' && (await isXmp(file, box)))) cuts.push(...spare(box))
    if (type === 'meta') cuts.push(...(await boxNotes(file, await beginningOfMeta(file, box), end)))
    if (type === 'moov' || type === 'trak' || type === 'udta') cuts.push(...(await boxNotes(file, body, end)))
  }
  const [keys, values, names, places] = ['keys', 'ilst', 'iinf', 'iloc'].map((type) => found.get(type))
  if (values) cuts.push(...(await placeValues(file, values, keys)))
  if (names && places) cuts.push(...(await itemNotes(file, names, places)))
  return cuts
}
