/*
 * Builds tiny files out of strings in which one character stands for one byte, sends them through
 * withoutCameraNotes and compares the result byte by byte. The small builders nest: numbers go
 * into segments, chunks or boxes, and these into whole files that hold a place next to things that
 * must survive. The first table gives the exact bytes that should remain, the second lists input
 * that must come back untouched. Lengths and offsets are computed from the content, so a sample
 * can change without breaking its own structure.
 */
import { expect, it } from 'vitest'
import { withoutCameraNotes } from './withoutCameraNotes'

const letters = (...codes: number[]) => String.fromCharCode(...codes)
const short = (value: number) => letters(value >> 8, value & 255)
const long = (value: number) => short(value >>> 16) + short(value & 0xffff)
/**
 * Makes a big-endian number little-endian, as the notes that begin with "II" and the sizes in a
 * WebP need it.
 */
const turned = (text: string) => [...text].reverse().join('')

const home = '+53.9022+027.5618/'
/**
 * Exactly as long as the place, because films and WebP files are overwritten and must not change
 * their length.
 */
const nowhere = '\0'.repeat(home.length)

/** Two entries, the turn and the way to the place, as phones write them */
const exif =
  `II*\0${turned(long(8))}${turned(short(2))}` +
  `${turned(short(0x112))}${turned(short(3))}${turned(long(1))}${letters(6)}\0\0\0` +
  `${turned(short(0x8825))}${turned(short(4))}${turned(long(1))}${turned(long(38))}${long(0)}${home}`
/**
 * What is left of the notes above: 8 + 2 + 12 + 4 = 26 bytes, big-endian whatever the order was
 * before, with the turn 6 as the only entry.
 */
const turn = `MM\0*${long(8)}${short(1)}${short(0x112)}${short(3)}${long(1)}${short(6)}${short(0)}${long(0)}`

/**
 * The length counts its own two bytes but not the marker: "scan" is stored with 6.
 */
const segment = (marker: number, content: string) =>
  letters(255, marker) + short(content.length + 2) + content
/**
 * All of this must survive. The pairs ff 00, ff d0 and ff ff in the data begin no new part, and
 * the ff d9 inside the table is not the end of the picture, since the search goes on only behind a
 * whole segment.
 */
const picture =
  segment(0xe2, 'ICC_PROFILE\0colours') +
  segment(0xee, 'Adobe\0') +
  segment(0xda, 'scan') +
  'data\xff\0\xff\xd0\xff\xff' +
  segment(0xc4, 'table\xff\xd9') +
  segment(0xda, 'scan') +
  'data\xff\xd9'
const start = `\xff\xd8${segment(0xe0, 'JFIF\0')}`
const notes =
  segment(0xe1, `http://ns.adobe.com/xap/1.0/\0${home}`) + segment(0xed, home) + segment(0xfe, home)
/**
 * The MPF part has the same marker as the colour profile in the picture, so only its first letters
 * show that it has to go.
 */
const jpeg = start + segment(0xe1, `Exif\0\0${exif}`) + notes + segment(0xe2, `MPF\0${home}`) + picture

/**
 * The length covers the content alone. The sum may be a dummy, as parts that stay are copied
 * without checking it.
 */
const chunk = (type: string, content: string, sum = 'sum.') => long(content.length) + type + content + sum
const png = (inside: string) => `\x89PNG\r\n\x1a\n${inside}${chunk('IDAT', 'data')}${chunk('IEND', '')}`
const drawing = chunk('tEXt', 'drawing\0lines')

const riff = (type: string, content: string) => type + turned(long(content.length)) + content
/**
 * "odd" has three bytes, so a filling byte must follow before the next part can begin at an even
 * position.
 */
const webp = (exif: string, xmp: string) =>
  riff('RIFF', `WEBP${riff('VP8 ', 'odd')}\0${riff('EXIF', exif)}${riff('XMP ', xmp)}`)

const box = (type: string, ...content: string[]) => {
  const inside = content.join('')
  return long(inside.length + 8) + type + inside
}
const key = (name: string) => box('mdta', `com.apple.quicktime.${name}`)
/**
 * The type of the box is the number of its key, not letters. The eight bytes before the text are
 * its kind and language and stay as they are.
 */
const value = (number: number, text: string) => box(long(number), box('data', long(1), long(0), text))
/**
 * The size 1 announces a long size behind the type: 20 = 4 + 4 + 8 + 4. The four zeros that close
 * "udta" are too few for a box and end the walk there. This "meta" has no version, unlike the one
 * in the photo below.
 */
