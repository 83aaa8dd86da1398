import { ensureSignedUrl, signedUrl } from '@/data/signedMedia'
import type { Story } from './storiesApi'

type WithMedia = Pick<Story, 'media'>

const mediaId = ({ media }: WithMedia): string | null => media?.media_id || null

/** The addresses of the files that stories show. Reading one is reactive. */
export const useStoryMedia = () => ({
  mediaId,
  /** Completes with true once there is an address to read. */
  async ensureUrl(story: WithMedia): Promise<boolean> {
    const id = mediaId(story)
    return id !== null && (await ensureSignedUrl(id))
  },
  srcFor(story: WithMedia): string | null {
    const id = mediaId(story)
    return id && signedUrl(id)
  },
})
