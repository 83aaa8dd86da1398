// The stickers sent last, newest first, for the sticker picker. They stay on this device.
import { readonly, shallowRef } from 'vue'
import { readLocalJson, writeLocal } from '@/core/localStore'
import { finite, recordsOf, text } from '@/data/wireFields'
import type { Sticker } from './repository/messages'

const storageKey = 'parlivo-sticker-recents-v1'
const maxRecents = 24

/**
 * Stored text may be damaged or of another shape: entries without a usable `mediaId` are left out,
 * and a bad emoji becomes an empty string.
 */
const read = (): Sticker[] =>
  recordsOf(readLocalJson(storageKey), ({ mediaId, emoji, width, height }) => {
    const id = text(mediaId)
    return id ? { mediaId: id, emoji: text(emoji) ?? '', width: finite(width), height: finite(height) } : null
  }).slice(0, maxRecents)

const recents = shallowRef(read())
export const stickerRecents = readonly(recents)

/**
 * The list is replaced and not changed in place, because a `shallowRef` notices only a new value.
 */
function save(next: Sticker[]): void {
  recents.value = next
  writeLocal(storageKey, JSON.stringify(next))
}

export function addStickerRecent(sticker: Sticker): void {
  const { mediaId, emoji, width, height } = sticker
  // Taking out the earlier entry first keeps each sticker single, and a repeated one pushes nobody
  // off the end.
  const others = recents.value.filter((recent) => recent.mediaId !== mediaId)
  save([{ mediaId, emoji, width, height }, ...others].slice(0, maxRecents))
}

export const clearStickerRecents = (): void => save([])
