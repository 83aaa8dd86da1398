// One conversation as the service sends it becomes the record that the lists keep; and how the lists are ordered.
import { matchesSearch } from '@/core/texts/search'
import { chatName } from './chatName'
import { isHiddenUserName } from './specialUsers'
import { parseTimestampMs } from './timestamps'
import type {
  AttachmentType,
  Conversation,
  ConversationLastReaction,
  ConversationType,
  LastMessageSummary,
  Message,
  MessageType,
} from './types'
import { fieldsOf, finite, idOf, keyOf, line, listOf, prose, text, trimmed, type Fields } from './wireFields'
import { isAttachmentType, isMessageType } from './wireMessage'

const conversationTypes: ReadonlySet<unknown> = new Set<ConversationType>(['direct', 'group', 'community'])
export const isConversationType = (value: unknown): value is ConversationType => conversationTypes.has(value)

const messageTypeOf = (value: unknown): MessageType => (isMessageType(value) ? value : 'text')

/** Nothing when the value is no conversation. */
export function conversationFromWire(value: unknown): Conversation | null {
  const wire = fieldsOf(value)
  const id = idOf(wire?.id)
  if (!wire || id === null) return null
  const last = fieldsOf(wire.last_message)
  return {
    id,
    type: isConversationType(wire.type) ? wire.type : 'group',
    name: nameOf(wire.name, wire.participants),
    peerUserId: keyOf(wire.peer_user_id) || null,
    peerDeleted: Boolean(wire.peer_deleted),
    peerIsBot: Boolean(wire.peer_is_bot),
    peerBlocked: Boolean(wire.peer_blocked),
    iBlocked: Boolean(wire.i_blocked),
    avatarMediaId: text(wire.avatar_media_id) || null,
    unreadCount: finite(wire.unread_count) ?? 0,
    isPinned: Boolean(wire.is_pinned),
    pinOrder: finite(wire.pin_order) ?? null,
    lastMessageAt: text(wire.last_message_at) || null,
    ...lastMessageFields(lastMessageSummaryFromWire(wire)),
    lastMessageId: idOf(last?.id),
    lastMessageType: messageTypeOf(last?.type),
    lastMessageReadByOthers: Boolean(last?.read_by_others),
    lastMessageIsListened: Boolean(last?.is_listened),
    lastReaction: lastReactionFromWire(wire.last_reaction),
    historyRevision: Math.max(0, Math.trunc(finite(wire.history_revision) ?? 0)),
    communityId: keyOf(wire.community_id) || null,
    channelId: keyOf(wire.channel_id) || null,
  }
}

/** Where the service hides the name of a conversation, the other person's may still be known. */
function nameOf(value: unknown, participants: unknown): string {
  const name = line(value)
  if (name && !isHiddenUserName(name)) return name
  const first = listOf(participants)
    .map(fieldsOf)
    .find((participant) => participant?.id)
  const other = line(first?.name)
  return other && !isHiddenUserName(other) ? other : name
}

function lastReactionFromWire(value: unknown): ConversationLastReaction | null {
  const wire = fieldsOf(value)
  const emoji = text(wire?.emoji)
  if (!wire || !emoji) return null
  return {
    emoji,
    userId: text(wire.user_id) ?? '',
    userName: line(wire.user_name),
    messageId: finite(wire.message_id) ?? 0,
    messageKind: messageTypeOf(wire.message_kind),
    messagePreview: trimmed(wire.message_preview),
    createdAt: text(wire.created_at) ?? '',
  }
}

type Count = 'photoCount' | 'videoCount' | 'voiceCount' | 'fileCount'

const countOfAttachment: Record<AttachmentType, Count> = {
  image: 'photoCount',
  video: 'videoCount',
  audio: 'voiceCount',
  file: 'fileCount',
  sticker: 'fileCount',
}
const countOfMessage: Partial<Record<MessageType, Count>> = {
  image: 'photoCount',
  video: 'videoCount',
  video_circle: 'videoCount',
  voice: 'voiceCount',
  file: 'fileCount',
  sticker: 'fileCount',
}

function counts(media: (Count | undefined)[]): Record<Count, number> {
  const found = { photoCount: 0, videoCount: 0, voiceCount: 0, fileCount: 0 }
  for (const count of media) if (count) found[count] += 1
  return found
}

const attachmentCount = (type: unknown): Count =>
  isAttachmentType(type) ? countOfAttachment[type] : 'fileCount'

