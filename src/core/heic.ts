import { canConvertHeic, heicToJpeg } from './platform/heicConverter'

const heicType = /^image\/hei[cf](-sequence)?$/i
const heicEnding = /\.hei[cf]$/i

export const isHeicFile = ({ type, name }: File): boolean =>
  type ? heicType.test(type) : heicEnding.test(name)

/** A new JPEG file, or the same file when nothing could or had to be converted. */
export async function convertHeicToJpeg(file: File): Promise<File> {
  if (!canConvertHeic()) return file
  try {
    const name = `${file.name.replace(heicEnding, '') || 'photo'}.jpg`
    return new File([await heicToJpeg(file)], name, { type: 'image/jpeg', lastModified: file.lastModified })
  } catch (error) {
    console.warn('[heicConvert] fallback to original file:', error)
    return file
  }
}
