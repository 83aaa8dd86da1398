// A file that was picked to be sent, and what its message shows of it until the service has it.
import type { AttachmentType, Message, MessageAttachment, MessageType } from '@/data/types'
import { isBlobUrl } from './mediaSources'

export interface PendingAttachment {
  file: File
  /** The picture to show, or the video itself; empty while there is none */
  previewUrl: string
  videoPreviewUrl?: string
  previewIsVideo?: boolean
  previewLoading?: boolean
  width?: number
  height?: number
  /** Of a video */
  durationSeconds?: number
}

export const isVideoMimeType = (mimeType: string): boolean => mimeType.startsWith('video/')

/** For a file that is sent without having waited in a composer. */
export function withPreview(file: File): PendingAttachment {
  const address = /^(image|video)\//.test(file.type) ? URL.createObjectURL(file) : ''
  return { file, previewUrl: address, previewIsVideo: isVideoMimeType(file.type) }
}

/** Music is a file like any other: only voice notes are audio. */
export function attachmentTypeOf(mimeType: string): AttachmentType {
  if (mimeType.startsWith('image/')) return 'image'
  return isVideoMimeType(mimeType) ? 'video' : 'file'
}

export const messageTypeOf = (attachments: readonly AttachmentType[]): MessageType =>
  (['image', 'video'] as const).find((type) => attachments.includes(type)) ?? 'file'

/** Unsent attachments are numbered -1, -2, ... and keep their number when another one is cancelled. */
export const attachmentIdOf = (fileIndex: number): number => -(fileIndex + 1)
export const fileIndexOf = ({ id }: Pick<MessageAttachment, 'id'>): number => -id - 1

export const optimisticAttachments = (
  picked: readonly PendingAttachment[],
  isVideoCircle = false,
): MessageAttachment[] =>
  picked.map(({ file, previewUrl, videoPreviewUrl, previewIsVideo = false, ...measured }, index) => ({
    id: attachmentIdOf(index),
    mediaId: '',
    type: isVideoCircle ? 'video' : attachmentTypeOf(file.type),
    fileName: file.name,
    fileSize: file.size,
    mimeType: file.type || 'application/octet-stream',
    width: measured.width,
    height: measured.height,
    durationSeconds: measured.durationSeconds,
    isVideoCircle,
    localUrl: previewIsVideo ? undefined : previewUrl || undefined,
    localVideoUrl: videoPreviewUrl || (previewIsVideo ? previewUrl : undefined),
    localPreviewIsVideo: previewIsVideo,
  }))

/** The addresses of picked files in a message */
export const previewsOf = ({ attachments }: Pick<Message, 'attachments'>): string[] =>
  attachments
    .flatMap(({ localUrl = '', localVideoUrl = '' }) => [localUrl, localVideoUrl])
    .filter((address) => isBlobUrl(address))

/** Frees those that no picture or video of these messages shows any more. */
export function revokePreviews(addresses: string[], messages: readonly Message[]): void {
  const pictures = messages.flatMap(({ attachments }) =>
    attachments.filter(({ type, isVideoCircle }) => type !== 'audio' || isVideoCircle),
  )
  const shown = new Set(previewsOf({ attachments: pictures }))
  for (const address of addresses) if (!shown.has(address)) URL.revokeObjectURL(address)
}
