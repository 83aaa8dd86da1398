// A message with files on its way to the service: the files go up one after another, then the message that names them is
// posted. Its sender may take back single files, or all of it, at any moment.
import { isRefusal } from '@/data/chatTransport'
import {
  deleteMedia,
  mediaDebugLog,
  mediaDebugWarn,
  uploadChatMedia,
  type MediaUploadResult,
} from '@/data/mediaApi'
import type { Message, MessageType } from '@/data/types'
import { withMeasures } from '../measures'
import { maxVoiceBytes } from '../messageRules'
import { postMediaMessage, postVoiceMessage, type VoiceNote } from './mediaPosts'
import { postTurns } from './turns'
import { allUploaded, beingPosted } from './uploadPhase'

export interface ParcelFile {
  /** That of the attachment which shows it */
  id: number
  file: File
  width?: number
  height?: number
  durationSeconds?: number
  /** A still picture of a video */
  posterUrl?: string
  /** Present once the service has the file: a second attempt goes on where the first one ended. */
  upload?: MediaUploadResult
}

export interface ParcelLabel {
  tempId: number
  /** The service takes each one once, however often the parcel is sent. */
  clientMessageId: string
  conversationId: number
  senderId: string
  senderName: string
  type: MessageType
  caption: string
  replyToId: number | null
  voice: VoiceNote | null
}

/** How far the parcel has come (uploadPhase.ts), and how many bytes have left since it was made. */
export type ReportProgress = (progress: number, bytes: number) => void

/** An empty file counts too, or an album of them would never move. */
const weightOf = ({ file }: ParcelFile): number => Math.max(1, file.size)
const sum = (weights: number[]): number => weights.reduce((total, weight) => total + weight, 0)

export class Parcel {
  private attempt: symbol | null = null
  private transfer: { file: ParcelFile; controller: AbortController } | null = null
  /** A message that names the files is on the service, or may be: single ones can't be taken out of it any more. */
  mayBePosted = false
  private isPosting = false
  private bytes = 0
  /** The service has the message. */
  isDelivered = false

  constructor(
    readonly label: ParcelLabel,
    /** Without those that were taken back */
    public files: ParcelFile[],
  ) {}

  /**
   * Answers the service's message, or nothing when the parcel was taken back or set off anew meanwhile. A new attempt
   * ends the one before.
   */
  async deliver(report: ReportProgress): Promise<Message | null> {
    if (!this.files.length) return null
    this.stop()
    const attempt = Symbol()
    this.attempt = attempt
    try {
      report(this.progressWith(null, 0), this.bytes)
      for (let next = this.nextFile(); next; next = this.nextFile()) {
        await this.upload(next, report)
        if (this.attempt !== attempt) return null
      }
      // What was written before it is posted before it, however long the files took.
      return await postTurns.take(this.label.conversationId, async () =>
        this.attempt === attempt && this.files.length ? this.post(report) : null,
      )
    } catch (error) {
      if (this.attempt !== attempt || !this.files.length) return null
      throw error
    }
  }

  /** Ends the running attempt and leaves everything as it is. */
  stop(): void {
    this.attempt = null
    this.transfer?.controller.abort()
  }

  /** Takes back one file, or all. Answers whether it could. */
  takeBack(fileId?: number): boolean {
    if (fileId !== undefined && this.mayBePosted) return false
    const gone = this.files.filter(({ id }) => fileId === undefined || id === fileId)
    this.files = this.files.filter((file) => !gone.includes(file))
    mediaDebugLog('send', 'cancel_file', { tempId: this.label.tempId, fileId, left: this.files.length })
    if (!this.isPosting) discard(gone) // else the message is under way that names them
    if (this.transfer && gone.includes(this.transfer.file)) this.transfer.controller.abort()
    return true
  }

  private nextFile = (): ParcelFile | undefined => this.files.find(({ upload }) => !upload)

  private progressWith(uploading: ParcelFile | null, loaded: number): number {
    const done = this.files.map((file) => {
      if (file.upload) return weightOf(file)
      return file === uploading ? Math.min(loaded, weightOf(file)) : 0
    })
    return Math.round((sum(done) / sum(this.files.map(weightOf))) * allUploaded)
  }

  private async upload(next: ParcelFile, report: ReportProgress): Promise<void> {
    if (this.label.voice && !(next.file.size > 0 && next.file.size <= maxVoiceBytes))
      throw new Error('voice_file_too_large')
    const controller = new AbortController()
    this.transfer = { file: next, controller }
    let loaded = 0
    const onProgress = (_percent: number, bytes: number) => {
      if (controller.signal.aborted) return
      this.bytes += bytes - loaded
      loaded = bytes
      report(this.progressWith(next, loaded), this.bytes)
    }
    try {
      // One that was deleted or changed since it was picked would look like a bad line, and be tried for ever.
      await next.file.slice(0, 1).arrayBuffer()
      const accepted = await uploadChatMedia(next.file, onProgress, controller.signal)
      const upload = await withMeasures(accepted, next.file, next)
      if (this.files.includes(next)) next.upload = upload
      else discard([{ ...next, upload }])
    } catch (error) {
      if (!controller.signal.aborted) throw error
    }
    if (this.files.length) report(this.progressWith(null, 0), this.bytes)
  }

  private async post(report: ReportProgress): Promise<Message> {
    const { conversationId, type, caption, voice, replyToId, clientMessageId } = this.label
    const posted = this.files
    const uploads = posted.flatMap(({ upload }) => upload ?? [])
    const options = { clientMessageId, replyToId, isVideoCircle: type === 'video_circle' }
    const names = posted.map(({ file }) => file.name)
    report(beingPosted, this.bytes)
    this.mayBePosted = this.isPosting = true
    let message: Message
    try {
      message = voice
        ? await postVoiceMessage(conversationId, uploads[0]!, posted[0]!.file.type, voice, options)
        : await postMediaMessage(conversationId, uploads, caption, names, options)
    } catch (error) {
      // The service may no longer have the files of a message that it refuses.
      if (isRefusal(error)) {
        this.mayBePosted = false
        for (const file of this.files) delete file.upload
      }
      throw error
    } finally {
      this.isPosting = false
      if (!this.files.length) discard(posted)
    }
    this.isDelivered = true
    return message
  }
}

const warnOf = (event: string) => (error: unknown) =>
  mediaDebugWarn('send', `${event}_delete_failed`, { error: String(error) })

/** Nobody waits for this: a file that stays on the service is in no message. */
function discard(files: ParcelFile[]): void {
  for (const { upload } of files)
    if (upload) void deleteMedia(upload.media_id).catch(warnOf('cancel_uploaded'))
}
