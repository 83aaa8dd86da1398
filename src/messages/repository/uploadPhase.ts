// How far a message with files has come, as one number: 0 to 88 while its files upload, up to 95 while the service works
// on them, from 96 on while the message itself is posted, and 100 once it is accepted.
import type { TextParams } from '@/core/i18n'
import type { MessageAttachment } from '@/data/types'

export const allUploaded = 88
export const beingPosted = 96

export type UploadPhase = 'uploading' | 'processing' | 'sending' | 'sent'
type Files = { attachments: readonly Pick<MessageAttachment, 'type'>[] }

/** Only videos are processed; for everything else that is a part of sending. */
export function uploadPhaseOf(progress: number | undefined, { attachments }: Files): UploadPhase | null {
  if (progress === undefined) return null
  if (progress >= 100) return 'sent'
  if (progress <= allUploaded) return 'uploading'
  const isProcessed = progress < beingPosted && attachments.some(({ type }) => type === 'video')
  return isProcessed ? 'processing' : 'sending'
}

/** Stops at 95 %: whoever reads 100 takes the message for sent. */
export function uploadDisplayPercent(progress: number): number {
  const uploaded = Math.min(allUploaded, Math.max(0, Math.round(progress)))
  return Math.round((uploaded / allUploaded) * 95)
}

const texts = 'messenger.conversation.composer'
const phaseKeys = {
  uploading: `${texts}.uploadStageMedia`,
  processing: `${texts}.processing`,
  sending: `${texts}.sending`,
} as const

/** Over a picture or video: its ring shows the percentage, so only the other phases have words. */
export function uploadOverlayCaptionKey(progress: number | undefined, message: Files) {
  const phase = uploadPhaseOf(progress, message)
  return phase === 'processing' || phase === 'sending' ? { key: phaseKeys[phase] } : null
}

/** In the line below a message. */
export function uploadStageCaptionKey(progress: number | undefined, message: Files) {
  const phase = uploadPhaseOf(progress, message)
  if (phase === null) return null
  if (phase === 'processing') return { key: phaseKeys.processing }
  if (phase !== 'uploading') return { key: `${texts}.uploadStageMessagePending` as const }
  const params: TextParams = { percent: uploadDisplayPercent(progress ?? 0) }
  return { key: phaseKeys.uploading, params }
}
