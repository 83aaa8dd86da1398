// Opens a picture or video of a message in the viewer, among all others of its chat: first those that are loaded, then the
// rest as the service answers.
import { currentUser } from '@/core/session/useAuth'
import { signedUrl } from '@/data/signedMedia'
import type { Message, MessageAttachment } from '@/data/types'
import {
  attachmentIndexInMessage,
  galleryIndexOfKey,
  galleryItemKey,
  galleryItemsForConversation,
  isLocalMediaUrl,
  mergeMessagesById,
  messagesWithMediaKind,
  videoSourceUrl,
  type GalleryKind,
} from '@/messages/mediaSources'
import { loadOlderSharedMedia, loadSharedMediaAround } from '@/messages/sharedMedia'
import { useMediaCache } from '@/messages/useMediaCache'
import { useMediaViewer } from '@/messages/viewer/useMediaViewer'

const viewer = useMediaViewer()
const { localDisplayUrl, ensureAttachmentFullCache } = useMediaCache()

/**
 * Prefers what is on the device: a local address first, then the cached full picture, then a
 * signed address. Null when none of them is there.
 */
export function fullAddress(attachment: MessageAttachment): string | null {
  if (attachment.type === 'video') return videoSourceUrl(attachment, signedUrl, localDisplayUrl)
  const { localUrl, mediaId } = attachment
  if (isLocalMediaUrl(localUrl)) return localUrl ?? null
  return (mediaId && (localDisplayUrl(mediaId, 'full') ?? signedUrl(mediaId))) || null
}

export async function openInViewer(
  message: Message,
  attachment: MessageAttachment,
  loaded: readonly Message[],
): Promise<void> {
  const kind: GalleryKind = attachment.type === 'video' ? 'video' : 'image'
  const { conversationId, id } = message
  const viewerId = currentUser.value?.id ?? null
  // Not awaited, so the viewer opens without waiting for the file.
  void ensureAttachmentFullCache(attachment)

  let messages = messagesWithMediaKind([...loaded, message], conversationId, kind)
  const isSample = id < 0 // what the service has of its chat belongs to a real one with the same id
  let hasMoreOlder = !isSample
  // The item is found again by this key after each update, since its index shifts when others are
  // added before it.
  const key = galleryItemKey(message, attachmentIndexInMessage(message, attachment))
  // Reads `messages` when called, so each call builds the list from what has been loaded by then.
  const items = () => galleryItemsForConversation(messages, conversationId, kind, viewerId, fullAddress)
  const first = items()
  viewer.open(first, galleryIndexOfKey(first, key), {
    // A getter, because the value changes after opening; a plain property would keep the first
    // one.
    get hasMoreOlder() {
      return hasMoreOlder
    },
    async expandOlder() {
      if (!hasMoreOlder) return
      const older = await loadOlderSharedMedia(conversationId, kind, messages, viewerId)
      messages = older.messages
      hasMoreOlder = older.hasMore
      // `session` is assigned further down, but this runs after an await and so finds it set.
      // Older messages that arrive after the viewer has moved to another session must not replace
      // its items.
      if (viewer.getOpenSession() === session) viewer.updateItems(items(), key)
    },
  })
  const session = viewer.getOpenSession()
  if (isSample) return

  try {
    const around = await loadSharedMediaAround(conversationId, kind, id, viewerId)
    // Closed or opened anew in the meantime: this answer belongs to the earlier session.
    if (viewer.getOpenSession() !== session) return
    // Merged into the current list, which expandOlder may have extended while this request ran.
    messages = mergeMessagesById(messages, around.messages)
    hasMoreOlder = around.hasMore
    viewer.updateItems(items(), key)
  } catch {
    // those that are loaded stay
  }
}
