// The files that the seeded people have sent, and their pictures. Media ids are their names.
import { readFileSync } from 'node:fs'
import type { Media } from '../media'
import { drawings } from './portraits'
import { stickerMediaId, stickerPacks, stickerSize } from './stickers'
import { voiceWav } from './voice'

/** Made at the first reading and kept: each new world shows the same files. */
function once(make: () => Buffer): () => Buffer {
  // Null means not made yet. Each call of once has its own variable, so files do not share bytes.
  let bytes: Buffer | null = null
  // make runs at the first read and later reads get the very same Buffer, so a reader that wrote
  // into it would change the file for everybody. If make throws, nothing is kept and the next read
  // tries again.
  return () => (bytes ??= make())
}

/**
 * Nothing is read or drawn when an entry is created, so a picture missing from the disk shows up
 * only at its first read. Without a size the spread adds nothing, and width and height are absent
 * instead of zero.
 */
const seeded = (id: string, fileName: string, mimeType: string, make: () => Buffer, size = {}): Media => ({
  id,
  ownerId: '',
  fileName,
  mimeType,
  read: once(make),
  ...size,
})

/**
 * Resolved from this module's own place, so the folder in which the process was started does not
 * matter.
 */
const picture = (name: string) => readFileSync(new URL(`../pictures/${name}`, import.meta.url))

/**
 * One name gives both the id and the file: river becomes photo-river and river.jpg. The size is
 * stated by hand and not measured, so it has to be changed along with the picture.
 */
const photo = (name: string, width: number, height: number) =>
  seeded(`photo-${name}`, `${name}.jpg`, 'image/jpeg', () => picture(`${name}.jpg`), {
    width,
    height,
  })

/**
 * The id is what a line's voice detail is turned into: voice 6 looks for voice-6. A new length in
 * the lines therefore needs its own entry in the list below. The sound is generated when first
 * read.
 */
const voice = (seconds: number) =>
  seeded(`voice-${seconds}`, 'voice.wav', 'audio/wav', () => voiceWav(seconds))

/**
 * Buffer.from encodes the string as UTF-8, so Cyrillic text keeps its letters.
 */
const textFile = (id: string, fileName: string, content: string) =>
  seeded(id, fileName, 'text/plain', () => Buffer.from(content))

/**
 * The text begins right after the backtick and stays unindented, because line breaks and leading
 * spaces here become part of the file.
 */
const packingList = `ОЗЕРО, СУББОТА

Палатка (моя, трёхместная, почти без дырок)
Спальники: каждый свой
Котелок, ложки, кружки
Гречка, лук, чай, чай, ещё чай
Спички в сухом месте. В СУХОМ.
Тёплые носки: две пары, одна всё равно промокнет
Дождевик, даже если обещают солнце
Гитара (по желанию соседей)
`

const catRules = `LOOKING AFTER BISCUIT

1. Breakfast at 7. He will say it is at 5. It is at 7.
2. The blue bowl is for water, the green bowl is for staring at.
3. One window may be open. He may sit in it. He may not discuss it with the pigeons.
4. If he brings you a sock, say thank you.
5. Vet: number is on the fridge. So is the number of the good pizza place.
`

/**
 * Lines, icons and thumbnails refer to these entries by id, so ids must be unique and renaming one
 * means changing its users. Drawings become picture-anna, picture-telescope and so on, with the
 * 480 by 480 size that their SVG source declares. The river film uses photo-river as its
 * thumbnail, and circle-hello relies on the poster entry after it. The list is built once when the
 * module loads, so the bytes kept by once are shared by whoever uses it.
 */
export const seededMedia: Media[] = [
  ...Object.entries(drawings).map(([name, source]) =>
    seeded(`picture-${name}`, `${name}.svg`, 'image/svg+xml', () => Buffer.from(source), {
      width: 480,
      height: 480,
    }),
  ),
  ...['stork', 'aurora', 'box', 'tram', 'tea', 'balloons', 'boat', 'lighthouse'].map((name) =>
    photo(name, 1080, 1920),
  ),
  photo('river', 540, 960),
  {
    ...seeded('film-river', 'river.webm', 'video/webm', () => picture('river.webm')),
    width: 540,
    height: 960,
    thumbnailId: 'photo-river',
  },
  photo('lake', 1200, 800),
  photo('forest', 900, 1200),
  photo('city', 1200, 800),
  photo('cat', 960, 960),
  photo('pie', 960, 960),
  photo('market', 1200, 900),
  photo('bicycle', 1200, 800),
  photo('bridge', 1200, 800),
  photo('stars', 900, 1200),
  photo('soup', 960, 960),
  photo('hedgehog', 960, 1200),
  photo('rain', 960, 960),
  photo('sunflowers', 900, 1200),
  photo('milkyway', 1200, 800),
  photo('yard', 1200, 800),
  seeded('circle-hello', 'circle.webm', 'video/webm', () => picture('hello.webm'), {
    width: 320,
    height: 320,
  }),
  seeded('circle-hello-poster', 'hello.jpg', 'image/jpeg', () => picture('hello.jpg'), {
    width: 320,
    height: 320,
  }),
  voice(6),
  voice(9),
  voice(14),
  ...stickerPacks.flatMap(({ stickers }, pack) =>
    stickers.map(({ drawing }, index) => {
      // The id is made from the positions of the pack and the sticker, not from the drawing.
      // Moving or inserting one can therefore make an existing id show another picture.
      const id = stickerMediaId(pack, index)
      const size = { width: stickerSize, height: stickerSize }
      // The id names the file too, and the SVG source becomes bytes only at the first read.
      return seeded(id, `${id}.svg`, 'image/svg+xml', () => Buffer.from(drawing), size)
    }),
  ),
  textFile('packing-list', 'Список вещей.txt', packingList),
  textFile('cat-rules', 'Looking after Biscuit.txt', catRules),
]
