// How a voice note is drawn: 40 bars, sent along with it as one byte each in base64, and its time.
import { bytesOf } from '@/core/platform/base64'

const barCount = 40

const encode = (bytes: Uint8Array): string => btoa(String.fromCharCode(...bytes))

/** The loudest bar gets the whole height. */
function encodeBars(bars: number[]): string {
  const loudest = Math.max(...bars, 1e-8)
  return encode(Uint8Array.from(bars, (bar) => Math.round(Math.min(bar / loudest, 1) * 255)))
}

/** The loudest level of each of `count` equal spans. */
export function bucketPeaks(levels: readonly number[], count: number): number[] {
  const edge = (bucket: number) => Math.floor((bucket * levels.length) / count)
  return Array.from({ length: Math.max(0, count) }, (_, bucket) =>
    levels.slice(edge(bucket), edge(bucket + 1)).reduce((peak, level) => Math.max(peak, level), 0),
  )
}

/** From levels that were measured while recording. */
export const encodeWaveformPeaks = (levels: readonly number[]): string =>
  encodeBars(bucketPeaks(levels, barCount))

/** From a finished recording. Fails when the device cannot decode it. */
export async function computeWaveformPeaks(recording: Blob): Promise<string> {
  if (typeof OfflineAudioContext === 'undefined') throw new Error('OfflineAudioContext unavailable')
  const decoder = new OfflineAudioContext(1, 1, 44_100)
  const samples = (await decoder.decodeAudioData(await recording.arrayBuffer())).getChannelData(0)
  const perBar = Math.max(1, Math.floor(samples.length / barCount))
  const bars = Array.from({ length: barCount }, (_, bar) =>
    samples
      .subarray(bar * perBar, (bar + 1) * perBar)
      .reduce((peak, level) => Math.max(peak, Math.abs(level)), 0),
  )
  return encodeBars(bars)
}

/** For a note whose recording cannot be measured */
export const flatWaveformPeaks = (): string => encode(new Uint8Array(barCount).fill(64))

/** Heights from 0 to 1, or nothing for a text that holds no bars. */
export function decodeWaveformPeaks(text: string | null | undefined): number[] | null {
  try {
    const bytes = bytesOf(text ?? '')
    return bytes.length === barCount ? Array.from(bytes, (byte) => byte / 255) : null
  } catch {
    return null
  }
}

/** Looks like speech, and the same each time for the same message. */
export function placeholderWaveformPeaks(messageId: number): number[] {
  let noise = Math.abs(messageId) % 997
  return Array.from({ length: barCount }, (_, bar) => {
    noise = (noise * 7919 + bar * 17) % 233_280
    return 0.25 + (noise / 233_280) * 0.7
  })
}

/** "1:05"; notes of an hour still count in minutes. */
export function formatPlaybackTime(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
