// The stickers that the user keeps at hand, on every device.
import { computed, shallowRef } from 'vue'
import { createLoader } from '@/core/async'
import { readLocalJson, writeLocal } from '@/core/localStore'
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

/**
 * Applied when the stored copy is read, whenever a list is kept and before one is added, so the
 * list in memory is at most this long even if the service sends more.
 */
export const maxStickerFavorites = 8
const storageKey = 'parlivo-sticker-favorites-v1'

/**
 * Checks the stored copy item by item, since its shape is not certain. Items without a media id
 * are skipped and the first of two equal ids wins; the cut comes last, so duplicates use up no
 * places.
 */
function readStored(): StickerFavorite[] {
  const kept = new Map<string, StickerFavorite>()
  for (const item of listOf(readLocalJson(storageKey))) {
    const { mediaId, emoji, width, height } = fieldsOf(item) ?? {}
    const id = text(mediaId)
    if (id && !kept.has(id))
      kept.set(id, { mediaId: id, emoji: text(emoji) ?? '', width: finite(width), height: finite(height) })
  }
  return [...kept.values()].slice(0, maxStickerFavorites)
}

/**
 * Read when the module loads, so the favourites can be shown before the service has answered.
 */
const list = shallowRef(readStored())
export const stickerFavorites = computed<readonly StickerFavorite[]>(() => list.value)

/**
 * Puts a new array in place, which a shallowRef needs in order to notify, and stores the same cut
 * list that is shown.
 */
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

const favorites = createLoader(async (isCurrent) => {
  try {
    const answer = await fetchStickerFavorites()
    // An answer overtaken by a reload or by change() is dropped here, so it cannot undo what the
    // user has just done.
    if (isCurrent()) keep(answer)
  } catch (error) {
    if (isCurrent()) console.warn('[Stickers] не удалось загрузить избранное:', described(error))
  }
})
/** Never fails. */
export const refreshStickerFavorites = favorites.load

/**
 * For changes made by the user or confirmed by the service. Outdating comes first: a load begun
 * before the change would otherwise bring back a list without it.
 */
function change(next: readonly StickerFavorite[]): void {
  favorites.outdate()
  keep(next)
}

/** Shown at once, and taken back when the service refuses. */
export async function toggleStickerFavorite(
  favorite: StickerFavorite,
): Promise<'added' | 'removed' | 'limit' | 'failed'> {
  const { mediaId } = favorite
  if (!mediaId) return 'failed'
  const holds = holdSession()
  const isHeld = isStickerFavorite(mediaId)
  // Only adding needs room; removing goes ahead on a full list. If the refresh fails, the list
  // stays full and the result is 'limit'.
  if (!isHeld && stickerFavoritesFull()) {
    await refreshStickerFavorites() // another device may have made room
    if (!holds()) return 'failed'
    if (stickerFavoritesFull()) return 'limit'
  }
  // Enough to undo with, because lists are replaced and not changed in place.
  const before = list.value
  change(isHeld ? before.filter((one) => one.mediaId !== mediaId) : [...before, { ...favorite }])
  try {
    const answer = await (isHeld ? removeStickerFavorite(mediaId) : addStickerFavorite(favorite))
    // The service's whole list takes the place of the guess, including what other devices have
    // added or removed.
    if (holds()) change(answer)
    return isHeld ? 'removed' : 'added'
  } catch (error) {
    // After a change of user, putting `before` back would show and store the old user's favourites
    // for the new one.
    if (!holds()) return 'failed'
    change(before)
    const work = isHeld ? 'удаление' : 'добавление'
    console.warn(`[Stickers] избранное: ${work} не прошло —`, described(error))
    if (!(error instanceof ChatApiError && error.status === 409)) return 'failed'
    // A 409 is taken as a full list, so the local one must be behind. The refresh is not awaited:
    // 'limit' is returned at once and the list catches up later.
    void refreshStickerFavorites()
    return 'limit'
  }
}

onUserDataReset(() => void (list.value = []))
