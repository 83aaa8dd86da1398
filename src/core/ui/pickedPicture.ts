// The picture in a file that somebody has picked: its name and type are only what they called it.
import { convertHeicToJpeg, isHeicFile } from '../heic'
import { canvasScale, createSurface } from './canvas'

/** Null when this device can't draw it. */
export async function openPicture(picked: File): Promise<{ file: File; image: HTMLImageElement } | null> {
  const file = isHeicFile(picked) ? await convertHeicToJpeg(picked) : picked
  const image = new Image()
  image.src = URL.createObjectURL(file)
  try {
    await image.decode()
    return { file, image }
  } catch {
    return null
  } finally {
    URL.revokeObjectURL(image.src)
  }
}

/** For others, who get the file as it is: the service hands out no SVG as a picture. */
export const pictureToSend = async (picked: File): Promise<File | null> =>
  /svg/i.test(picked.type) ? null : ((await openPicture(picked))?.file ?? null)

/** For the avatar editor, which turns all of it on a canvas. */
export async function pictureToEdit(picked: File): Promise<Blob | null> {
  const opened = await openPicture(picked)
  if (!opened) return null
  const { naturalWidth, naturalHeight } = opened.image
  const scale = canvasScale(naturalWidth, naturalHeight)
  if (scale === 1) return opened.file
  const surface = createSurface(naturalWidth * scale, naturalHeight * scale)
  const { canvas } = surface
  surface.drawImage(opened.image, 0, 0, canvas.width, canvas.height)
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.92))
}
