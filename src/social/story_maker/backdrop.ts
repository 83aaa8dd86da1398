// The photo itself, large and blurred, behind the photo. What is blurred is a small copy: drawn large again it looks the
// same, a whole photo would take a phone a second, and the canvas of an iPhone has no filters at all.
import type { Size } from './storyEdits'

/** Three means over so many pixels to each side blur like a bell curve of this width. */
const reach = 4
const spread = 4.5

/** Each pixel becomes the mean of its row's or column's neighbours; at the edges the last one counts again. */
function smear(
  from: Uint8ClampedArray,
  to: Uint8ClampedArray,
  length: number,
  lines: number,
  alongRow: boolean,
) {
  const step = alongRow ? 4 : lines * 4
  const nextLine = alongRow ? length * 4 : 4
  for (let line = 0; line < lines; line += 1)
    for (let channel = 0; channel < 3; channel += 1) {
      const start = line * nextLine + channel
      const at = (place: number) => from[start + Math.min(Math.max(place, 0), length - 1) * step]!
      let sum = 0
      for (let place = -reach; place <= reach; place += 1) sum += at(place)
      for (let place = 0; place < length; place += 1) {
        to[start + place * step] = sum / (2 * reach + 1)
        sum += at(place + reach + 1) - at(place - reach)
      }
    }
}

/** Makes the canvas a small blurred picture of what covers the area; `blur` is in the area's pixels. */
export function paintBackdrop(
  canvas: HTMLCanvasElement,
  photo: HTMLImageElement,
  area: Size,
  blur: number,
): void {
  const width = (canvas.width = Math.max(1, Math.round((area.width * spread) / blur)))
  const height = (canvas.height = Math.max(1, Math.round((area.height * spread) / blur)))
  const surface = canvas.getContext('2d', { willReadFrequently: true })
  if (!surface) throw new Error('no canvas')
  const cover = Math.max(width / photo.naturalWidth, height / photo.naturalHeight)
  const [coverWidth, coverHeight] = [photo.naturalWidth * cover, photo.naturalHeight * cover]
  surface.imageSmoothingQuality = 'high'
  surface.fillRect(0, 0, width, height) // under a picture with holes
  surface.drawImage(photo, (width - coverWidth) / 2, (height - coverHeight) / 2, coverWidth, coverHeight)
  const picture = surface.getImageData(0, 0, width, height)
  const other = picture.data.slice()
  for (let time = 0; time < 3; time += 1) {
    smear(picture.data, other, width, height, true)
    smear(other, picture.data, height, width, false)
  }
  surface.putImageData(picture, 0, 0)
}
