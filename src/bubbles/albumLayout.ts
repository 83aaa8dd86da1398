// How the pictures and videos of one message stand together.
import type { CSSProperties } from 'vue'

export const mostTiles = 9

interface Album {
  /** In px, where there is room for it */
  size: [width: number, height: number]
  columns: string
  rows: string
  /** Columns and rows that the first tiles take, where it is more than one */
  spans?: [columns: number, rows: number][]
}

const albums: Record<number, Album> = {
  2: { size: [294, 240], columns: '1fr 1fr', rows: '1fr' },
  3: { size: [280, 280], columns: '2fr 1fr', rows: '1fr 1fr', spans: [[1, 2]] },
  4: { size: [280, 280], columns: '1fr 1fr', rows: '1fr 1fr' },
  5: {
    size: [280, 303],
    columns: 'repeat(6, 1fr)',
    rows: '209fr 92fr',
    spans: [...Array<[number, number]>(2).fill([3, 1]), ...Array<[number, number]>(3).fill([2, 1])],
  },
  6: { size: [280, 186], columns: 'repeat(3, 1fr)', rows: '1fr 1fr' },
  7: { size: [280, 328], columns: 'repeat(3, 1fr)', rows: '140fr 92fr 92fr', spans: [[3, 1]] },
  8: { size: [278, 138], columns: 'repeat(4, 1fr)', rows: '1fr 1fr' },
  9: { size: [280, 280], columns: 'repeat(3, 1fr)', rows: 'repeat(3, 1fr)' },
}

const widest = 280
const tallest = 360
const lowest = 96

/** The size of a picture that stands alone: whole, unless it is very long. */
export function fitMediaSize(
  width: number | undefined,
  height: number | undefined,
  usualRatio: number,
): [width: number, height: number] {
  const ratio = width && height ? width / height : usualRatio
  const fittedHeight = Math.min(widest / ratio, tallest)
  return [Math.round(fittedHeight * ratio), Math.max(lowest, Math.round(fittedHeight))]
}

const box = ([width, height]: [number, number]): CSSProperties => ({
  width: `${width}px`,
  aspectRatio: `${width} / ${height}`,
})

/** `alone` is the size of the only tile. What stands below it keeps to its width and needs at least `room`. */
export function albumStyle(count: number, alone: [number, number], room = 0): CSSProperties {
  const album = albums[count]
  if (!album) return box([Math.max(alone[0], room), alone[1]])
  return { ...box(album.size), gridTemplateColumns: album.columns, gridTemplateRows: album.rows }
}

export function tileStyle(count: number, index: number): CSSProperties | undefined {
  const span = albums[count]?.spans?.[index]
  return span && { gridColumn: `span ${span[0]}`, gridRow: `span ${span[1]}` }
}
