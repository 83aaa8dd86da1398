import { canvasScale, createSurface } from '@/core/ui/canvas'
import type { Crop } from './crop'
import { filterPixels, filterText, type Filter } from './filters'
import type { Size } from '../viewer/zoom'

/** Mirrored as it was taken, then turned. */
export interface Turn {
  degrees: number
  isMirrored: boolean
}

export interface PhotoEdit extends Turn {
  crop: Crop
  filters: readonly Filter[]
}

/** Left and right change places as they are seen, however the photo was turned before. */
export const flipped = ({ degrees, isMirrored }: Turn): Turn => ({
  degrees: (360 - degrees) % 360,
  isMirrored: !isMirrored,
})

export const turnedSize = (photo: HTMLImageElement, { degrees }: Turn): Size =>
  degrees % 180 === 0
    ? { width: photo.naturalWidth, height: photo.naturalHeight }
    : { width: photo.naturalHeight, height: photo.naturalWidth }

/** Draws the turned photo in the given size; `left` and `top` of it lie beyond the canvas. */
export function drawPhoto(
  surface: Pick<CanvasRenderingContext2D, 'translate' | 'rotate' | 'scale' | 'drawImage'>,
  photo: HTMLImageElement,
  { degrees, isMirrored }: Turn,
  { width, height }: Size,
  left = 0,
  top = 0,
): void {
  const [photoWidth, photoHeight] = degrees % 180 === 0 ? [width, height] : [height, width]
  surface.translate(width / 2 - left, height / 2 - top)
  surface.rotate((degrees * Math.PI) / 180)
  if (isMirrored) surface.scale(-1, 1)
  surface.drawImage(photo, -photoWidth / 2, -photoHeight / 2, photoWidth, photoHeight)
}

/** In the photo's own resolution if the device can draw on so large a canvas. */
function createPhotoSurface(width: number, height: number): CanvasRenderingContext2D {
  const surface = createSurface(width, height)
  const [, , , opacity] = surface.getImageData(0, 0, 1, 1).data
  if (opacity) return surface
  const scale = canvasScale(width, height)
  const smaller = createSurface(width * scale, height * scale)
  smaller.scale(scale, scale)
  return smaller
}

/** Some web views know the property and do nothing with it. */
function canFilter(): boolean {
  const surface = createSurface(1, 1)
  surface.filter = 'brightness(0)'
  surface.fillStyle = 'white'
  surface.fillRect(0, 0, 1, 1)
  return surface.getImageData(0, 0, 1, 1).data[0] === 0
}

const rowsAtOnce = 256

/** In strips: a whole photo would take its size in memory twice, and the page would stand still meanwhile. */
async function filterByHand(surface: CanvasRenderingContext2D, filters: readonly Filter[]): Promise<void> {
  const { width, height } = surface.canvas
  for (let top = 0; top < height; top += rowsAtOnce) {
    const strip = surface.getImageData(0, top, width, Math.min(rowsAtOnce, height - top))
    filterPixels(strip.data, filters)
    surface.putImageData(strip, 0, top)
    await new Promise((resolve) => setTimeout(resolve))
  }
}

/** Of the photo with its ground: one that shines through would make other colours than on screen. */
async function filterAll(surface: CanvasRenderingContext2D, filters: readonly Filter[]): Promise<void> {
  if (!canFilter()) return filterByHand(surface, filters)
  surface.resetTransform()
  surface.globalCompositeOperation = 'copy'
  surface.filter = filterText(filters)
  surface.drawImage(surface.canvas, 0, 0)
}

/** The finished photo. */
export async function renderPhoto(photo: HTMLImageElement, edit: PhotoEdit): Promise<Blob> {
  const { crop, filters } = edit
  const whole = turnedSize(photo, edit)
  const width = Math.max(1, Math.round(crop.width * whole.width))
  const height = Math.max(1, Math.round(crop.height * whole.height))
  const left = Math.min(Math.round(crop.x * whole.width), whole.width - width)
  const top = Math.min(Math.round(crop.y * whole.height), whole.height - height)

  const surface = createPhotoSurface(width, height)
  drawPhoto(surface, photo, edit, whole, left, top)
  if (filters.length) await filterAll(surface, filters)

  const jpeg = await new Promise<Blob | null>((resolve) => surface.canvas.toBlob(resolve, 'image/jpeg', 0.92))
  if (!jpeg) throw new Error('toBlob failed')
  return jpeg
}

/** The photo's middle as a small square picture. */
export function thumbnailOf(photo: HTMLImageElement): string {
  const side = Math.min(photo.naturalWidth, photo.naturalHeight)
  const left = (photo.naturalWidth - side) / 2
  const top = (photo.naturalHeight - side) / 2
  const surface = createSurface(120, 120)
  surface.drawImage(photo, left, top, side, side, 0, 0, 120, 120)
  return surface.canvas.toDataURL('image/jpeg', 0.8)
}
