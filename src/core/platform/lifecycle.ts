// The app as the phone sees it: in front or not, its Back button, its version. In a browser nothing of it happens; the
// page's own visibility says there whether somebody looks.
import { App } from '@capacitor/app'
import { isPhone } from './device'
import { listenTo } from './listener'

const nothing = () => {}

/** Calls back whenever the app comes to the front (true) or leaves it (false). Answers how to stop. */
export const onActiveChange = (callback: (active: boolean) => void): (() => void) =>
  isPhone()
    ? listenTo(() => App.addListener('appStateChange', ({ isActive }) => callback(isActive)))
    : nothing

/** The same for the page of a browser, too: whether somebody looks at it. */
export function onLookChange(callback: (isLooking: boolean) => void): () => void {
  if (isPhone()) return onActiveChange(callback)
  const look = () => callback(document.visibilityState === 'visible')
  globalThis.document?.addEventListener('visibilitychange', look)
  return () => document.removeEventListener('visibilitychange', look)
}

/** Calls back whenever somebody looks at the app again. Answers how to stop. */
export const onLookAgain = (callback: () => void): (() => void) =>
  onLookChange((isLooking) => isLooking && callback())

export const isActive = async (): Promise<boolean> =>
  isPhone() ? (await App.getState()).isActive : document.visibilityState === 'visible'

/** Takes over every press of the phone's Back button until it is stopped. */
export const onBackButton = (callback: () => void): (() => void) =>
  isPhone() ? listenTo(() => App.addListener('backButton', callback)) : nothing

export async function exitApp(): Promise<void> {
  if (isPhone()) await App.exitApp()
}

/** Version name and build number of the installed app; phones only. */
export const installedVersion = async (): Promise<{ version: string; build: string }> => App.getInfo()
