// Sticker packs and favourites on the chat service.
import { removal } from '@/core/errors'
import { pathSegment } from '@/core/pathSegment'
import { chatRequest } from '@/data/chatTransport'
import { fieldsOf, listOf, numeric, orZero } from '@/data/wireFields'

export interface Sticker {
  id: number
  packId: number
  mediaId: string
  emoji: string
  position: number
  width?: number
  height?: number
}

export interface StickerPack {
  id: number
  name: string
  authorId: string
  isBuiltin: boolean
  thumbMediaId?: string
  stickers: Sticker[]
  /** What the service says; it may send fewer. */
  stickerCount: number
  installed: boolean
  createdAt?: string
}

export interface StickerFavorite {
  mediaId: string
  emoji: string
  width?: number
  height?: number
}

/**
 * Identifiers may arrive as numbers, so 30 becomes '30'. Anything that is neither text nor a
 * number becomes '', which the callers take as missing.
 */
const words = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''
/** Nothing for what is no size. */
function edge(value: unknown): number | undefined {
  const number = numeric(value)
  // NaN fails this comparison just as 0 and negative numbers do, so a height of -5 becomes
  // undefined.
  return number > 0 ? number : undefined
}

/**
 * `packId` is the pack that the sticker was listed in, used when the record names none. A record
 * that is no object gives a sticker with an empty mediaId, and both callers drop those.
 */
function parseSticker(value: unknown, packId: number): Sticker {
  const wire = fieldsOf(value) ?? {}
  return {
    id: orZero(numeric(wire.id)),
    packId: wire.pack_id == null ? packId : orZero(numeric(wire.pack_id)),
    mediaId: words(wire.media_id),
    emoji: words(wire.emoji),
    position: orZero(numeric(wire.position)),
    width: edge(wire.width),
    height: edge(wire.height),
  }
}

/**
 * Reads what it can instead of refusing: unusable fields become '', 0, false or undefined. packsOf
 * relies on the id of 0 to drop entries that are no packs.
 */
export function parseStickerPack(value: unknown): StickerPack {
  const wire = fieldsOf(value) ?? {}
  const id = orZero(numeric(wire.id))
  // Stickers without media go first, as they cannot be shown. The sort is stable, so stickers with
  // equal positions, such as those with none, which count as 0, keep the order of the answer.
  const stickers = listOf(wire.stickers)
    .map((sticker) => parseSticker(sticker, id))
    .filter(({ mediaId }) => mediaId)
    .sort((a, b) => a.position - b.position)
  // stickerCount falls back to the stickers that were kept only when the service gives no count. A
  // count of 12 stays 12 beside two stickers, which tells that the list is partial.
  return {
    id,
    name: words(wire.name),
    authorId: words(wire.author_id),
    isBuiltin: Boolean(wire.is_builtin),
    thumbMediaId: typeof wire.thumb_media_id === 'string' ? wire.thumb_media_id || undefined : undefined,
    stickers,
    stickerCount: wire.sticker_count == null ? stickers.length : orZero(numeric(wire.sticker_count)),
    installed: Boolean(wire.installed),
    createdAt: typeof wire.created_at === 'string' ? wire.created_at : undefined,
  }
}

/** Some answers are the list itself, others hold it under a name. */
const listIn = (answer: unknown, name: string): unknown[] =>
  Array.isArray(answer) ? answer : listOf(fieldsOf(answer)?.[name])

const packsOf = (answer: unknown): StickerPack[] =>
  listIn(answer, 'packs')
    .map(parseStickerPack)
    .filter(({ id }) => id > 0)

export const parseStickerFavorites = (answer: unknown): StickerFavorite[] =>
  listIn(answer, 'favorites').flatMap((value) => {
    // The pack id of 0 is a filler: only the four fields taken here go on into the favourite.
    const { mediaId, emoji, width, height } = parseSticker(value, 0)
    return mediaId ? { mediaId, emoji, width, height } : []
  })

const packs = '/v1/chat/stickers/packs'
const favorites = '/v1/chat/stickers/favorites'

export const fetchStickerPacks = async (): Promise<StickerPack[]> => packsOf(await chatRequest(packs))

/**
 * Pages are chained by the cursor: pass the nextCursor of one answer to get the next, and stop at
 * null. Leaving it out starts from the beginning.
 */
export async function fetchDiscoverStickerPacks(
  cursor: string | null = null,
  limit = 30,
): Promise<{ packs: StickerPack[]; nextCursor: string | null }> {
  const answer = await chatRequest(`${packs}/discover`, { query: { limit, cursor: cursor || undefined } })
  // words() makes text of a numeric cursor first, so 17 gives '17', while 0, '0', '' and null all
  // mean that there are no more pages.
  const next = words(fieldsOf(answer)?.next_cursor)
  return { packs: packsOf(answer), nextCursor: next === '' || next === '0' ? null : next }
}

/**
 * The media id is free text and goes through pathSegment before it enters the path; pack ids are
 * numbers and are put in directly. A failed request rejects, and packForSticker passes that on.
 */
export const fetchStickerPackBySticker = async (mediaId: string): Promise<StickerPack> =>
  parseStickerPack(await chatRequest(`${packs}/by-sticker/${pathSegment(mediaId)}`))

/**
 * The answer is thrown away, so the caller has to load the packs again to see the result.
 */
export const installStickerPack = async (packId: number): Promise<void> =>
  void (await chatRequest(`${packs}/${packId}/install`, { method: 'POST' }))

export const uninstallStickerPack = (packId: number): Promise<void> =>
  removal(chatRequest(`${packs}/${packId}/install`, { method: 'DELETE' }))

export const fetchStickerFavorites = async (): Promise<StickerFavorite[]> =>
  parseStickerFavorites(await chatRequest(favorites))

/** Both answer the whole new list. */
export const addStickerFavorite = async ({
  mediaId,
  emoji,
  width = 0,
  height = 0,
}: StickerFavorite): Promise<StickerFavorite[]> => {
  // An unknown size is sent as 0, which edge() turns back into undefined when the answer is read.
  const body = { media_id: mediaId, emoji, width, height }
  return parseStickerFavorites(await chatRequest(favorites, { method: 'POST', body }))
}

export const removeStickerFavorite = async (mediaId: string): Promise<StickerFavorite[]> =>
  parseStickerFavorites(await chatRequest(`${favorites}/${pathSegment(mediaId)}`, { method: 'DELETE' }))
