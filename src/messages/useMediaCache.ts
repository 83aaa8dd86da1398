// The phone's copies of media, for screens: reading an address is reactive, so a bubble turns to the local file once it
// is there.
import { shallowReactive, toRaw } from 'vue'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import type { MessageAttachment } from '@/data/types'
import type { CachedFile } from './fileCache'
import { cacheIdForAttachment, ensureMediaCached, type MediaCacheKind } from './mediaCache'

const shown = shallowReactive(new Map<string, CachedFile>())
/** Files arrive one by one and are shown once per frame, or an album would be drawn again for each of its pictures. */
const arrived = new Map<string, CachedFile>()

const keyOf = (mediaId: string, kind: MediaCacheKind) => `${kind}:${mediaId}`

function showArrived(): void {
  for (const [key, file] of arrived) shown.set(key, file)
  arrived.clear()
}

const localDisplayUrl = (mediaId: string, kind: MediaCacheKind = 'thumbnail'): string | null =>
  shown.get(keyOf(mediaId, kind))?.url ?? null

const localMimeType = (mediaId: string, kind: MediaCacheKind = 'thumbnail'): string | null =>
  shown.get(keyOf(mediaId, kind))?.mimeType ?? null

/** Brings the file to the phone when it is not there yet. Answers nothing in a browser and after a failure. */
async function ensureCached(mediaId: string, kind: MediaCacheKind = 'thumbnail'): Promise<string | null> {
  const key = keyOf(mediaId, kind)
  const known = toRaw(shown).get(key) ?? arrived.get(key)
  if (known) return known.url
  const holds = holdSession()
  const file = await ensureMediaCached(mediaId, kind)
  if (!file || !holds()) return null
  if (!arrived.size) requestAnimationFrame(showArrived)
  arrived.set(key, file)
  return file.url
}

/** What a bubble draws of the attachment. */
const ensureAttachmentBubbleCache = (attachment: MessageAttachment): Promise<string | null> =>
  ensureCached(cacheIdForAttachment(attachment, true))

const ensureAttachmentFullCache = ({ mediaId }: MessageAttachment): Promise<string | null> =>
  ensureCached(mediaId, 'full')

onUserDataReset(() => {
  shown.clear()
  arrived.clear()
})

const cache = {
  localDisplayUrl,
  localMimeType,
  ensureCached,
  ensureAttachmentBubbleCache,
  ensureAttachmentFullCache,
}

export const useMediaCache = () => cache
