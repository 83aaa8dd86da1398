// Messages that name files which the service already has.
import { LONG_REQUEST_TIMEOUT_MS } from '@/core/session/http'
import { getSessionUserId } from '@/core/session/generation'
import type { MediaUploadResult } from '@/data/mediaApi'
import type { Message } from '@/data/types'
import { newClientMessageId } from '../messageRules'
import { messageTypeOf } from '../pendingAttachment'
import { postMessage } from './messages'

interface PostOptions {
  clientMessageId?: string
  replyToId?: number | null
}

/**
 * Adds what every media message shares: the client id, the reply and the long timeout. A missing
 * `clientMessageId` gets a fresh one on each call, so whoever may post the same message twice must
 * pass its own id, or the service takes the second try for a new message.
 */
const post = (
  conversationId: number,
  body: Record<string, unknown>,
  { clientMessageId = newClientMessageId(), replyToId }: PostOptions,
): Promise<Message> =>
  postMessage(
    conversationId,
    { ...body, client_message_id: clientMessageId, reply_to_message_id: replyToId ?? undefined },
    getSessionUserId() ?? '',
    { timeoutMs: LONG_REQUEST_TIMEOUT_MS },
  )

/**
 * `||` also drops an empty file name and a duration of 0. A thumbnail id of its own wins; with
 * only `has_thumbnail` set, the upload's own `media_id` stands in for it.
 */
const attachmentOf = (upload: MediaUploadResult, fileName?: string) => ({
  media_id: upload.media_id,
  // Music goes out as a file: the service's kind for it is that of voice notes.
  type: upload.media_type === 'audio' ? 'file' : upload.media_type,
  mime_type: upload.mime_type,
  file_size: upload.file_size,
  file_name: fileName || undefined,
  width: upload.width,
  height: upload.height,
  duration_seconds: upload.duration_seconds || undefined,
  thumbnail_media_id: upload.thumbnail_media_id || (upload.has_thumbnail ? upload.media_id : undefined),
})

/** `fileNames` in the order of the uploads. */
export async function postMediaMessage(
  conversationId: number,
  uploads: MediaUploadResult[],
  caption = '',
  fileNames: string[] = [],
  { isVideoCircle = false, ...options }: PostOptions & { isVideoCircle?: boolean } = {},
): Promise<Message> {
  if (!uploads.length) throw new Error('no_attachments')
  // Matched by index: where `fileNames` is shorter than `uploads`, the rest go without a name.
  const attachments = uploads.map((upload, index) => attachmentOf(upload, fileNames[index]))
  // In a video circle each attachment becomes 'video', whatever its upload said. Otherwise the
  // message type follows from the types `attachmentOf` chose, so music already counts as 'file'
  // here.
  const content = isVideoCircle
    ? {
        type: 'video_circle',
        is_video_circle: true,
        attachments: attachments.map((one) => ({ ...one, type: 'video', is_video_circle: true })),
      }
    : { type: messageTypeOf(attachments.map(({ type }) => type)), attachments }
  return post(conversationId, { body: caption.trim(), ...content }, options)
}

export interface VoiceNote {
  seconds: number
  /** 40 heights of the wave, as base64 */
  peaks: string
}

/**
 * Sets the type back to 'audio' after `attachmentOf` has made a 'file' of it, and puts the
 * recorder's `mimeType` in place of the upload's. Both overrides must stay behind the spread to
 * take effect.
 */
export const postVoiceMessage = (
  conversationId: number,
  upload: MediaUploadResult,
  mimeType: string,
  { seconds, peaks }: VoiceNote,
  options: PostOptions = {},
): Promise<Message> =>
  post(
    conversationId,
    {
      body: '',
      type: 'voice',
      duration_seconds: seconds,
      mime_type: mimeType,
      waveform_peaks: peaks,
      attachments: [{ ...attachmentOf(upload), type: 'audio', mime_type: mimeType }],
    },
    options,
  )