/** For a message whose one file is not listed; texts may carry one too. */
function singleMediaCount(last: Fields): Count | undefined {
  const type = messageTypeOf(last.type)
  if (type !== 'text') return countOfMessage[type]
  if (!last.has_media) return undefined
  return last.is_video_circle ? 'videoCount' : attachmentCount(text(last.mime_type)?.split('/')[0])
}

/** The last message of a conversation as the service sends it; nothing when it has none. */
export function lastMessageSummaryFromWire(conversation: unknown): LastMessageSummary | null {
  const last = fieldsOf(fieldsOf(conversation)?.last_message)
  if (!last) return null
  const attachments = listOf(last.attachments).map((item) => attachmentCount(fieldsOf(item)?.type))
  return {
    preview: prose(last.body).trim(),
    ...counts(attachments.length ? attachments : [singleMediaCount(last)]),
    senderId: text(last.sender_id) || null,
    senderName: line(fieldsOf(last.user)?.name) || null,
    status: last.read_by_others === true ? 'read' : 'sent',
    isReply: (finite(fieldsOf(last.reply_to)?.id) ?? 0) > 0,
  }
}

/** The same for a message that this client has sent or received. */
export const lastMessageSummaryFromMessage = (message: Message): LastMessageSummary => ({
  preview: prose(message.content).trim(),
  ...counts(
    message.attachments.length
      ? message.attachments.map(({ type, isVideoCircle }) =>
          isVideoCircle ? 'videoCount' : countOfAttachment[type],
        )
      : [countOfMessage[message.type]],
  ),
  senderId: message.senderId || null,
  senderName: message.senderName.trim() || null,
  // One that is on its way or failed has no tick.
  status: message.status === 'read' || message.status === 'sent' ? message.status : null,
  isReply: message.replyTo !== null,
})

/** The summary as a conversation's record holds it. */
export const lastMessageFields = (summary: LastMessageSummary | null) => ({
  lastMessagePreview: summary?.preview ?? '',
  lastMessagePhotoCount: summary?.photoCount ?? 0,
  lastMessageVideoCount: summary?.videoCount ?? 0,
  lastMessageVoiceCount: summary?.voiceCount ?? 0,
  lastMessageFileCount: summary?.fileCount ?? 0,
  lastMessageSenderId: summary?.senderId ?? null,
  lastMessageSenderName: summary?.senderName ?? null,
  lastMessageStatus: summary?.status ?? null,
  lastMessageIsReply: summary?.isReply ?? false,
})

/** The record as a row shows it when this is its last message. */
export const withLastMessage = (conversation: Conversation, message: Message): Conversation => ({
  ...conversation,
  ...lastMessageFields(lastMessageSummaryFromMessage(message)),
  lastMessageAt: message.createdAt,
  lastMessageType: message.type,
  lastReaction: null,
})

const withoutPinOrder = 999
const pinPosition = ({ isPinned, pinOrder }: Conversation): number =>
  isPinned ? (pinOrder ?? withoutPinOrder) : Infinity

/** Pinned ones first, in the order of their pins; then the newest; at equal times the greater id. */
export const sortConversations = (conversations: readonly Conversation[]): Conversation[] =>
  [...conversations].sort((a, b) => {
    const pins = [pinPosition(a), pinPosition(b)] as const
    if (pins[0] !== pins[1]) return pins[0] - pins[1]
    return parseTimestampMs(b.lastMessageAt) - parseTimestampMs(a.lastMessageAt) || b.id - a.id
  })

export type ConversationTab = 'all' | 'conversations' | 'groups' | 'communities'

const typeOfTab: Record<Exclude<ConversationTab, 'all'>, ConversationType> = {
  conversations: 'direct',
  groups: 'group',
  communities: 'community',
}

/** The channels of communities stand in a tab of their own. */
export const filterConversationsByTab = (
  conversations: readonly Conversation[],
  tab: ConversationTab,
): Conversation[] =>
  conversations.filter(({ type }) => (tab === 'all' ? type !== 'community' : type === typeOfTab[tab]))

export function filterConversationsByQuery(
  conversations: readonly Conversation[],
  tab: ConversationTab,
  query: string,
): Conversation[] {
  const shown = filterConversationsByTab(conversations, tab)
  return query.trim() ? shown.filter((one) => matchesSearch(query, chatName(one))) : shown
}
