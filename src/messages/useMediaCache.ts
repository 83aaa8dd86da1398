// The phone's copies of media, for screens: reading an address is reactive, so a bubble turns to the local file once it
// is there.
import { shallowReactive, toRaw } from 'vue'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import type { MessageAttachment } from '@/data/types'
import { cacheIdForAttachment, ensureMediaCached, type MediaCacheKind } from './mediaCache'

const shown = shallowReactive(new Map<string, string>())
/** Files arrive one by one and are shown once per frame, or an album would be drawn again for each of its pictures. */
const arrived = new Map<string, string>()

const keyOf = (mediaId: string, kind: MediaCacheKind) => `${kind}:${mediaId}`

function showArrived(): void {
  for (const [key, address] of arrived) shown.set(key, address)
  arrived.clear()
}

const localDisplayUrl = (mediaId: string, kind: MediaCacheKind = 'thumbnail'): string | null =>
  shown.get(keyOf(mediaId, kind)) ?? null

/** Brings the file to the phone when it is not there yet. Answers nothing in a browser and after a failure. */
async function ensureCached(mediaId: string, kind: MediaCacheKind = 'thumbnail'): Promise<string | null> {
  const key = keyOf(mediaId, kind)
  const known = toRaw(shown).get(key) ?? arrived.get(key)
  if (known) return known
  const holds = holdSession()
  const address = await ensureMediaCached(mediaId, kind)
  if (!address || !holds()) return null
  if (!arrived.size) requestAnimationFrame(showArrived)
  arrived.set(key, address)
  return address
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
  ensureCached,
  ensureAttachmentBubbleCache,
  ensureAttachmentFullCache,
}

export const useMediaCache = () => cache
