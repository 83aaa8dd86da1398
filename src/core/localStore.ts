// What the app keeps in the browser's storage. It belongs to the user and goes when they sign out, except what is named
// here. Without storage, as in some private windows, nothing is found and nothing kept.
import { parsed } from './json'
import { getSessionUserId } from './session/generation'

/** Serves whoever uses the device. Nothing that tells about a person may be added. */
const ofDevice = new Set([
  'locale',
  'theme_mode',
  'parlivo.kbAnimMs',
  'parlivo.kbPanelPx',
  'app_update_channel_v1',
  'app_whats_new_pending_v1',
  'app_whats_new_seen_version_v1',
  'mw.voice.playbackRate',
  'parlivo-composer-record-mode',
  'parlivo.hapticsDebug',
  'parlivo.mediaDebug',
  'parlivo.privacyDebug',
])

/** Kept nowhere else, under the id of their user, who finds them again. */
const ofReturningUser = /^parlivo-(polls|stories-viewed)-v1\//

export function readLocal(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export const readLocalJson = (key: string): unknown => parsed(readLocal(key))

/** What is the user's is only kept while they are signed in: nothing that ends late comes back after they have left. */
export function writeLocal(key: string, value: string): void {
  if (!ofDevice.has(key) && !getSessionUserId()) return
  try {
    localStorage.setItem(key, value)
  } catch {
    // full or not allowed
  }
}

export function removeLocal(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // nothing was kept
  }
}

export function localKeys(prefix = ''): string[] {
  try {
    return Object.keys(localStorage).filter((key) => key.startsWith(prefix))
  } catch {
    return []
  }
}

/**
 * For what a reload must not lose. The browser keeps it for this window alone, and it goes when somebody signs in or out
 * here. In a window that slept meanwhile it may still be a former user's.
 */
export function writeWindow(key: string, value: object | number | null): void {
  try {
    if (value) sessionStorage.setItem(key, JSON.stringify(value))
    else sessionStorage.removeItem(key)
  } catch {
    // full or not allowed
  }
}

export function readWindow(key: string): unknown {
  try {
    return parsed(sessionStorage.getItem(key))
  } catch {
    return null
  }
}

export function forgetWindowStorage(): void {
  try {
    sessionStorage.clear()
  } catch {
    // nothing was kept
  }
}

export function forgetUserStorage(): void {
  forgetWindowStorage()
  for (const key of localKeys()) if (!ofDevice.has(key) && !ofReturningUser.test(key)) removeLocal(key)
}
