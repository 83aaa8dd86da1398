// Small pictures that stand for stories and albums. There may be hundreds: a few are signed at a time.
import { shallowReactive } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import { ensureSignedUrl, isSigned, signedMimeType, signedUrl } from '@/data/signedMedia'
import type { Story } from './storiesApi'
import { isFilm } from './storyPlayback'

const signersAtOnce = 4
const waiting = new Set<string>()
/** Of these the service has no thumbnail. */
const bare = shallowReactive(new Set<string>())
let signers = 0

/** The file itself serves where the service has no thumbnail. An address that has run out is replaced. */
export function signCovers(mediaIds: Iterable<string>): void {
  for (const id of mediaIds) if (id && !isSigned(id, bare.has(id) ? 'file' : 'thumbnail')) waiting.add(id)
  for (let idle = signersAtOnce - signers; idle > 0; idle -= 1) void signWaiting()
}

async function signWaiting(): Promise<void> {
  signers += 1
  for (const id of waiting) {
    waiting.delete(id)
    if (await ensureSignedUrl(id, 'thumbnail')) bare.delete(id)
    else {
      bare.add(id)
      await ensureSignedUrl(id)
    }
  }
  signers -= 1
}

/** A film without a thumbnail has none. */
export function storyCover(story: Story): string | null {
  const { media_id: id } = story.media
  return signedUrl(id, 'thumbnail') ?? (isFilm(story) ? null : signedUrl(id))
}

/** The film whose beginning stands for a story or an album, as there is no still picture of it. */
export const coverFilm = (mediaId: string): string | null =>
  bare.has(mediaId) && signedMimeType(mediaId)?.startsWith('video/') ? signedUrl(mediaId) : null

onUserDataReset(() => {
  waiting.clear()
  bare.clear()
})
