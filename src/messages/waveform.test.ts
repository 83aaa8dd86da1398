/*
 * Takes levels through encoding and back, then pins down what unreadable text, made-up bars and
 * time labels give.
 */
import { expect, it } from 'vitest'
import {
  bucketPeaks,
  decodeWaveformPeaks,
  encodeWaveformPeaks,
  flatWaveformPeaks,
  formatPlaybackTime,
  placeholderWaveformPeaks,
} from './waveform'

it('levels of any number become 40 bars, the loudest of full height', () => {
  const levels = Array.from({ length: 400 }, (_, at) => (at === 399 ? 0.5 : at === 0 ? 0.25 : 0))
  // Each bar covers ten levels, so 0.25 falls into bar 0 and 0.5 into bar 39. Scaled to the
  // loudest, 0.25 is stored as byte 128 and read back as 128/255, about 0.502, hence the rounding.
  const bars = decodeWaveformPeaks(encodeWaveformPeaks(levels))!
  expect(bars).toHaveLength(40)
  expect([bars[0]!.toFixed(1), bars[1], bars[39]]).toEqual(['0.5', 0, 1])
  expect(decodeWaveformPeaks(encodeWaveformPeaks([]))).toEqual(Array(40).fill(0))
  // The spans are cut at 0, 1 and 3, which leaves [3] and [1, 2].
  expect(bucketPeaks([3, 1, 2], 2)).toEqual([3, 2])
})

it('bars that cannot be read give way to made-up ones', () => {
  expect(decodeWaveformPeaks(flatWaveformPeaks())![0]).toBeCloseTo(0.25)
  // The last text is sound base64, but holds 39 bytes instead of 40.
  for (const text of [null, '', '*', btoa('x'.repeat(39))]) expect(decodeWaveformPeaks(text)).toBeNull()
  expect(
    placeholderWaveformPeaks(1)
      .slice(0, 3)
      .map((bar) => bar.toFixed(4)),
  ).toEqual(['0.2738', '0.8247', '0.2587'])
})

it.each([
  [-1, '0:00'],
  [Infinity, '0:00'],
  [59.9, '0:59'],
  [600, '10:00'],
  [3725.2, '62:05'],
])('%s seconds are %s', (seconds, text) => expect(formatPlaybackTime(seconds)).toBe(text))
