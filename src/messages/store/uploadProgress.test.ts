/*
 * Drives the upload store on a fake clock and checks the ring value and message status it leaves.
 * The timed tests report progress and byte counts through the function that trackUpload returns,
 * then move the clock across the waits of 220 ms, 1 s and 30 s. A closing table checks which phase
 * a value stands for.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { resetUserData } from '@/core/userDataReset'
import { uploadPhaseOf } from '../repository/uploadPhase'
import { newLocalCopy } from './localCopy'
import { addLocalCopy, findMessage } from './state'
import { showSent, trackUpload, uploadProgressOf } from './uploadProgress'

const id = 8_000_000_000_000_001
const status = () => findMessage(1, id)?.status
const seconds = (count: number) => vi.advanceTimersByTime(count * 1000)

beforeEach(() => {
  vi.useFakeTimers()
  const file = { id, conversationId: 1, senderId: 'anna', senderName: '', type: 'video' as const }
  // The watchdog marks only a message it finds with the status "sending", so the copy must be in
  // the state first.
  addLocalCopy(newLocalCopy({ ...file, clientMessageId: 'c' }))
})
afterEach(async () => {
  await resetUserData()
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})

it('lets a large file take its time, and gives up one that stands still', () => {
  const report = trackUpload(1, id)
  for (let bytes = 0; bytes < 10; bytes += 1) {
    report(40, bytes)
    seconds(29)
  }
  // Still 9 bytes, so the watchdog is not restarted: 29 s and 1 s more make up its 30 s.
  report(40, 9)
  expect(status()).toBe('sending')
  seconds(1)
  expect(status()).toBe('failed')
  report(41, 10)
  expect(uploadProgressOf(id)).toBeUndefined()
})

it('shows that the service works on the files, unless it is done within a second', () => {
  const report = trackUpload(1, id)
  report(88, 9)
  seconds(0.9)
  // Comes 0.9 s after 88 and cancels the step to 92 that was due at 1 s.
  report(96, 9)
  seconds(1)
  expect(uploadProgressOf(id)).toBe(96)

  const next = trackUpload(1, id)
  next(88, 9)
  seconds(1)
  expect(uploadProgressOf(id)).toBe(92)
  // Stops the watchdog and starts the step anew: 1 s until 92, then 30 s of silence.
  next(88, 10) // the last bytes of a large file
  seconds(31)
  expect(status()).toBe('failed')
})

it('shows the full ring for a moment', () => {
  trackUpload(1, id)(96, 9)
  showSent(id)
  expect(uploadProgressOf(id)).toBe(100)
  seconds(0.22)
  expect(uploadProgressOf(id)).toBeUndefined()
})

it.each([
  ['video', 88, 'uploading'],
  ['video', 92, 'processing'],
  ['video', 96, 'sending'],
  ['image', 92, 'sending'],
  ['audio', 92, 'sending'],
  ['image', 100, 'sent'],
] as const)('calls a message with one %s at %i %s', (type, progress, phase) => {
  expect(uploadPhaseOf(progress, { attachments: [{ type }] })).toBe(phase)
})
