// Every chat has a pattern of doodles of its own: drawn from a seed, it is the same on all days and devices, and nothing is
// stored or downloaded for it. Whatever changes the order of the random draws below changes every pattern.
import type { CSSProperties } from 'vue'
import { doodleIcons, type DoodleElement, type DoodleIcon } from './doodleIcons'

const tileSize = 200
const tileCells = 5 // in a row and in a column

const banner = { width: 220, height: 76, columns: 5, rows: 2 }
const bannerCell = { width: banner.width / banner.columns, height: banner.height / banner.rows }
const bannerGap = 3
/** What a turned doodle takes up of its size */
const bannerExtent = 1.28

type Random = () => number

/** Numbers from 0 up to 1, always the same for a seed. */
function randomFrom(seed: string): Random {
  let state = 0x811c9dc5
  for (let index = 0; index < seed.length; index += 1)
    state = Math.imul(state ^ seed.charCodeAt(index), 0x01000193)
  state ||= 1 // zero would stay zero
  return () => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    return (state >>> 0) / 2 ** 32
  }
}

const pick = <T>(items: readonly T[], random: Random): T => items[Math.floor(random() * items.length)]!

function pickIcons(random: Random, atLeast: number): DoodleIcon[] {
  const count = atLeast + Math.floor(random() * 3)
  const left = [...doodleIcons]
  return Array.from({ length: count }, () => left.splice(Math.floor(random() * left.length), 1)[0]!)
}

const round = (value: number): number => Math.round(value * 100) / 100

const drawElement = ([name, attributes]: DoodleElement): string =>
  `<${name} ${Object.entries(attributes)
    .map(([key, value]) => `${key}="${value}"`)
    .join(' ')}/>`

function drawDoodle(icon: DoodleIcon, x: number, y: number, size: number, rotation: number): string {
  const [left, top, middle] = [x - size / 2, y - size / 2, size / 2].map(round)
  const transform = `translate(${left} ${top}) rotate(${round(rotation)} ${middle} ${middle}) scale(${round(size / 24)})`
  return `<g transform="${transform}">${icon.map(drawElement).join('')}</g>`
}

function backgroundImage(
  width: number,
  height: number,
  stroke: string,
  strokeWidth: number,
  doodles: string[],
) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" fill="none" stroke="${stroke}" stroke-width="${strokeWidth}" stroke-linecap="round" stroke-linejoin="round">${doodles.join('')}</svg>`
  return `url("data:image/svg+xml;utf8,${encodeURIComponent(svg)}")`
}

function drawTile(random: Random, isDark: boolean): string {
  const icons = pickIcons(random, 6)
  const cell = tileSize / tileCells
  const cells = Array.from({ length: tileCells ** 2 }, (_, index) => index)
  for (let last = cells.length - 1; last > 0; last -= 1) {
    const other = Math.floor(random() * (last + 1))
    ;[cells[last], cells[other]] = [cells[other]!, cells[last]!]
  }
  const doodles = cells.slice(0, 19 + Math.floor(random() * 4)).map((index) => {
    const size = 16 + random() * 12
    const x = ((index % tileCells) + 0.2 + random() * 0.6) * cell
    const y = (Math.floor(index / tileCells) + 0.2 + random() * 0.6) * cell
    const rotation = -35 + random() * 70
    return drawDoodle(pick(icons, random), x, y, size, rotation)
  })
  const stroke = isDark ? 'rgba(255,255,255,0.08)' : 'rgba(76,44,150,0.12)'
  return backgroundImage(tileSize, tileSize, stroke, 1.7, doodles)
}

/** Grows denser and larger to the right, away from the text that lies over it. */
function drawBanner(random: Random, isDark: boolean): string {
  const icons = pickIcons(random, 5)
  const { width, height } = bannerCell
  const largest = (Math.min(width, height) - bannerGap) / bannerExtent
  const doodles: string[] = []
  for (let row = 0; row < banner.rows; row += 1)
    for (let column = 0; column < banner.columns; column += 1) {
      const across = (column + 0.5) / banner.columns
      if (random() > 0.3 + across * 0.65) continue
      const size = Math.min(11 + across * 22, largest)
      const room = (side: number) => Math.max(0, side - size * bannerExtent - bannerGap)
      const x = (column + 0.5) * width + (random() - 0.5) * room(width)
      const y = (row + 0.5) * height + (random() - 0.5) * room(height)
      const rotation = -18 + random() * 36
      doodles.push(drawDoodle(pick(icons, random), x, y, size, rotation))
    }
  const stroke = isDark ? 'rgba(255,255,255,0.20)' : 'rgba(76,44,150,0.22)'
  return backgroundImage(banner.width, banner.height, stroke, 1.6, doodles)
}

/** Lists ask for it with every redraw: each picture is drawn once. */
function remember(draw: (random: Random, isDark: boolean) => string) {
  const drawn = new Map<string, string>()
  return (seed: string, isDark: boolean): string => {
    const key = `${isDark ? 'd' : 'l'}:${seed}`
    const image = drawn.get(key) ?? draw(randomFrom(seed || 'parlivo'), isDark)
    drawn.set(key, image)
    return image
  }
}

export const doodleWallpaperTile = remember(drawTile)
export const doodleBannerImage = remember(drawBanner)

/** What decides the pattern of a chat, in the list as behind its messages. */
export const doodleSeed = (conversationId: number, peerUserId: string | null | undefined): string =>
  peerUserId ?? `conversation:${conversationId}`

/** For behind the messages. */
export const doodleWallpaperStyle = (seed: string, isDark: boolean): CSSProperties => ({
  backgroundImage: doodleWallpaperTile(seed, isDark),
  backgroundSize: `${tileSize}px ${tileSize}px`,
  backgroundPosition: '0 0',
  backgroundRepeat: 'repeat',
})

/** For the row in the chat list. */
export const doodleBannerStyle = (seed: string, isDark: boolean): CSSProperties => ({
  backgroundImage: doodleBannerImage(seed, isDark),
  backgroundSize: '100% 100%',
  backgroundPosition: 'center',
  backgroundRepeat: 'no-repeat',
})
