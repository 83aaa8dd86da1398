// Sending what needs no upload: texts, stickers and posts to share; and changing a text that was sent.
import { holdSession } from '@/core/session/generation'
import type { LinkPreview, MentionSpan, Message, MessageReplyRef, PostShareRef } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import {
  isTempMessageId,
  maxMessageLength,
  mentionsKept,
  newClientMessageId,
  nextTempMessageId,
} from '../messageRules'
import { cacheNewMessage } from '../repository/continuity'
import {
  postPostShareMessage,
  postStickerMessage,
  postTextMessage,
  stickerFile,
  updateMessageText,
  type Sticker,
} from '../repository/messages'
import { changeTurns, postTurns } from '../repository/turns'
import { addStickerRecent } from '../stickerRecents'
import { showEdit } from './edits'
import { cacheLocalCopy, newLocalCopy } from './localCopy'
import { addLocalCopy, findMessage, isWithdrawn, sendError, settleSend } from './state'

/** A text too long for one message goes out in pieces: all are shown first, then they are sent one after another. */
export interface SendOptions {
  tempId?: number
  clientMessageId?: string
  /** Only show the message */
  deferSend?: boolean
  /** Send what was shown before under the same ids */
  resume?: boolean
}

/** Answers whether the message was accepted, or only shown as asked; `sendError` says what was wrong. */
export async function sendText(
  conversationId: number,
  senderId: string,
  senderName: string,
  text: string,
  replyTo: MessageReplyRef | null = null,
  linkPreview?: LinkPreview | null,
  options: SendOptions & { mentions?: MentionSpan[] } = {},
): Promise<boolean> {
  const content = checkedText(text)
  if (!content) return false
  const { tempId = nextTempMessageId(), clientMessageId = newClientMessageId(), mentions } = options
  const copy = newLocalCopy({
    id: tempId,
    conversationId,
    senderId,
    senderName,
    type: 'text',
    clientMessageId,
    content,
    // The service names them only in its answer.
    mentions: mentions?.map((span) => ({
      ...span,
      label: content.slice(span.offset, span.offset + span.length),
    })),
    linkPreview: linkPreview ?? null,
    replyTo,
  })
  if (!options.resume) show(copy)
  if (options.deferSend) return true
  return deliver('sendText', findMessage(conversationId, tempId) ?? copy, () =>
    postTextMessage(conversationId, content, clientMessageId, senderId, {
      replyToId: replyTo?.id,
      quote: replyTo?.quote,
      linkPreview,
      mentions,
    }),
  )
}

export async function sendSticker(
  conversationId: number,
  senderId: string,
  senderName: string,
  sticker: Sticker,
  replyTo: MessageReplyRef | null = null,
): Promise<boolean> {
  sendError.value = null
  const { mediaId, emoji, width, height } = sticker
  if (!mediaId) return false
  addStickerRecent(sticker)
  const clientMessageId = newClientMessageId()
  const copy = newLocalCopy({
    id: nextTempMessageId(),
    conversationId,
    senderId,
    senderName,
    type: 'sticker',
    clientMessageId,
    content: emoji.trim() || null,
    replyTo,
    attachments: [
      { id: -1, mediaId, type: 'sticker', ...stickerFile, fileSize: 0, width, height, isVideoCircle: false },
    ],
  })
  show(copy)
  return deliver('sendSticker', copy, () =>
    postStickerMessage(conversationId, sticker, clientMessageId, senderId, replyTo?.id),
  )
}

export async function sendPostShare(
  conversationId: number,
  senderId: string,
  senderName: string,
  postShare: PostShareRef,
): Promise<boolean> {
  sendError.value = null
  if (!postShare.postId) return false
  const clientMessageId = newClientMessageId()
  const copy = newLocalCopy({
    id: nextTempMessageId(),
    conversationId,
    senderId,
    senderName,
    type: 'post_share',
    clientMessageId,
    postShare,
  })
  show(copy)
  return deliver('sendPostShare', copy, () =>
    postPostShareMessage(conversationId, postShare, clientMessageId, senderId),
  )
}

/** The trimmed text; nothing when there is none, or too much. */
function checkedText(text: string): string | null {
  const content = text.trim()
  sendError.value = content.length > maxMessageLength ? 'too_long' : null
  return sendError.value ? null : content
}

function show(copy: Message): void {
  addLocalCopy(copy)
  cacheLocalCopy(copy)
}

/** Posts what the copy shows and puts the answer in its place. */
export async function deliver(name: string, copy: Message, post: () => Promise<Message>): Promise<boolean> {
  const holds = holdSession()
  const answer = await postTurns.take(copy.conversationId, async () => {
    // While it waited its sender may have deleted it, or left: the next user must not be the one who posts it.
    if (!holds() || isWithdrawn(copy)) return null
    try {
      return await post()
    } catch (error) {
      if (holds()) console.error(`[messageRepository] ${name} failed:`, error)
      return { ...copy, status: 'failed' as const }
    }
  })
  if (!answer || !holds()) return false
  const shown = settleSend(copy.conversationId, copy.id, answer)
  if (!shown) return false
  if (isTempMessageId(shown.id)) cacheLocalCopy(shown)
  else cacheNewMessage(shown)
  useConversationsStore().applyLastMessageToConversation(shown, copy)
  if (shown.status === 'failed') sendError.value = 'send_failed'
  return shown.status !== 'failed'
}

export async function editText(
  conversationId: number,
  messageId: number,
  text: string,
  linkPreview?: LinkPreview | null,
): Promise<boolean> {
  const content = checkedText(text)
  if (!content) return false
  const holds = holdSession()
  const message = () => findMessage(conversationId, messageId)
  return changeTurns.take(messageId, async () => {
    const before = message()
    try {
      if (holds()) await updateMessageText(conversationId, messageId, content, linkPreview)
    } catch (error) {
      // The event that tells of the new text may come where the answer is lost.
      if (holds() && message()?.content === content && before?.content !== content) return true
      if (!holds()) return false
      console.error('[messagesStore] editText failed:', error)
      sendError.value = 'send_failed'
      return false
    }
    if (!holds()) return false
    // An event may have brought a later text before this answer came.
    if (message()?.content !== before?.content) return true
    const preview = linkPreview === undefined ? {} : { linkPreview }
    const mentions = before && mentionsKept(before, content)
    showEdit(conversationId, messageId, { content, isEdited: true, mentions, ...preview })
    return true
  })
}
