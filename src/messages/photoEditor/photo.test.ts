import { expect, it, vi } from 'vitest'
import { filterPixels, filtersOf, filterText, neutral, presets } from './filters'
import { drawPhoto, flipped } from './renderPhoto'

const preset = (name: string) => presets.find((one) => one.name === name)!

it('adjustments come before the preset, and neutral ones not at all', () => {
  // 120 percent becomes 1.2, while brightness and saturation at 100 become 1 and are dropped.
  expect(filterText(filtersOf({ ...neutral, contrast: 120 }, preset('Warm')))).toBe(
    'contrast(1.2) sepia(0.3) saturate(1.2) hue-rotate(-10deg)',
  )
  expect(filterText(filtersOf(neutral, preset('Normal')))).toBe('none')
})

// The colours that Chromium's own filters make of rgb(200, 100, 50).
it.each<[string, number[]]>([
  ['Vivid', [255, 85, 0, 255]],
  ['Warm', [213, 107, 72, 255]],
  ['Cool', [151, 117, 28, 255]],
  ['B&W', [118, 118, 118, 255]],
  ['Fade', [207, 115, 67, 216]],
  ['Sharp', [209, 86, 24, 255]],
])('%s by hand looks as the web view shows it', (name, expected) => {
  // The clamped array rounds and limits after each filter. Vivid first gives 249, 89, 9, then
  // contrast gives 261, 85 and -3, stored as 255, 85, 0.
  const pixel = Uint8ClampedArray.of(200, 100, 50, 255)
  filterPixels(pixel, preset(name).filters)
  // The small tolerance allows for rounding: Fade's opacity gives 217 here against 216.
  pixel.forEach((value, at) => expect(Math.abs(value - expected[at]!)).toBeLessThanOrEqual(3))
})

type Point = [x: number, y: number]

/** Where the canvas puts the corner that was the photo's upper left one. */
function cornerOf(degrees: number, isMirrored: boolean, left = 0, top = 0): number[] {
  // A canvas applies the transform that was called last to a point first, so each step is put in
  // front.
  const steps: ((point: Point) => Point)[] = []
  const drawImage = vi.fn()
  const surface = {
    translate: (byX: number, byY: number) => steps.unshift(([x, y]) => [x + byX, y + byY]),
    scale: (byX: number, byY: number) => steps.unshift(([x, y]) => [x * byX, y * byY]),
    rotate: (angle: number) => {
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
      steps.unshift(([x, y]) => [x * cos - y * sin, x * sin + y * cos])
    },
    drawImage,
  }
  drawPhoto(surface, new Image(), { degrees, isMirrored }, { width: 300, height: 400 }, left, top)
  const [, x, y] = drawImage.mock.calls[0]!
  return steps.reduce((point, step) => step(point), [x, y] as Point).map(Math.round)
}

it('a photo is mirrored as it was taken and then turned, and cut where the frame begins', () => {
  // At 90 degrees the photo is 400 by 300 and its corner starts at (-200, -150). Turning gives
  // (150, -200), and moving by half the canvas gives (300, 0).
  expect(cornerOf(0, false)).toEqual([0, 0])
  expect(cornerOf(90, false)).toEqual([300, 0])
  expect(cornerOf(90, true)).toEqual([300, 400])
  expect(cornerOf(270, false, 10, 20)).toEqual([-10, 380])
})

it.each([0, 90, 180, 270])('left and right change places in a photo turned by %i degrees', (degrees) => {
  const [x, y] = cornerOf(degrees, false)
  const turn = flipped({ degrees, isMirrored: false })
  // Mirrored on a canvas 300 wide, x becomes 300 - x and y stays. Joined as text, -0 and 0 are
  // equal.
  expect(cornerOf(turn.degrees, turn.isMirrored).join()).toBe([300 - x!, y].join())
})
