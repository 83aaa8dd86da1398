// Which address a bubble, the viewer and the lists of shared media show for an attachment: the picked file while the
// message is being sent, later the phone's copy, and a signed address where there is none.
import { formatMessageTime } from '@/data/messageDisplay'
import type { Message, MessageAttachment } from '@/data/types'

/** `signedUrl` of data/signedMedia.ts */
export type SignedLookup = (mediaId: string, variant?: 'thumbnail') => string | null
/** `localDisplayUrl` of useMediaCache */
export type CacheLookup = (mediaId: string, kind: 'thumbnail' | 'full') => string | null

export const isBlobUrl = (address: string | null | undefined): boolean =>
  Boolean(address?.startsWith('blob:'))

/** A file of the phone as its web view sees it. */
export function isWebViewFileUrl(address: string | null | undefined): boolean {
  try {
    const { protocol, hostname, pathname } = new URL(address ?? '')
    if (protocol === 'capacitor:') return true
    return ['localhost', '127.0.0.1'].includes(hostname) && pathname.includes('/_capacitor_file_/')
  } catch {
    return false
  }
}

export const isLocalMediaUrl = (address: string | null | undefined): boolean =>
  isBlobUrl(address) || isWebViewFileUrl(address)

export function bubbleImageUrl(
  { localUrl, thumbnailMediaId, mediaId }: MessageAttachment,
  signed: SignedLookup,
  cached: CacheLookup,
): string | null {
  // The phone's file of an unsent picture is gone once the picture is sent.
  if (localUrl && (isBlobUrl(localUrl) || !mediaId)) return localUrl
  const thumbnail =
    cached(thumbnailMediaId || mediaId, 'thumbnail') ||
    (thumbnailMediaId && signed(thumbnailMediaId, 'thumbnail'))
  return thumbnail || (mediaId && fullFileUrl(mediaId, signed, cached)) || null
}

const fullFileUrl = (mediaId: string, signed: SignedLookup, cached: CacheLookup): string | null =>
  cached(mediaId, 'full') || signed(mediaId)

/** The still picture of a video. */
export function posterUrl(
  { type, mimeType, localUrl, localPreviewIsVideo, thumbnailMediaId }: MessageAttachment,
  signed: SignedLookup,
  cached: CacheLookup,
): string | null {
  const isPicture =
    (type === 'video' && localPreviewIsVideo === false) ||
    (isBlobUrl(localUrl) && mimeType.startsWith('image/'))
  if (localUrl && isPicture) return localUrl
  if (!thumbnailMediaId) return null
  return cached(thumbnailMediaId, 'thumbnail') || signed(thumbnailMediaId, 'thumbnail')
}

export function videoSourceUrl(
  { type, mediaId, localUrl, localVideoUrl, localPreviewIsVideo }: MessageAttachment,
  signed: SignedLookup,
  cached: CacheLookup,
): string | null {
  if (localVideoUrl) return localVideoUrl
  const isVideo =
    (localPreviewIsVideo && isLocalMediaUrl(localUrl)) || (type === 'video' && isWebViewFileUrl(localUrl))
  if (localUrl && isVideo) return localUrl
  return (mediaId && fullFileUrl(mediaId, signed, cached)) || null
}

/** What a bubble has to have signed before it can show the attachment. */
export function signedUrlRequestsForAttachment({
  type,
  mediaId,
  thumbnailMediaId,
  localUrl,
  localVideoUrl,
}: MessageAttachment): { id: string; kind: 'thumbnail' | 'file' }[] {
  if (isLocalMediaUrl(localUrl) || isLocalMediaUrl(localVideoUrl)) return []
  const needsFile = mediaId && (type === 'video' || !thumbnailMediaId)
  return [
    ...(thumbnailMediaId ? [{ id: thumbnailMediaId, kind: 'thumbnail' as const }] : []),
    ...(needsFile ? [{ id: mediaId, kind: 'file' as const }] : []),
  ]
}

