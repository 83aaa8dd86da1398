// A conversation as the service sends it, as the cache keeps it and as the screens read it.
import {
  conversationFromWire,
  isConversationType,
  lastMessageFields,
  lastMessageSummaryFromWire,
} from '@/data/conversationRecord'
import { isHiddenUserName } from '@/data/specialUsers'
import type { Conversation, ConversationRow } from '@/data/types'
import { fieldsOf, finite, idOf, line, numeric, text } from '@/data/wireFields'
import { isMessageType } from '@/data/wireMessage'

/**
 * Only a real `true` counts; a missing field or a 1 gives 0.
 */
const flag = (value: unknown): number => (value === true ? 1 : 0)

/**
 * `stored` is the row until now. What only this device knows stays, and so does the last message where the service says
 * when it came but not what it is.
 */
export function conversationRowFromWire(
  value: unknown,
  stored: ConversationRow | null,
): ConversationRow | null {
  const wire = fieldsOf(value)
  const conversation = conversationFromWire(value)
  if (!wire || !conversation) return null
  // Null both when the field is missing and when it is null, so `kept` below looks at the field
  // itself. With 'Hi' stored, an answer that has only `last_message_at` keeps 'Hi', while
  // `last_message: null` empties the preview.
  const last = fieldsOf(wire.last_message)
  // An empty text counts as no time at all.
  const lastAt = text(wire.last_message_at) || null
  const revision = numeric(wire.history_revision)
  const now = new Date().toISOString()
  // "None" is an answer; a missing field is not.
  const kept = wire.last_message !== null && (last || lastAt) ? stored : null
  // The order matters: the spread fills every column, and the keys after it win where the answer
  // may be silent. A missing `unread_count` keeps the stored number, whereas a 0 is taken over. An
  // avatar sent as null is removed, but one not mentioned stays. The revision becomes a whole
  // number not below zero, 7.9 giving 7 and -3 giving 0; without a number the stored one stays.
  // Muting, the creation time and `messages_synced_revision` come from `stored` through the
  // spread.
  return {
    ...rowFromConversation(conversation, stored),
    type: isConversationType(wire.type) ? wire.type : (stored?.type ?? conversation.type),
    name: line(wire.name) || null,
    avatar_media_id:
      'avatar_media_id' in wire ? conversation.avatarMediaId : (stored?.avatar_media_id ?? null),
    unread_count: finite(wire.unread_count) ?? stored?.unread_count ?? 0,
    last_message_at: lastAt ?? kept?.last_message_at ?? null,
    ...lastMessageColumns(last ? lastMessageFields(lastMessageSummaryFromWire(value)) : null, kept),
    last_message_id: last ? idOf(last.id) : (kept?.last_message_id ?? null),
    last_message_type: last ? (text(last.type) ?? null) : (kept?.last_message_type ?? null),
    last_message_read_by_others: last
      ? flag(last.read_by_others)
      : (stored?.last_message_read_by_others ?? 0),
    last_message_is_listened: last ? flag(last.is_listened) : (stored?.last_message_is_listened ?? 0),
    history_revision: Number.isFinite(revision)
      ? Math.max(0, Math.trunc(revision))
      : (stored?.history_revision ?? 0),
    community_id: conversation.communityId ?? stored?.community_id ?? null,
    channel_id: conversation.channelId ?? stored?.channel_id ?? null,
    updated_at: now,
  }
}

/**
 * The nine columns that summarise the last message, taken together from one source so that two
 * messages never mix: from `last` if there is one, else from `kept`, else empty.
 */
function lastMessageColumns(last: ReturnType<typeof lastMessageFields> | null, kept: ConversationRow | null) {
  if (!last)
    return {
      last_message_preview: kept?.last_message_preview ?? null,
      last_message_photo_count: kept?.last_message_photo_count ?? 0,
      last_message_video_count: kept?.last_message_video_count ?? 0,
      last_message_voice_count: kept?.last_message_voice_count ?? 0,
      last_message_file_count: kept?.last_message_file_count ?? 0,
      last_message_sender_id: kept?.last_message_sender_id ?? null,
      last_message_sender_name: kept?.last_message_sender_name ?? null,
      last_message_status: kept?.last_message_status ?? null,
      last_message_is_reply: kept?.last_message_is_reply ?? 0,
    }
  // An empty preview is stored as null, which `conversationFromRow` turns back into ''.
  return {
    last_message_preview: last.lastMessagePreview || null,
    last_message_photo_count: last.lastMessagePhotoCount,
    last_message_video_count: last.lastMessageVideoCount,
    last_message_voice_count: last.lastMessageVoiceCount,
    last_message_file_count: last.lastMessageFileCount,
    last_message_sender_id: last.lastMessageSenderId,
    last_message_sender_name: last.lastMessageSenderName,
    last_message_status: last.lastMessageStatus,
    last_message_is_reply: Number(last.lastMessageIsReply),
  }
}

