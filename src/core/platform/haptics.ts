// The phone's haptics engine. A browser has none; what it can do instead is the caller's matter.
import { Capacitor } from '@capacitor/core'
import type { ImpactStyle } from '@capacitor/haptics'

export type Impact = 'light' | 'medium' | 'heavy'

export const hasNativeHaptics = (): boolean =>
  Capacitor.isNativePlatform() && Capacitor.isPluginAvailable('Haptics')

const load = () => import('@capacitor/haptics')

export async function nativeImpact(impact: Impact): Promise<void> {
  const { Haptics } = await load()
  await Haptics.impact({ style: impact.toUpperCase() as ImpactStyle })
}

export async function nativeVibration(duration: number): Promise<void> {
  const { Haptics } = await load()
  await Haptics.vibrate({ duration })
}
