// Sending pictures, videos, files, voice notes and circles. The message is there at once; its files follow.
import type { Message, MessageReplyRef } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { maxMessageLength, newClientMessageId, nextTempMessageId } from '../messageRules'
import {
  attachmentIdOf,
  messageTypeOf,
  optimisticAttachments,
  previewsOf,
  type PendingAttachment,
} from '../pendingAttachment'
import { holdMedia } from '../repository/mediaSend'
import type { ParcelFile, ParcelLabel } from '../repository/parcel'
import { cacheLocalCopy, newLocalCopy } from './localCopy'
import { deliverMedia } from './mediaDelivery'
import { addLocalCopy, findMessage, sendError } from './state'
import type { SendOptions } from './texts'

/** Answers whether the message was accepted, waits for a connection, or is only shown as asked. */
export async function sendMediaAttachments(
  conversationId: number,
  senderId: string,
  senderName: string,
  picked: readonly PendingAttachment[],
  caption = '',
  replyTo: MessageReplyRef | null = null,
  kindOverride?: 'video_circle',
  options: SendOptions = {},
): Promise<boolean> {
  const content = caption.trim()
  // The length counts after trimming, so blanks at the ends never make a caption too long. Each
  // call also clears the error of the one before, which leaves an empty selection to answer false
  // without an error.
  sendError.value = content.length > maxMessageLength ? 'too_long' : null
  if (!picked.length || sendError.value) return false
  // A call that resumes has to bring the tempId of the copy already shown. With a fresh one, send
  // would find no message and answer false.
  const { tempId = nextTempMessageId(), clientMessageId = newClientMessageId() } = options
  if (!options.resume) {
    const attachments = optimisticAttachments(picked, kindOverride === 'video_circle')
    const copy = newLocalCopy({
      id: tempId,
      conversationId,
      senderId,
      senderName,
      clientMessageId,
      attachments,
      type: kindOverride ?? messageTypeOf(attachments.map(({ type }) => type)),
      content: content || null,
      replyTo,
    })
    // Files and attachments are matched by their index, so both must keep the order of the
    // selection.
    const files = picked.map(({ file, width, height, durationSeconds, ...preview }, index) => {
      // A video whose preview is a still picture sends that picture along as its poster. If the
      // preview is itself a video, as with a circle, there is none.
      const isPoster = attachments[index]?.type === 'video' && !preview.previewIsVideo
      const posterUrl = isPoster ? preview.previewUrl : undefined
      return { id: attachmentIdOf(index), file, width, height, durationSeconds, posterUrl }
    })
    show(copy, files, { clientMessageId, voice: null })
  }
  // A deferred message counts as accepted once it is shown and its files are held. A later call
  // with resume and the same tempId sends it.
  return options.deferSend || send(conversationId, tempId)
}

export const sendVideoCircle = (
  conversationId: number,
  senderId: string,
  senderName: string,
  { blob, localUrl, durationSec }: { blob: Blob; localUrl: string; durationSec: number },
  replyTo?: MessageReplyRef | null,
): Promise<boolean> => {
  const file = new File([blob], 'circle.mp4', { type: 'video/mp4' })
  const picked = [{ file, previewUrl: localUrl, previewIsVideo: true, durationSeconds: durationSec }]
  return sendMediaAttachments(conversationId, senderId, senderName, picked, '', replyTo, 'video_circle')
}

/** The service knows three formats by name. */
function voiceFile(recording: Blob): File {
  // Parameters are cut off, so audio/webm;codecs=opus becomes audio/webm and the file voice.webm.
  // A recording without a type counts as audio/mp4.
  const type = recording.type.replace(/;.*/, '').trim() || 'audio/mp4'
  const name = ['webm', 'ogg'].find((format) => type.includes(format))
  if (name) return new File([recording], `voice.${name}`, { type })
  // Whatever is neither webm nor ogg is named voice.m4a. A type with mp4 or aac in it is kept,
  // while audio/x-m4a, for one, becomes audio/mp4.
  return new File([recording], 'voice.m4a', { type: /mp4|aac/.test(type) ? type : 'audio/mp4' })
}

export async function sendVoice(
  conversationId: number,
  senderId: string,
  senderName: string,
  recording: Blob,
  durationSeconds: number,
  waveformPeaks: string,
  replyTo: MessageReplyRef | null = null,
): Promise<boolean> {
  sendError.value = null
  // One id serves the message, its only attachment and the held file, which is how the file is
  // matched to what the chat shows.
  const id = nextTempMessageId()
  const clientMessageId = newClientMessageId()
  const file = voiceFile(recording)
  const { name: fileName, type: mimeType, size: fileSize } = file
  const copy = newLocalCopy({
    id,
    conversationId,
    senderId,
    senderName,
    clientMessageId,
    type: 'voice',
    waveformPeaks,
    durationSeconds,
    mediaSize: fileSize,
    replyTo,
    attachments: [
      {
        id,
        mediaId: '',
        type: 'audio',
        fileName,
        fileSize,
        mimeType,
        durationSeconds,
        isVideoCircle: false,
        localUrl: URL.createObjectURL(recording),
      },
    ],
  })
  const voice = { seconds: durationSeconds, peaks: waveformPeaks }
  show(copy, [{ id, file }], { clientMessageId, voice })
  return send(conversationId, id)
}

function show(
  copy: Message,
  files: ParcelFile[],
  sent: Pick<ParcelLabel, 'clientMessageId' | 'voice'>,
): void {
  // All of this happens before the first await of the callers, so the message is visible at once.
  // It has to be in the list before send, which gives up on a message it does not find, and its
  // files have to be held before deliverMedia asks for them.
  addLocalCopy(copy)
  cacheLocalCopy(copy)
  useConversationsStore().applyLastMessageToConversation(copy)
  const { id: tempId, conversationId, senderId, senderName, type, content, replyTo } = copy
  const whose = { tempId, conversationId, senderId, senderName, type }
  const label = { ...whose, caption: content ?? '', replyToId: replyTo?.id ?? null, ...sent }
  holdMedia(label, files, previewsOf(copy))
}

async function send(conversationId: number, tempId: number): Promise<boolean> {
  // A piece that was shown earlier may have been deleted since.
  if (!findMessage(conversationId, tempId)) return false
  // A queued message counts as accepted, since the outbox sends it later. Null, for instance after
  // a change of user, answers false but sets no error, because there is no failure to show.
  const outcome = await deliverMedia(conversationId, tempId)
  if (outcome?.state === 'failed') sendError.value = 'send_failed'
  return outcome !== null && outcome.state !== 'failed'
}