export type GalleryKind = 'image' | 'video'

/** One picture or video of the viewer. */
export interface GalleryItem {
  key: string
  /** Equal for the pictures of one album */
  group_key: string
  media_id: string
  local_url: string | null
  mime_type: string
  file_name: string
  file_size: number
  caption?: string
  time_label: string
  is_own: boolean
}

export const galleryItemKey = ({ id }: Pick<Message, 'id'>, index: number): string => `${id}-${index}`

export function isGalleryImage(
  { type, mimeType }: MessageAttachment,
  message: Pick<Message, 'type'>,
): boolean {
  if (type === 'sticker' || message.type === 'sticker') return false
  if (type === 'image' || mimeType.startsWith('image/')) return true
  // One that does not say what it is goes by its message, which may also hold documents.
  return message.type === 'image' && type === 'file' && !mimeType
}

export const isGalleryVideo = ({ type, mimeType }: MessageAttachment): boolean =>
  type === 'video' || (type !== 'sticker' && mimeType.startsWith('video/'))

/** A round video without a media id comes from its message: the one player has it, not the viewer. */
export const isOnlyInPlayer = ({ isVideoCircle, mediaId }: MessageAttachment): boolean =>
  isVideoCircle && !mediaId

const isOfKind = (kind: GalleryKind, attachment: MessageAttachment, message: Message): boolean =>
  kind === 'image'
    ? isGalleryImage(attachment, message)
    : isGalleryVideo(attachment) && !isOnlyInPlayer(attachment)

export function galleryItemsForConversation(
  messages: Message[],
  conversationId: number,
  kind: GalleryKind,
  viewerId: string | null,
  resolve: (attachment: MessageAttachment, message: Message) => string | null,
): GalleryItem[] {
  return messages
    .filter((message) => message.conversationId === conversationId)
    .flatMap((message) =>
      message.attachments.flatMap((attachment, index) =>
        isOfKind(kind, attachment, message)
          ? {
              key: galleryItemKey(message, index),
              group_key: String(message.id),
              media_id: attachment.mediaId,
              local_url: resolve(attachment, message) ?? attachment.localUrl ?? null,
              mime_type: attachment.mimeType,
              file_name: attachment.fileName,
              file_size: attachment.fileSize,
              caption: message.content?.trim() || undefined,
              time_label: formatMessageTime(message.createdAt),
              is_own: message.senderId === viewerId,
            }
          : [],
      ),
    )
}

/** Each message once, the oldest first; of two copies the held one stays. */
export const mergeMessagesById = (held: Message[], incoming: Message[]): Message[] =>
  [...new Map([...incoming, ...held].map((message) => [message.id, message])).values()].sort(
    (a, b) => a.id - b.id,
  )

export const messagesWithMediaKind = (
  messages: Message[],
  conversationId: number,
  kind: GalleryKind,
): Message[] =>
  mergeMessagesById(
    [],
    messages.filter(
      (message) =>
        message.conversationId === conversationId &&
        message.attachments.some((attachment) => isOfKind(kind, attachment, message)),
    ),
  )

/** The attachment's place, also when the message was replaced by a newer copy of itself. */
export function attachmentIndexInMessage(
  { attachments }: Pick<Message, 'attachments'>,
  attachment: MessageAttachment,
): number {
  const tests: ((other: MessageAttachment) => boolean)[] = [
    (other) => other === attachment,
    ({ mediaId }) => mediaId !== '' && mediaId === attachment.mediaId,
    ({ id }) => id > 0 && id === attachment.id,
  ]
  const places = tests.map((test) => attachments.findIndex(test))
  return places.find((index) => index >= 0) ?? 0
}

export const galleryIndexOfKey = (items: GalleryItem[], key: string): number =>
  Math.max(
    0,
    items.findIndex((item) => item.key === key),
  )
