// The picture in a file that somebody has picked: its name and type are only what they called it.
import { convertHeicToJpeg, isHeicFile } from '../heic'

/** Null when this device can't draw it. */
async function load(picked: File): Promise<{ file: File; image: HTMLImageElement } | null> {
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
  /svg/i.test(picked.type) ? null : ((await load(picked))?.file ?? null)

/** For the avatar editor. */
export const pictureToEdit = async (picked: File): Promise<Blob | null> => (await load(picked))?.file ?? null
