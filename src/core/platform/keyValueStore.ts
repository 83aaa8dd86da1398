// The device's key-value store, for what has to survive a restart; in a browser the page's own storage. It never fails:
// what cannot be read is not there, and what a phone cannot write is kept for this launch.
import { Preferences } from '@capacitor/preferences'
import { isPhone } from './device'

// On a phone each question crosses the bridge, and the access token is read at every request and navigation.
// A browser is asked each time: another tab may have written since.
const known = new Map<string, string | null>()

export async function readValue(key: string): Promise<string | null> {
  try {
    if (!isPhone()) return localStorage.getItem(key)
    if (!known.has(key)) {
      const { value } = await Preferences.get({ key })
      if (!known.has(key)) known.set(key, value)
    }
    return known.get(key) ?? null
  } catch {
    return null
  }
}

export async function writeValue(key: string, value: string): Promise<void> {
  try {
    if (!isPhone()) return localStorage.setItem(key, value)
    known.set(key, value)
    await Preferences.set({ key, value })
  } catch {
    // see above
  }
}

export async function removeValue(key: string): Promise<void> {
  try {
    if (!isPhone()) return localStorage.removeItem(key)
    known.set(key, null)
    await Preferences.remove({ key })
  } catch {
    // see above
  }
}