const film = (place: string, [xyz, loci]: [string, string]) =>
  box('ftyp', 'qt  ') +
  `${long(1)}mdat${long(0)}${long(20)}film` +
  box(
    'moov',
    box('trak', box('udta', box(xyz, place))),
    box('udta', box(loci, place), box('name', 'Holidays'), long(0)),
    box(
      'meta',
      box('hdlr', 'mdta'),
      box('keys', long(0), long(2), key('make'), key('location.ISO6709')),
      box('ilst', value(1, 'Phone'), value(2, place)),
    ),
  ) +
  box('moof')

const heic = (notes: string) => {
  const item = box('infe', letters(2), '\0\0\0', short(7), short(0), 'Exif\0')
  // 0x4400 means four bytes each for offset and length, and none for a base or an index.
  const list = (from: number) =>
    box(
      'iloc',
      long(0),
      short(0x4400),
      short(1),
      short(7),
      short(0),
      short(1),
      long(from),
      long(notes.length),
    )
  // The eight zeros behind the item read as an entry of size 0, which has to end the list instead
  // of being read forever.
  const photo = (from: number) =>
    box('ftyp', 'heic') +
    box(
      'meta',
      long(0),
      box('hdlr', 'pict'),
      list(from),
      box('iinf', long(0), short(1), item, long(0), long(0)),
    )
  // The offset takes four bytes whatever its value, so a first pass with 0 gives the right length:
  // 109, plus 8 for the head of "mdat", puts the notes at 117.
  return photo(photo(0).length + 8) + box('mdat', notes, 'picture')
}

const fileOf = (content: string) =>
  new File([Uint8Array.from(content, (letter) => letter.charCodeAt(0))], 'a.b', {
    type: 'c/d',
    lastModified: 5,
  })
const contentOf = async (file: Blob) => letters(...new Uint8Array(await file.arrayBuffer()))

// The PNG's new part needs a real checksum, as its content has changed. In the JPEG with stray
// bytes, those behind a removed part go with it, while those behind the part that stays remain.
it.each([
  ['a JPEG', jpeg, start + segment(0xe1, `Exif\0\0${turn}`) + picture],
  [
    'a JPEG with stray bytes between its parts',
    `\xff\xd8${notes}\0${start.slice(2)}\0\xff${notes}${picture}`,
    `${start}\0\xff${picture}`,
  ],
  ['a JPEG with a film behind it', `${start}${picture}${film(home, ['©xyz', 'loci'])}`, start + picture],
  ['a JPEG that is cut short', `${start}${notes}${picture.slice(0, -9)}`, start + picture.slice(0, -9)],
  [
    'a PNG',
    png(chunk('eXIf', exif) + drawing + chunk('iTXt', `XML:com.adobe.xmp\0${home}`)),
    png(chunk('eXIf', turn, '\xd6gKi') + drawing),
  ],
  ['a WebP', webp(exif, home), webp(turn.padEnd(exif.length, '\0'), nowhere)],
  ['a film', film(home, ['©xyz', 'loci']), film(nowhere, ['free', 'free'])],
  ['a HEIC', heic(`${long(6)}Exif\0\0${exif}`), heic(long(0) + turn.padEnd(exif.length + 6, '\0'))],
])('takes the place out of %s and leaves the rest', async (_, content, rest) => {
  const file = await withoutCameraNotes(fileOf(content))
  expect(await contentOf(file)).toBe(rest)
  expect(file).toMatchObject({ name: 'a.b', type: 'c/d', lastModified: 5 })
})

// Either there is nothing to cut, or the structure breaks off before the first cut. In the last
// case reading the long size throws, which also counts as no notes.
it.each([
  ['nothing', ''],
  ['a text', `I live at ${home}`],
  ['a JPEG without notes', start + picture],
  ['a JPEG that ends within its notes', jpeg.slice(0, 60)],
  ['a PNG that ends within its notes', png(chunk('eXIf', exif)).slice(0, 60)],
  ['a film whose last box has no end', box('ftyp', 'qt  ') + `${long(0)}mdat${home}`],
  [
    'a film with a box that is too long',
    box('ftyp', 'qt  ') + `${long(99)}moov${box('udta', box('loci', home))}`,
  ],
  ['a film with a box that is too short', box('ftyp', 'qt  ') + `${long(7)}moov${box('udta', '')}`],
  ['a film that ends within the size of a box', `${box('ftyp', 'qt  ')}${long(1)}moov`],
])('passes on %s as it is', async (_, content) => {
  const file = fileOf(content)
  // Compares identity, not content: callers get the very same object back when nothing was cut.
  expect(await withoutCameraNotes(file)).toBe(file)
})
