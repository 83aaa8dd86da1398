/*
 * Checks the moment chosen for a poster and the test for black frames.
 */
import { expect, it } from 'vitest'
import { isBlankFrame, posterSecond } from './videoPoster'

// 5 % of 10 s would be 0.5, so the cap of 0.12 applies.
it.each([
  [1, 0.05],
  [10, 0.12],
  [Infinity, 0],
  [NaN, 0],
])('takes the picture of a video of %d s at %d s', (duration, second) => {
  expect(posterSecond(duration)).toBe(second)
})

it.each([
  ['black', 96, true],
  ['a dark scene with a light in it', 94, false],
])('tells %s from a picture', (_, darkPixels, isBlank) => {
  const pixels = Array.from({ length: 100 }, (__, index) =>
    index < darkPixels ? [5, 5, 5, 255] : [99, 99, 99, 255],
  )
  expect(isBlankFrame(pixels.flat())).toBe(isBlank)
})
