import { ensureSignedUrl, signedUrl } from '@/data/signedMedia'
import type { Message } from '@/data/types'
import { videoSourceUrl } from '@/messages/mediaSources'
import { useMediaCache } from '@/messages/useMediaCache'

const { localDisplayUrl, ensureAttachmentFullCache } = useMediaCache()

/** Where the video of a round video message plays from. */
export async function findCircleSource({ attachments: [video] }: Message): Promise<string | null> {
  if (!video) return null
  const local = videoSourceUrl(video, () => null, localDisplayUrl)
  if (local || !video.mediaId) return local
  const cached = await ensureAttachmentFullCache(video)
  return cached ?? ((await ensureSignedUrl(video.mediaId)) ? signedUrl(video.mediaId) : null)
}
