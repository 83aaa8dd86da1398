// The stickers that the user keeps at hand, on every device.
import { computed, shallowRef } from 'vue'
import { readLocal, writeLocal } from '@/core/localStore'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { ChatApiError } from '@/data/chatTransport'
import { fieldsOf, finite, listOf, text } from '@/data/wireFields'
import {
  addStickerFavorite,
  fetchStickerFavorites,
  removeStickerFavorite,
  type StickerFavorite,
} from './stickerApi'

export const maxStickerFavorites = 8
const storageKey = 'parlivo-sticker-favorites-v1'

function readStored(): StickerFavorite[] {
  let stored: unknown
  try {
    stored = JSON.parse(readLocal(storageKey) ?? '[]')
  } catch {
    return []
  }
  const kept = new Map<string, StickerFavorite>()
  for (const item of listOf(stored)) {
    const { mediaId, emoji, width, height } = fieldsOf(item) ?? {}
    const id = text(mediaId)
    if (id && !kept.has(id))
      kept.set(id, { mediaId: id, emoji: text(emoji) ?? '', width: finite(width), height: finite(height) })
  }
  return [...kept.values()].slice(0, maxStickerFavorites)
}

const list = shallowRef(readStored())
export const stickerFavorites = computed<readonly StickerFavorite[]>(() => list.value)

function keep(next: readonly StickerFavorite[]): void {
  list.value = next.slice(0, maxStickerFavorites)
  writeLocal(storageKey, JSON.stringify(list.value))
}

export const isStickerFavorite = (mediaId: string): boolean =>
  list.value.some((favorite) => favorite.mediaId === mediaId)
export const stickerFavoritesFull = (): boolean => list.value.length >= maxStickerFavorites

const described = (error: unknown): string =>
  error instanceof ChatApiError
    ? `${error.status} ${error.message}`
    : error instanceof Error
      ? error.message
      : String(error)

let reload: Promise<void> | null = null

/** Never fails. */
export function refreshStickerFavorites(force = false): Promise<void> {
  if (reload && !force) return reload
  const holds = holdSession()
  const mine = fetchStickerFavorites()
    .then((favorites) => void (holds() && keep(favorites)))
    .catch((error) => {
      if (holds()) console.warn('[Stickers] не удалось загрузить избранное:', described(error))
    })
    .finally(() => {
      if (reload === mine) reload = null
    })
  reload = mine
  return mine
}

/** Shown at once, and taken back when the service refuses. */
export async function toggleStickerFavorite(
  favorite: StickerFavorite,
): Promise<'added' | 'removed' | 'limit' | 'failed'> {
  const { mediaId } = favorite
  if (!mediaId) return 'failed'
  const holds = holdSession()
  const isHeld = isStickerFavorite(mediaId)
  if (!isHeld && stickerFavoritesFull()) {
    await refreshStickerFavorites(true) // another device may have made room
    if (!holds()) return 'failed'
    if (stickerFavoritesFull()) return 'limit'
  }
  const before = list.value
  keep(isHeld ? before.filter((one) => one.mediaId !== mediaId) : [...before, { ...favorite }])
  try {
    const answer = await (isHeld ? removeStickerFavorite(mediaId) : addStickerFavorite(favorite))
    if (holds()) keep(answer)
    return isHeld ? 'removed' : 'added'
  } catch (error) {
    if (!holds()) return 'failed'
    keep(before)
    const change = isHeld ? 'удаление' : 'добавление'
    console.warn(`[Stickers] избранное: ${change} не прошло —`, described(error))
    if (!(error instanceof ChatApiError && error.status === 409)) return 'failed'
    void refreshStickerFavorites(true)
    return 'limit'
  }
}

onUserDataReset(() => {
  reload = null
  list.value = []
})
