// The edited photo as the picture that is published.
import { paintBackdrop } from './backdrop'
import { drawStroke } from './drawStrokes'
import { storySize, textFont, textShare, type StoryEdits, type StoryText } from './storyEdits'

/** Enlarged a little, a photo in the story's own shape shows nothing behind its edges. */
const photoScale = 1.05
/**
 * In pixels of the published picture. The backdrop's own canvas thus becomes 1080 * 4.5 / 48,
 * rounded 101, by 180 pixels.
 */
const backdropBlur = 48

/**
 * Waits for the decoding, since the natural size is needed for every measure below and an
 * unfinished picture would not be drawn.
 */
async function load(address: string): Promise<HTMLImageElement> {
  const photo = new Image()
  photo.src = address
  try {
    await photo.decode()
  } catch {
    throw new Error('bake: image load failed')
  }
  return photo
}

interface Standing {
  x: number
  y: number
  degrees: number
}

/**
 * x and y are shares of the story and mean the photo's middle. Moving the origin there before
 * turning makes the photo turn round itself, and restoring keeps the turn away from whatever is
 * drawn next.
 */
function drawTurned(
  surface: CanvasRenderingContext2D,
  photo: HTMLImageElement,
  width: number,
  { x, y, degrees }: Standing,
) {
  const height = (width * photo.naturalHeight) / photo.naturalWidth
  surface.save()
  surface.translate(x * storySize.width, y * storySize.height)
  surface.rotate((degrees * Math.PI) / 180)
  surface.drawImage(photo, -width / 2, -height / 2, width, height)
  surface.restore()
}

function drawText(surface: CanvasRenderingContext2D, { text, x, y, scale, color, bold }: StoryText) {
  surface.font = `${bold ? 'bold ' : ''}${textShare * storySize.width * scale}px ${textFont}`
  surface.textAlign = 'center'
  surface.fillStyle = color
  // The middle of the line, where the stage has it: not that of its letters.
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = surface.measureText(text)
  // The canvas takes y as the baseline. With 60 pixels above it and 16 below, the baseline goes
  // (60 - 16) / 2 = 22 pixels under the wanted middle.
  surface.fillText(text, x * storySize.width, y * storySize.height + (above - below) / 2)
}

/** A JPEG in the story's size. What is changed on the stage meanwhile is not in it. */
export async function bakeStoryImage(backgroundUrl: string, edits: StoryEdits): Promise<Blob> {
  // The copies are made before the first await. A stroke gets its own array of points, so that
  // points added later stay out.
  const { bgZoom, bgRotate, bgOffsetX, bgOffsetY } = edits
  const overlay = edits.overlay && { ...edits.overlay }
  const strokes = edits.strokes.map((stroke) => ({ ...stroke, points: [...stroke.points] }))
  const texts = edits.texts.map((text) => ({ ...text }))
  const [photo, overlayPhoto] = await Promise.all([
    load(backgroundUrl),
    overlay?.previewUrl ? load(overlay.previewUrl) : null,
  ])

  const { width, height } = storySize
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const surface = canvas.getContext('2d')
  if (!surface) throw new Error('bake: toBlob failed')
  surface.imageSmoothingQuality = 'high'

  const backdrop = document.createElement('canvas')
  paintBackdrop(backdrop, photo, storySize, backdropBlur)
  surface.drawImage(backdrop, 0, 0, width, height)

  // The width at which the whole photo fits: 4000 x 3000 gets 1080, a narrow 1000 x 4000 only 1920
  // * 1000 / 4000 = 480. From here on each layer covers the earlier ones: photo, overlay, strokes,
  // texts.
  const fitted = Math.min(width, (height * photo.naturalWidth) / photo.naturalHeight)
  drawTurned(surface, photo, fitted * photoScale * Math.max(1, bgZoom), {
    x: 0.5 + bgOffsetX,
    y: 0.5 + bgOffsetY,
    degrees: bgRotate,
  })
  if (overlay && overlayPhoto)
    drawTurned(surface, overlayPhoto, overlay.widthUnit * width, { ...overlay, degrees: overlay.rotation })
  for (const stroke of strokes) drawStroke(surface, stroke, storySize)
  for (const text of texts) if (text.text) drawText(surface, text)

  // toBlob answers null instead of throwing when no picture can be made, hence the check.
  const jpeg = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.9))
  if (!jpeg) throw new Error('bake: toBlob failed')
  return jpeg
}

/** "holiday.photo.png" becomes "holiday.photo.jpg". */
export const jpegNamed = (jpeg: Blob, { name }: File, fallback: 'story' | 'photo'): File =>
  new File([jpeg], `${name.replace(/\.[^.]+$/, '') || fallback}.jpg`, { type: 'image/jpeg' })
