// The notes of cameras in JPEG, PNG and WebP files. From the first byte on that makes no sense a file stays as it is.

/** Bytes of a file that give way to others, or to none */
export interface Cut {
  from: number
  to: number
  by?: Uint8Array<ArrayBuffer>
}

type Bytes = Uint8Array<ArrayBuffer>

export const viewOf = ({ buffer, byteOffset, byteLength }: Bytes): DataView =>
  new DataView(buffer, byteOffset, byteLength)

export const lettersOf = (bytes: Bytes, from: number, to: number): string =>
  String.fromCharCode(...bytes.subarray(from, to))

const upright = 1

/** How the picture is to be turned before it is shown: a number from 1 to 8 */
function turnOf(exif: Bytes): number {
  const view = viewOf(exif)
  const start = lettersOf(exif, 0, 4) === 'Exif' ? 6 : 0
  try {
    const isLittle = view.getUint16(start) === 0x4949
    const list = start + view.getUint32(start + 4, isLittle)
    const end = list + 2 + 12 * view.getUint16(list, isLittle)
    for (let at = list + 2; at < end; at += 12)
      if (view.getUint16(at, isLittle) === 0x112 && view.getUint16(at + 2, isLittle) === 3) {
        const turn = view.getUint16(at + 8, isLittle)
        return turn <= 8 ? turn : upright
      }
  } catch {
    // It ends too early, and browsers take it for none.
  }
  return upright
}

/** Notes that say only how the picture is turned. */
const turnAlone = (exif: Bytes): Bytes =>
  // prettier-ignore
  Uint8Array.of(
    0x4d, 0x4d, 0, 42, 0, 0, 0, 8, // "MM", and where the list begins
    0, 1, // one entry: the turn, a short number
    1, 0x12, 0, 3, 0, 0, 0, 1, 0, turnOf(exif), 0, 0,
    0, 0, 0, 0, // no other list
  )

/** The same, as long as the notes were: nothing behind them moves. */
export function turnInPlace(exif: Bytes): Bytes {
  const turn = turnAlone(exif)
  const filled = new Uint8Array(exif.length)
  if (turn.length <= exif.length) filled.set(turn)
  return filled
}

const joined = (...parts: ArrayLike<number>[]): Bytes =>
  Uint8Array.from(parts.flatMap((part) => Array.from(part)))
const codes = (letters: string): number[] => Array.from(letters, (letter) => letter.charCodeAt(0))

/** Belongs to the picture: its format, its colour profile, and how its colours are stored. */
const partsOfJpeg: Record<number, string> = { 0xe0: 'JFIF\0', 0xe2: 'ICC_PROFILE\0', 0xee: 'Adobe' }
const isJpegNote = (marker: number, letters: string): boolean =>
  marker === 0xfe || (marker >= 0xe0 && marker <= 0xef && !letters.startsWith(partsOfJpeg[marker] ?? '\0\0'))

/**
 * The next part begins with a marker that is neither a plain 255 nor one of those in the picture's data. Before it may stand
 * more than the data: some programs leave stray bytes between the parts.
 */
function nextPart(bytes: Bytes, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const marker = bytes[at + 1] ?? 0
    if (marker && marker !== 0xff && (marker < 0xd0 || marker > 0xd7)) return at
  }
  return bytes.length
}

export function jpegNotes(bytes: Bytes): Cut[] {
  const cuts: Cut[] = []
  let hasTurn = false
  for (let at = nextPart(bytes, 2); at + 4 <= bytes.length;) {
    const marker = bytes[at + 1]!
    if (marker === 0xd9) {
      // Behind its end follow other pictures of the same moment, or a film, with notes of their own.
      cuts.push({ from: at + 2, to: bytes.length })
      break
    }
    const end = at + 2 + viewOf(bytes).getUint16(at + 2)
    if (end > bytes.length) break
    const next = nextPart(bytes, end)
    const letters = lettersOf(bytes, at + 4, Math.min(at + 16, end))
    if (isJpegNote(marker, letters)) {
      const isExif = marker === 0xe1 && letters.startsWith('Exif\0')
      const turn = isExif && !hasTurn ? turnAlone(bytes.subarray(at + 4, end)) : undefined
      hasTurn ||= isExif // browsers heed the first one
      const by = turn && joined([0xff, 0xe1, 0, turn.length + 8], codes('Exif\0\0'), turn)
      // With the stray bytes behind it: browsers show no picture that begins with some.
      cuts.push({ from: at, to: next, by })
    }
    at = next
  }
  return cuts
}

/** The checksum at the end of each part of a PNG */
function checksum(bytes: Bytes): number[] {
  let sum = -1
  for (const byte of bytes) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  }
  return [24, 16, 8, 0].map((shift) => (~sum >>> shift) & 255)
}

/** Other texts may be what the file is about: some programs keep a whole drawing in them. */
const cameraTexts = /^(XML:com\.adobe\.xmp|Raw profile type |exif:|xmp:)/

export function pngNotes(bytes: Bytes): Cut[] {
  const cuts: Cut[] = []
  for (let at = 8; at + 12 <= bytes.length;) {
    const end = at + 12 + viewOf(bytes).getUint32(at)
    if (end > bytes.length) break
    const type = lettersOf(bytes, at + 4, at + 8)
    if (type === 'eXIf') {
      const turn = turnAlone(bytes.subarray(at + 8, end - 4))
      const content = joined(codes(type), turn)
      cuts.push({ from: at, to: end, by: joined([0, 0, 0, turn.length], content, checksum(content)) })
    } else if (/^(tEXt|zTXt|iTXt)$/.test(type) && cameraTexts.test(lettersOf(bytes, at + 8, at + 28)))
      cuts.push({ from: at, to: end })
    at = end
  }
  return cuts
}

export function webpNotes(bytes: Bytes): Cut[] {
  const cuts: Cut[] = []
  for (let at = 12; at + 8 <= bytes.length;) {
    const from = at + 8
    const to = from + viewOf(bytes).getUint32(at + 4, true)
    if (to > bytes.length) break
    const type = lettersOf(bytes, at, at + 4)
    if (type === 'EXIF') cuts.push({ from, to, by: turnInPlace(bytes.subarray(from, to)) })
    if (type === 'XMP ') cuts.push({ from, to, by: new Uint8Array(to - from) })
    at = to + (to % 2)
  }
  return cuts
}
