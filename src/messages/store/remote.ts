// What happens to messages elsewhere, as the socket tells it.
import {
  deleteCachedSendingDuplicates,
  markCachedOtherMessagesRead,
  markCachedTextMessagesRead,
  setCachedMessageListened,
  setCachedMessagePinned,
  setCachedMessageTranscript,
} from '@/data/messageDao/messages'
import type { ReactionUpdate } from '@/data/realtime/protocol'
import type { Message } from '@/data/types'
import { fieldsOf, idOf, trimmed } from '@/data/wireFields'
import { normalizeWireMessage } from '@/data/wireMessage'
import { useConversationsStore } from '../conversationsStore'
import { prefetchMessagesMedia } from '../mediaCache'
import { findEchoedCopy, withViewerReactionFlags } from '../messageRules'
import { changeCache } from '../repository/cacheQueue'
import { cacheNewMessage } from '../repository/continuity'
import { mapWireMessage } from '../repository/messages'
import { showEdit, showLatePreview } from './edits'
import { applyEvent, newestGates } from './gate'
import { confirmReactions, markConversationRead } from './marks'
import {
  findMessage,
  holdHistory,
  isBeingRead,
  isDetachedFromLatest,
  noteReadByOthers,
  patchMessage,
  receive,
  admit,
} from './state'

/** A message of the service enters the list and, when it is the newest, the chat list. */
export function mergeIncoming(message: Message): void {
  const { conversationId, id } = message
  // Far back in the history there is no place for it yet.
  if (isDetachedFromLatest(conversationId) && !findMessage(conversationId, id)) return
  receive(conversationId, [message], findEchoedCopy)
  // The list may know more of it, such as that others have read it.
  useConversationsStore().applyLastMessageToConversation(findMessage(conversationId, id) ?? message)
}

export async function onRemoteMessage(payload: unknown, viewerId: string | null): Promise<void> {
  const wire = normalizeWireMessage(payload)
  if (!wire) return
  const message = mapWireMessage(wire, viewerId)
  const { conversationId } = message
  const holds = holdHistory(conversationId)
  await newestGates.opened(conversationId)
  if (!holds() || !admit([message]).length) return

  const isNew = !findMessage(conversationId, message.id)
  const isOwn = message.senderId === viewerId
  mergeIncoming(message)
  const conversations = useConversationsStore()
  const conversation = conversations.byId.get(conversationId)
  if (isBeingRead(conversationId)) {
    if (!isOwn) void markConversationRead(conversationId)
  } else if (isNew && !isOwn && conversation) {
    // The service's own count may have come first: then it names this message as the last.
    const isCounted = (conversation.lastMessageId ?? 0) >= message.id
    if (!isCounted) conversations.change(conversationId, { unreadCount: conversation.unreadCount + 1 })
  }
  void prefetchMessagesMedia([message])
  // The cache refuses messages of a chat that it does not know.
  if (!conversation) await conversations.ensureConversation(conversationId).catch(() => {})
  // It may have been changed or deleted since, or have come a second time.
  const [latest] = admit([findMessage(conversationId, message.id) ?? message])
  if (!holds() || !latest) return
  if (isOwn && !latest.clientMessageId && !latest.isForwarded)
    void changeCache(() => deleteCachedSendingDuplicates(latest))
  cacheNewMessage(latest)
}

/** An edited text, a preview that was found for its link, or the words of a voice note. */
export async function onRemoteMessageUpdated(payload: unknown, viewerId: string | null): Promise<void> {
  const update = fieldsOf(payload)
  const messageId = idOf(update?.message_id ?? update?.id)
  const conversationId = idOf(update?.conversation_id)
  if (!update || messageId === null || conversationId === null) return

  const transcript = trimmed(update.transcript)
  if (transcript)
    return applyEvent(conversationId, () => {
      patchMessage(conversationId, messageId, { transcript })
      void changeCache(() => setCachedMessageTranscript(messageId, transcript))
    })
  const wire = normalizeWireMessage(payload)
  if (!wire) return
  const { content, isEdited, mentions, linkPreview } = mapWireMessage(wire, viewerId)
  const hasPreview = 'link_preview' in update
  const change = { content, isEdited, mentions, ...(hasPreview ? { linkPreview } : {}) }
  await applyEvent(conversationId, () =>
    hasPreview && !isEdited
      ? showLatePreview(conversationId, messageId, linkPreview)
      : showEdit(conversationId, messageId, change),
  )
}

/** Somebody has read the chat up to this message. */
export async function onRemoteMessageRead(
  { conversationId, userId, messageId }: { conversationId: number; userId: string; messageId: number },
  viewerId: string | null,
): Promise<void> {
  if (!viewerId || userId === viewerId) return
  await applyEvent(conversationId, () => {
    noteReadByOthers(conversationId, messageId, viewerId)
    for (const markRead of [markCachedTextMessagesRead, markCachedOtherMessagesRead])
      void changeCache(() => markRead(conversationId, viewerId, messageId))
  })
}

export async function patchVoiceListenedLocal(conversationId: number, messageId: number): Promise<void> {
  await applyEvent(conversationId, () => {
    patchMessage(conversationId, messageId, { isListened: true })
    void changeCache(() => setCachedMessageListened(messageId, true))
  })
}

export const onRemoteVoiceListened = (payload: {
  conversationId: number
  messageId: number
}): Promise<void> => patchVoiceListenedLocal(payload.conversationId, payload.messageId)

export async function onRemoteReactionUpdated(
  { conversation_id: conversationId, message_id: messageId, reactions }: ReactionUpdate,
  viewerId: string | null,
): Promise<void> {
  const flagged = withViewerReactionFlags(reactions, viewerId)
  await applyEvent(conversationId, () => {
    const message = confirmReactions(conversationId, messageId, flagged)
    // The chat list shows a reaction to the viewer's message until they have seen it.
    if (message && message.senderId === viewerId) void markConversationRead(conversationId)
  })
}

export async function onRemoteMessagePinned(payload: {
  conversationId: number
  messageId: number
  pinned: boolean
  pinnedAt?: string | null
  pinnedBy: string
}): Promise<void> {
  const { conversationId, messageId, pinned } = payload
  const pinnedAt = pinned ? (payload.pinnedAt ?? new Date().toISOString()) : null
  const pinnedBy = pinned ? payload.pinnedBy : null
  await applyEvent(conversationId, () => {
    patchMessage(conversationId, messageId, { pinnedAt, pinnedBy })
    void changeCache(() => setCachedMessagePinned(messageId, pinnedAt, pinnedBy))
  })
}
