import { SystemBars, SystemBarsStyle } from '@capacitor/core'
import { isPhone } from './device'

/** Light signs on a dark page, dark signs on a light one. */
export function setSystemBarsDark(dark: boolean): void {
  if (!isPhone()) return
  SystemBars.setStyle({ style: dark ? SystemBarsStyle.Dark : SystemBarsStyle.Light }).catch(() => {})
}
