// The emoji that were picked last on this device, newest first.
import { readLocalJson, writeLocal } from '@/core/localStore'

const key = 'parlivo.recentEmojis'
const mostKept = 24

export function readRecentEmojis(): string[] {
  // May be anything that was stored, so whatever isn't a filled string is dropped.
  const stored = readLocalJson(key)
  return Array.isArray(stored)
    ? stored.filter((emoji): emoji is string => typeof emoji === 'string' && emoji !== '')
    : []
}

export function rememberRecentEmoji(emoji: string): void {
  if (!emoji) return
  // Taken out before it goes in front, so a repeated pick moves up and pushes nobody out.
  const others = readRecentEmojis().filter((one) => one !== emoji)
  writeLocal(key, JSON.stringify([emoji, ...others].slice(0, mostKept)))
}
