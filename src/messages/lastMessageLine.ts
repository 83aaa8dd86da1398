// What the second line of a row says of a chat's last message.
import { t } from '@/core/i18n'
import { personName } from '@/data/chatName'
import type { Conversation, MessageType } from '@/data/types'

export type Sign = 'photo' | 'video' | 'voice' | 'file' | 'sticker' | 'post'

/**
 * A caption takes the place of the words for the media, so the sign then carries them: three
 * photos under a caption have a label and the count 3, without a caption neither.
 */
interface ShownSign {
  sign: Sign
  /** What the sign says where the text does not */
  label?: string
  /** How many there are, where the text does not say it */
  count?: number
}

export interface LastMessageLine {
  /**
   * A chat with nothing to say has the kind none, and then text and prefix are both empty.
   */
  kind: 'message' | 'system' | 'reaction' | 'none'
  isReply: boolean
  /** "You:", "Ben:" */
  prefix: string
  signs: ShownSign[]
  text: string
}

/**
 * The order here is the order of signs and words in a line: photos come before videos, however
 * they were attached.
 */
const mediaKinds = ['photo', 'video', 'voice', 'file'] as const
type MediaKind = (typeof mediaKinds)[number]

const countsOf = (conversation: Conversation): Record<MediaKind, number> => ({
  photo: conversation.lastMessagePhotoCount,
  video: conversation.lastMessageVideoCount,
  voice: conversation.lastMessageVoiceCount,
  file: conversation.lastMessageFileCount,
})

/**
 * A count above one picks the plural key: 3 looks up photos, 1 looks up photo.
 */
const countLabel = (kind: MediaKind, count: number): string =>
  t(`messenger.conversations.lastMessage.${count > 1 ? (`${kind}s` as const) : kind}`, { count })

const kindNames: Partial<
  Record<MessageType, 'image' | 'video' | 'voice' | 'videoCircle' | 'file' | 'sticker'>
> = {
  image: 'image',
  video: 'video',
  voice: 'voice',
  video_circle: 'videoCircle',
  file: 'file',
  sticker: 'sticker',
}
/**
 * A type that kindNames lacks, such as post_share, gives an empty string.
 */
const kindLabel = (type: MessageType): string => {
  const name = kindNames[type]
  return name ? t(`messenger.conversation.messageType.${name}`) : ''
}

/** Messages that are named by their kind and show nothing else */
const named: Partial<Record<MessageType, { sign: Sign; text: () => string }>> = {
  sticker: { sign: 'sticker', text: () => t('messenger.conversations.lastMessage.sticker') },
  video_circle: { sign: 'video', text: () => kindLabel('video_circle') },
  post_share: { sign: 'post', text: () => t('messenger.conversations.lastMessage.postShare') },
}

/** `systemText` turns the content of a system message into words. With a `sender` the line says who wrote it. */
export function lastMessageLine(
  conversation: Conversation,
  isOwn: boolean,
  systemText: (content: string) => string,
  sender = '',
): LastMessageLine {
  const { lastMessageType: type, lastReaction, lastMessagePreview, unreadCount } = conversation
  // A reaction takes the line only while nothing is unread; otherwise the message itself is shown.
  if (lastReaction && unreadCount === 0) {
    const { userId, userName, messagePreview, messageKind } = lastReaction
    const name = personName(userId, userName) || userName
    // A message without words is named by its kind, so a reaction to a voice message still says
    // what it was for.
    const preview = messagePreview || kindLabel(messageKind)
    const text = t('messenger.conversations.reactionOn', { name, preview })
    return { kind: 'reaction', isReply: false, prefix: '', signs: [], text }
  }
  if (type === 'system')
    return { kind: 'system', isReply: false, prefix: '', signs: [], text: systemText(lastMessagePreview) }

  const written = lastMessagePreview.trim()
  const counts = countsOf(conversation)
  const media = mediaKinds.filter((kind) => counts[kind] > 0)
  const signs: ShownSign[] = []
  // For the viewer's own message a passed sender is ignored. An empty sender stays an empty string
  // and gets no colon.
  const prefix = isOwn ? t('messenger.conversations.youPrefix') : sender && `${sender}:`
  const own = named[type]
  // Named kinds skip the counted media, or a video_circle with a video count of 1 would get two
  // video signs.
  for (const sign of media)
    if (!own)
      signs.push(written ? { sign, label: countLabel(sign, counts[sign]), count: counts[sign] } : { sign })
  if (own) signs.push({ sign: own.sign })
  // The fixed words of a named kind go before the preview, so a shared post with the preview {}
  // does not show it. For other kinds without a caption, 3 photos and 1 video become two labels
  // joined by a comma.
  const text = own?.text() ?? (written || media.map((kind) => countLabel(kind, counts[kind])).join(', '))
  return {
    kind: text ? 'message' : 'none',
    isReply: conversation.lastMessageIsReply,
    prefix: text && prefix,
    signs,
    text,
  }
}
