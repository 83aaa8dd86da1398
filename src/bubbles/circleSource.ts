// Where the film of a round video message plays from.
import { onUserDataReset } from '@/core/userDataReset'
import { ensureSignedUrl, signedUrl } from '@/data/signedMedia'
import type { Message } from '@/data/types'
import { videoSourceUrl } from '@/messages/mediaSources'
import { isTempMessageId } from '@/messages/messageRules'
import { fetchMessageMedia } from '@/messages/repository/messages'
import { useMediaCache } from '@/messages/useMediaCache'

const { localDisplayUrl, ensureAttachmentFullCache } = useMediaCache()

/** Films without an id, which come from their message itself, by message; the one used last is the last. */
const films = new Map<number, Promise<string>>()
/** They are held in memory. */
const maxFilms = 10

const forget = (messageId: number): void => {
  films.get(messageId)?.then(URL.revokeObjectURL, () => {})
  films.delete(messageId)
}
onUserDataReset(() => [...films.keys()].forEach(forget))

function filmOf({ id, conversationId }: Message): Promise<string> {
  const film = films.get(id) ?? fetchMessageMedia(conversationId, id).then(URL.createObjectURL)
  films.delete(id)
  films.set(id, film)
  film.catch(() => films.get(id) === film && films.delete(id)) // the next tap tries again
  if (films.size > maxFilms) forget([...films.keys()][0]!)
  return film
}

/** Nothing where there is none; fails when the service does not answer. */
export async function findCircleSource(message: Message): Promise<string | null> {
  const [video] = message.attachments
  if (!video) return null
  const local = videoSourceUrl(video, () => null, localDisplayUrl)
  if (local) return local
  if (!video.mediaId) return isTempMessageId(message.id) ? null : filmOf(message)
  const cached = await ensureAttachmentFullCache(video)
  return cached ?? ((await ensureSignedUrl(video.mediaId)) ? signedUrl(video.mediaId) : null)
}
