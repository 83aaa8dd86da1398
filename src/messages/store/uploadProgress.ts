// How far messages with files have come, apart from the messages: a tick redraws the ring that shows it and nothing else.
import { shallowReactive } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import type { ReportProgress } from '../repository/parcel'
import { allUploaded, beingPosted } from '../repository/uploadPhase'
import { findMessage, patchMessage } from './state'

/** Once everything has left, the service may have to convert a video. */
const processing = { value: 92, afterMs: 1000 }
const silenceMs = 30_000
const sentMs = 220

interface Upload {
  /** The most that has left so far */
  bytes: number
  step?: ReturnType<typeof setTimeout>
  watchdog?: ReturnType<typeof setTimeout>
}

const uploads = new Map<number, Upload>()
const shown = shallowReactive(new Map<number, number>())

/** 0 to 100 while a message is being sent (uploadPhase.ts); nothing before and after. */
export const uploadProgressOf = (messageId: number): number | undefined => shown.get(messageId)

export function endUpload(messageId: number): void {
  const { step, watchdog } = uploads.get(messageId) ?? {}
  clearTimeout(step)
  clearTimeout(watchdog)
  uploads.delete(messageId)
  shown.delete(messageId)
}

/**
 * Shows what an attempt to send reports. Where nothing moves any more the message is marked as failed, so that it can be
 * sent anew; the attempt may still succeed.
 */
export function trackUpload(conversationId: number, tempId: number): ReportProgress {
  endUpload(tempId)
  const upload: Upload = { bytes: -1 }
  uploads.set(tempId, upload)

  function watch(): void {
    clearTimeout(upload.watchdog)
    upload.watchdog = setTimeout(() => {
      endUpload(tempId)
      if (findMessage(conversationId, tempId)?.status === 'sending')
        patchMessage(conversationId, tempId, { status: 'failed' })
    }, silenceMs)
  }

  function process(): void {
    upload.step = undefined // rounded to 88, the last bytes of a large file may still be on their way
    shown.set(tempId, processing.value)
    watch()
  }

  return (progress, bytes) => {
    if (uploads.get(tempId) !== upload) return
    shown.set(tempId, progress)
    const isUploaded = progress >= allUploaded && progress < beingPosted
    if (isUploaded) {
      clearTimeout(upload.watchdog)
      upload.step ??= setTimeout(process, processing.afterMs)
    } else {
      clearTimeout(upload.step)
      upload.step = undefined
      // Large files take longer than that for one step of the scale.
      if (progress >= beingPosted || bytes > upload.bytes) watch()
    }
    upload.bytes = Math.max(upload.bytes, bytes)
  }
}

/** For a message that nobody sends and that only shows how it looks. Answers how to end it. */
export function pretendUpload(messageId: number, progress: number): () => void {
  shown.set(messageId, progress)
  return () => void shown.delete(messageId)
}

/** Lets the full ring be seen for a moment. */
export function showSent(messageId: number): void {
  endUpload(messageId)
  shown.set(messageId, 100)
  uploads.set(messageId, { bytes: 0, step: setTimeout(() => endUpload(messageId), sentMs) })
}

onUserDataReset(() => [...uploads.keys()].forEach(endUpload))
