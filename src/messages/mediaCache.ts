// Pictures, videos and stickers that a phone keeps, so that they show at once and without a connection. In a browser
// there is nothing to keep them in: every question answers nothing, and screens show signed addresses.
import { shareRunning } from '@/core/async'
import { deviceFiles } from '@/core/platform/files'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { hasCache } from '@/data/database'
import { readCachedRows } from '@/data/quietCache'
import { ensureSignedUrl, signedMimeType, signedUrl } from '@/data/signedMedia'
import type { Message, MessageAttachment } from '@/data/types'
import { findFile, keepFile, type CachedFile } from './fileCache'

export type MediaCacheKind = 'thumbnail' | 'full' | 'sticker'

const folder = 'messenger-media'
const megabyte = 1024 * 1024
const mediaPool = {
  table: 'media_cache',
  condition: "kind IN ('thumbnail', 'full')",
  maxBytes: 300 * megabyte,
} as const
const stickerPool = { table: 'media_cache', condition: "kind = 'sticker'", maxBytes: 50 * megabyte } as const

const extensionOf = (mimeType: string): string =>
  ['png', 'webp', 'gif', 'svg', 'mp4', 'webm'].find((name) => mimeType.toLowerCase().includes(name)) ?? 'jpg'

/** Ids come from other people: one with a slash or two dots must not lead out of the folder. */
const fileNameOf = (mediaId: string): string => encodeURIComponent(mediaId).replaceAll('%', '=')

async function download(mediaId: string, kind: MediaCacheKind): Promise<CachedFile | null> {
  if (!(await hasCache())) return null // nobody would find the file again
  const holds = holdSession()
  const variant = kind === 'thumbnail' ? 'thumbnail' : 'file'
  if (!(await ensureSignedUrl(mediaId, variant))) return null
  const answer = await fetch(signedUrl(mediaId, variant) ?? '')
  const content = await answer.blob()
  if (!answer.ok || !content.size || !holds()) return null
  const mimeType = content.type || signedMimeType(mediaId, variant) || 'image/jpeg'
  const path = `${folder}/${kind}/${fileNameOf(mediaId)}.${extensionOf(mimeType)}`
  const pool = kind === 'sticker' ? stickerPool : mediaPool
  return keepFile(pool, { media_id: mediaId, kind }, path, content, mimeType)
}

const find = (mediaId: string, kind: MediaCacheKind) => findFile('media_cache', { media_id: mediaId, kind })

async function findOrDownload(mediaId: string, kind: MediaCacheKind): Promise<CachedFile | null> {
  try {
    return (await find(mediaId, kind)) ?? (await download(mediaId, kind))
  } catch {
    return null // no connection, or no space left
  }
}

/** Whoever asks for the same file while it is on its way gets the same answer. */
const createLoaders = () => ({
  thumbnail: shareRunning((mediaId: string) => findOrDownload(mediaId, 'thumbnail')),
  full: shareRunning((mediaId: string) => findOrDownload(mediaId, 'full')),
  sticker: shareRunning((mediaId: string) => findOrDownload(mediaId, 'sticker')),
})
let load = createLoaders()

/** The phone's copy, downloaded first when there is none. Never fails. */
export const ensureMediaCached = async (
  mediaId: string,
  kind: MediaCacheKind = 'thumbnail',
): Promise<CachedFile | null> => (mediaId && deviceFiles() ? load[kind](mediaId) : null)

/** What the phone has already; never downloads. */
export const getCachedMediaEntry = async (
  mediaId: string,
  kind: MediaCacheKind = 'thumbnail',
): Promise<CachedFile | null> => (mediaId && deviceFiles() ? find(mediaId, kind) : null)

export const cacheIdForAttachment = (
  { mediaId, thumbnailMediaId }: Pick<MessageAttachment, 'mediaId' | 'thumbnailMediaId'>,
  preferThumbnail: boolean,
): string => (preferThumbnail && thumbnailMediaId) || mediaId

// Opening a chat asks for hundreds of thumbnails. They come a few at a time and the newest first, or those on screen
// would wait behind all others.
const downloadsAtOnce = 5
/** The last is the next. */
let waiting: string[] = []
let downloads = 0

async function downloadWaiting(): Promise<void> {
  downloads += 1
  for (let mediaId = waiting.pop(); mediaId; mediaId = waiting.pop()) await ensureMediaCached(mediaId)
  downloads -= 1
}

/** Gives the thumbnails of pictures and videos a copy on the phone; the messages come newest first. */
export async function prefetchMessagesMedia(messages: Pick<Message, 'attachments'>[]): Promise<void> {
  if (!deviceFiles()) return
  const pictures = messages
    .flatMap(({ attachments }) => attachments)
    .filter(({ type }) => type === 'image' || type === 'video')
  const wanted = new Set(pictures.map((picture) => cacheIdForAttachment(picture, true)).filter(Boolean))
  if (!wanted.size) return
  const holds = holdSession()
  const rows = await readCachedRows<{ media_id: string }>(
    `SELECT media_id FROM media_cache
     WHERE kind = 'thumbnail' AND media_id IN (${[...wanted].map(() => '?')})`,
    [...wanted],
  )
  if (!holds()) return
  for (const { media_id } of rows) wanted.delete(media_id)
  waiting.push(...[...wanted].reverse())
  while (waiting.length && downloads < downloadsAtOnce) void downloadWaiting()
}

onUserDataReset(async () => {
  load = createLoaders()
  waiting = []
  await deviceFiles()?.remove(folder)
})
