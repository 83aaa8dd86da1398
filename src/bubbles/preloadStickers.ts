/*
 * Caches the stickers that have no local address yet, all side by side, and settles their signed
 * addresses afterwards. Repeated ids are fetched once and empty ones skipped.
 */
import { ensureSignedUrl } from '@/data/signedMedia'
import { useMediaCache } from '@/messages/useMediaCache'

/** Brings stickers to the device before somebody looks at them. */
export async function preloadStickers(mediaIds: readonly string[]): Promise<void> {
  const { localDisplayUrl, ensureCached } = useMediaCache()
  await Promise.all(
    [...new Set(mediaIds)].map(async (mediaId) => {
      if (!mediaId || localDisplayUrl(mediaId, 'sticker')) return
      await ensureCached(mediaId, 'sticker')
      await ensureSignedUrl(mediaId)
    }),
  )
}
