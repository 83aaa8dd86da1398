// The stickers sent last, newest first, for the sticker picker. They stay on this device.
import { readonly, shallowRef } from 'vue'
import { fieldsOf, finite, listOf, text } from '@/data/wireFields'
import type { Sticker } from './repository/messages'

const storageKey = 'parlivo-sticker-recents-v1'
const maxRecents = 24

function read(): Sticker[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? '[]')
    return listOf(stored)
      .flatMap((item) => {
        const sticker = fieldsOf(item)
        const mediaId = text(sticker?.mediaId)
        if (!sticker || !mediaId) return []
        const { emoji, width, height } = sticker
        return { mediaId, emoji: text(emoji) ?? '', width: finite(width), height: finite(height) }
      })
      .slice(0, maxRecents)
  } catch {
    return []
  }
}

const recents = shallowRef(read())
export const stickerRecents = readonly(recents)

function save(next: Sticker[]): void {
  recents.value = next
  try {
    localStorage.setItem(storageKey, JSON.stringify(next))
  } catch {
    // a full storage costs the list at the next start, not the sticker
  }
}

export function addStickerRecent(sticker: Sticker): void {
  const { mediaId, emoji, width, height } = sticker
  const others = recents.value.filter((recent) => recent.mediaId !== mediaId)
  save([{ mediaId, emoji, width, height }, ...others].slice(0, maxRecents))
}

export const clearStickerRecents = (): void => save([])
