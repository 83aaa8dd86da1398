// Turns the photo format of many phones into JPEG. The native side is the app's own plugin for Android; web views there
// cannot read the format, and elsewhere photos arrive converted.
import { registerPlugin } from '@capacitor/core'
import { base64Of, bytesOf } from './base64'
import { platform } from './device'

interface HeicConverter {
  toJpeg(options: { base64: string; quality: number }): Promise<{ base64: string }>
}

const native = registerPlugin<HeicConverter>('HeicConverter')

export const canConvertHeic = (): boolean => platform() === 'android'

export async function heicToJpeg(photo: Blob): Promise<Blob> {
  const { base64 } = await native.toJpeg({ base64: await base64Of(photo), quality: 92 })
  return new Blob([bytesOf(base64)], { type: 'image/jpeg' })
}
