import { Capacitor } from '@capacitor/core'
import { Device } from '@capacitor/device'

export type Platform = 'ios' | 'android' | 'web'

export const platform = (): Platform => Capacitor.getPlatform() as Platform
export const isPhone = (): boolean => Capacitor.isNativePlatform()

/** The identifier of this installation, or an empty text when the device does not tell it. */
export async function deviceId(): Promise<string> {
  try {
    return (await Device.getId()).identifier
  } catch {
    return ''
  }
}

/** Manufacturer and model ("Google Pixel 9"), or an empty text. */
export async function deviceName(): Promise<string> {
  try {
    const { manufacturer, model } = await Device.getInfo()
    return [manufacturer, model].filter(Boolean).join(' ')
  } catch {
    return ''
  }
}

let framed: Promise<boolean> | undefined

/**
 * Before Android 11 the system keeps the page between its bars and above its keyboard; everywhere else both lie over it.
 */
export const isFramedBySystem = (): Promise<boolean> =>
  (framed ??= Device.getInfo().then(
    ({ androidSDKVersion = Infinity }) => androidSDKVersion < 30,
    () => false,
  ))

/** What the pages run in. Fails when the device does not tell. */
export async function systemInfo(): Promise<{ platform: string; osVersion: string; webViewVersion: string }> {
  const { platform, osVersion, webViewVersion } = await Device.getInfo()
  return { platform, osVersion, webViewVersion }
}
