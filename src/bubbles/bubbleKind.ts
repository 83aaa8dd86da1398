// Which body a message is drawn with, and how its bubble is shaped around it.
import type { Message } from '@/data/types'

export type BubbleKind = 'text' | 'voice' | 'sticker' | 'circle' | 'media' | 'postShare' | 'label'

export function bubbleKind({
  type,
  attachments,
  postShare,
}: Pick<Message, 'type' | 'attachments' | 'postShare'>): BubbleKind {
  if (type === 'text' || type === 'voice') return type
  if (type === 'post_share' && postShare) return 'postShare'
  const [first] = attachments
  if (first && type === 'sticker') return 'sticker'
  if (first && (type === 'video_circle' || first.isVideoCircle)) return 'circle'
  return first || type === 'image' || type === 'video' || type === 'file' ? 'media' : 'label'
}

/** Pictures and videos alone need no bubble around them. */
export const isBareAlbum = (
  message: Pick<Message, 'type' | 'attachments' | 'postShare' | 'content'>,
): boolean =>
  bubbleKind(message) === 'media' &&
  !message.content?.trim() &&
  message.attachments.length > 0 &&
  message.attachments.every(({ type }) => type === 'image' || type === 'video')
