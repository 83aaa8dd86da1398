// Keeps a picture or video in the gallery of an Android phone, through the app's own plugin.
import { registerPlugin } from '@capacitor/core'
import { base64Of } from './base64'
import { platform } from './device'

interface MediaSaverPlugin {
  save(
    options: ({ url: string } | { base64: string }) & { mimeType?: string; fileName?: string },
  ): Promise<void>
}

const native = registerPlugin<MediaSaverPlugin>('MediaSaver')

export const canSaveMedia = (): boolean => platform() === 'android'

/** Files of the phone have the page's own origin there, and only the page can read them. */
const isRemote = (address: string): boolean =>
  /^https?:/i.test(address) && new URL(address).origin !== location.origin

async function read(address: string): Promise<Blob> {
  const answer = await fetch(address)
  if (!answer.ok) throw new Error(`не удалось прочитать файл: HTTP ${answer.status}`)
  return answer.blob()
}

export async function saveMedia(address: string, mimeType?: string): Promise<void> {
  if (!canSaveMedia()) throw new Error('MediaSaver доступен только в приложении')
  if (isRemote(address)) return native.save({ url: address, mimeType })
  const file = await read(address)
  return native.save({ base64: await base64Of(file), mimeType: mimeType || file.type })
}
