import { SystemBars, SystemBarsStyle } from '@capacitor/core'
import { isFramedBySystem, isPhone } from './device'

/** Light signs on a dark page, dark signs on a light one. Bars with a ground of their own have signs to suit it. */
export function setSystemBarsDark(dark: boolean): void {
  if (!isPhone()) return
  const style = dark ? SystemBarsStyle.Dark : SystemBarsStyle.Light
  isFramedBySystem()
    .then((isFramed) => (isFramed ? undefined : SystemBars.setStyle({ style })))
    .catch(() => {})
}