/** `stored` gives what no screen reads. */
export function rowFromConversation(
  conversation: Conversation,
  stored: ConversationRow | null,
): ConversationRow {
  // Of the reaction, the user's id and the message's id have no column and are lost here.
  const { lastReaction: reaction } = conversation
  const now = new Date().toISOString()
  // A conversation carries neither muting nor `messages_synced_revision` nor the creation time.
  // Without `stored` they become 0, null and now, so whoever rewrites an existing chat has to pass
  // its row, as `writeConversations` does; otherwise a remembered gap in the messages would be
  // missing from the new row. `lastMessageColumns` accepts the conversation itself, since it has
  // the same `lastMessage` fields, and then needs no `kept`.
  return {
    id: conversation.id,
    type: conversation.type,
    name: conversation.name || null,
    peer_user_id: conversation.peerUserId,
    peer_deleted: Number(conversation.peerDeleted),
    peer_is_bot: Number(conversation.peerIsBot),
    peer_blocked: Number(conversation.peerBlocked),
    i_blocked: Number(conversation.iBlocked),
    avatar_media_id: conversation.avatarMediaId,
    unread_count: conversation.unreadCount,
    is_pinned: Number(conversation.isPinned),
    pin_order: conversation.pinOrder,
    is_muted: stored?.is_muted ?? 0,
    last_message_at: conversation.lastMessageAt,
    ...lastMessageColumns(conversation, null),
    last_message_id: conversation.lastMessageId,
    last_message_type: conversation.lastMessageType,
    last_message_read_by_others: Number(conversation.lastMessageReadByOthers),
    last_message_is_listened: Number(conversation.lastMessageIsListened),
    last_reaction_emoji: reaction?.emoji ?? null,
    last_reaction_user_name: reaction?.userName || null,
    last_reaction_message_kind: reaction?.messageKind ?? null,
    last_reaction_preview: reaction?.messagePreview || null,
    last_reaction_at: reaction?.createdAt ?? null,
    history_revision: conversation.historyRevision,
    messages_synced_revision: stored?.messages_synced_revision ?? null,
    community_id: conversation.communityId,
    channel_id: conversation.channelId,
    created_at: stored?.created_at ?? now,
    updated_at: now,
  }
}

/**
 * Null, blank and unknown types all read as 'text', so screens get only types they know; spaces
 * around a known one do no harm.
 */
const messageTypeOf = (type: string | null) => {
  const known = type?.trim()
  return isMessageType(known) ? known : 'text'
}

/**
 * The way back from `rowFromConversation`. Flags are true only at 1, and blank names become '' or
 * null, as each field expects. A reaction exists only where its emoji is stored; it returns with
 * '' as user and 0 as message, which therefore must not be used to look either up.
 */
export function conversationFromRow(row: ConversationRow): Conversation {
  const name = row.name?.trim() ?? ''
  // Any status other than 'read' or 'sent' is shown as none.
  const status = row.last_message_status
  return {
    id: row.id,
    type: row.type,
    // The chat of two is shown under the other's name, as far as that may be seen.
    name: row.type === 'direct' && isHiddenUserName(name) ? '' : name,
    peerUserId: row.peer_user_id || null,
    peerDeleted: row.peer_deleted === 1,
    peerIsBot: row.peer_is_bot === 1,
    peerBlocked: row.peer_blocked === 1,
    iBlocked: row.i_blocked === 1,
    avatarMediaId: row.avatar_media_id,
    unreadCount: row.unread_count,
    isPinned: row.is_pinned === 1,
    pinOrder: row.pin_order,
    lastMessageAt: row.last_message_at,
    lastMessagePreview: row.last_message_preview?.trim() ?? '',
    lastMessagePhotoCount: row.last_message_photo_count,
    lastMessageVideoCount: row.last_message_video_count,
    lastMessageVoiceCount: row.last_message_voice_count,
    lastMessageFileCount: row.last_message_file_count,
    lastMessageSenderId: row.last_message_sender_id || null,
    lastMessageSenderName: row.last_message_sender_name?.trim() || null,
    lastMessageStatus: status === 'read' || status === 'sent' ? status : null,
    lastMessageIsReply: row.last_message_is_reply === 1,
    lastMessageId: row.last_message_id,
    lastMessageType: messageTypeOf(row.last_message_type),
    lastMessageReadByOthers: row.last_message_read_by_others === 1,
    lastMessageIsListened: row.last_message_is_listened === 1,
    lastReaction: row.last_reaction_emoji
      ? {
          emoji: row.last_reaction_emoji,
          userId: '',
          userName: row.last_reaction_user_name?.trim() ?? '',
          messageId: 0,
          messageKind: messageTypeOf(row.last_reaction_message_kind),
          messagePreview: row.last_reaction_preview?.trim() ?? '',
          createdAt: row.last_reaction_at ?? '',
        }
      : null,
    historyRevision: row.history_revision,
    communityId: row.community_id,
    channelId: row.channel_id,
  }
}
