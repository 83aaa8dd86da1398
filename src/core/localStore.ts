// What this device may forget. Without storage, as in some private windows, nothing is found and nothing kept.
import { parsed } from './json'

export function readLocal(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export const readLocalJson = (key: string): unknown => parsed(readLocal(key))

export function writeLocal(key: string, value: string): void {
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
