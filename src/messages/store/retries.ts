// Second tries of what was not sent, and taking single files back from what is being sent.
import { isNetworkOnline } from '@/core/platform/network'
import type { Message } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { isTempMessageId, newClientMessageId } from '../messageRules'
import { messageTypeOf, previewsOf, revokePreviews } from '../pendingAttachment'
import { canTakeBackFile, isMediaHeld, takeBackFile } from '../repository/mediaSend'
import { postPostShareMessage, postStickerMessage } from '../repository/messages'
import { queueAgain } from '../repository/outbox'
import { beingPosted } from '../repository/uploadPhase'
import { deleteMessage } from './deletion'
import { cacheLocalCopy } from './localCopy'
import { deliverMedia } from './mediaDelivery'
import { findMessage, listOf, patchMessage, sendError } from './state'
import { deliver, sendText } from './texts'
import { uploadProgressOf } from './uploadProgress'

/** Sends the text again as the same message: the service may have it already, and only its answer was lost. */
export async function retryText(
  conversationId: number,
  senderId: string,
  senderName: string,
  message: Message,
): Promise<boolean> {
  const { id: tempId, type, status, content, replyTo, linkPreview, clientMessageId, mentions } = message
  if (type !== 'text' || status !== 'failed' || !content?.trim()) return false
  patchMessage(conversationId, tempId, { status: 'sending' })
  return sendText(conversationId, senderId, senderName, content, replyTo, linkPreview, {
    tempId,
    clientMessageId,
    mentions,
    resume: true,
  })
}

/** The outbox gives the files back after a restart. Without a local database there is none, and they are gone. */
export function canSendAgain({ id, type, attachments }: Message): boolean {
  if (type === 'text' || type === 'sticker' || type === 'post_share') return true
  return isMediaHeld(id) || attachments.some(({ localUrl, localVideoUrl }) => localUrl || localVideoUrl)
}

/** Sends anything but a text again; a message with files that is stuck gets a new start. */
export async function retryMedia(conversationId: number, message: Message): Promise<boolean> {
  const { id: tempId, type } = message
  if (type === 'text' || !isTempMessageId(tempId)) return false
  const copy = patchMessage(conversationId, tempId, { status: 'sending' })
  if (!copy) return false
  sendError.value = null
  if (type === 'sticker' || type === 'post_share') return deliver('retry', copy, () => postAgain(copy))
  if (!(await isNetworkOnline()) && (await queueAgain(tempId))) {
    cacheLocalCopy(copy)
    return true
  }
  const outcome = await deliverMedia(conversationId, tempId)
  if (outcome?.state !== 'failed') return outcome !== null
  const isLostVoice = type === 'voice' && outcome.isLost
  sendError.value = isLostVoice ? 'voice_retry_expired' : 'send_failed'
  return false
}

function postAgain({
  conversationId,
  senderId,
  clientMessageId = newClientMessageId(),
  ...copy
}: Message): Promise<Message> {
  const { postShare, replyTo } = copy
  if (postShare) return postPostShareMessage(conversationId, postShare, clientMessageId, senderId)
  const { mediaId = '', width, height } = copy.attachments[0] ?? {}
  const sticker = { mediaId, emoji: copy.content ?? '', width, height }
  return postStickerMessage(conversationId, sticker, clientMessageId, senderId, replyTo?.id)
}

export const retryVoice = async (
  conversationId: number,
  _senderId: string,
  _senderName: string,
  message: Message,
): Promise<boolean> =>
  message.type === 'voice' && message.status === 'failed' && retryMedia(conversationId, message)

/** Whether `cancelMediaAttachment` can still do something: not once all files of an album are in a message. */
export function canCancelAttachments({ id, attachments }: Message): boolean {
  // Screens ask again when the progress changes.
  const isBeingPosted = (uploadProgressOf(id) ?? 0) >= beingPosted
  return isTempMessageId(id) && (attachments.length === 1 || (!isBeingPosted && canTakeBackFile(id)))
}

/** Takes back one file of a message that is being sent, or the message when it has no other. */
export async function cancelMediaAttachment(
  conversationId: number,
  tempId: number,
  attachmentId: number,
): Promise<void> {
  const message = findMessage(conversationId, tempId)
  const cancelled = message?.attachments.find(({ id }) => id === attachmentId)
  if (!message || !cancelled || !isTempMessageId(tempId)) return
  const attachments = message.attachments.filter((attachment) => attachment !== cancelled)
  if (!attachments.length) return deleteMessage(conversationId, tempId)
  if (!takeBackFile(tempId, attachmentId)) return
  const type =
    message.type === 'video_circle' ? message.type : messageTypeOf(attachments.map((one) => one.type))
  const rest = patchMessage(conversationId, tempId, { attachments, type })
  if (rest) {
    cacheLocalCopy(rest)
    useConversationsStore().applyLastMessageToConversation(rest)
  }
  revokePreviews(previewsOf({ attachments: [cancelled] }), listOf(conversationId))
}
