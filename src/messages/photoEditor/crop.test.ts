/*
 * Checks the frame's arithmetic on bare numbers, without a photo or a canvas. Every drag starts
 * from one shared frame, which works because `dragCrop` returns a new object and leaves its
 * argument alone.
 */
import { expect, it } from 'vitest'
import { dragCrop, largestCrop, wholePhoto, type Crop, type Grip } from './crop'

/**
 * Reaches from 0.2 to 0.6 both ways, so a corner has 0.8 of room to the right or down and 0.6 to
 * the left or up.
 */
const crop: Crop = { x: 0.2, y: 0.2, width: 0.4, height: 0.4 }
const topLeft = { right: false, bottom: false }
const topRight = { right: true, bottom: false }
const bottomRight = { right: true, bottom: true }

// For instance, the top right corner dragged by 0.4 asks for a width of 0.8, but a square has only
// 0.6 of height above its bottom edge, so both sides become 0.6.
it.each<{
  name: string
  grip: Grip
  by: [number, number]
  aspect?: number
  result: [number, number, number, number]
}>([
  { name: 'the middle stops at the edge', grip: 'middle', by: [0.9, -0.1], result: [0.6, 0.1, 0.4, 0.4] },
  {
    name: 'a corner leaves the opposite one alone',
    grip: topLeft,
    by: [0.1, -0.1],
    result: [0.3, 0.1, 0.3, 0.5],
  },
  { name: 'a corner stops at the edge', grip: bottomRight, by: [0.9, 0.9], result: [0.2, 0.2, 0.8, 0.8] },
  {
    name: 'a corner keeps a smallest frame',
    grip: topRight,
    by: [-0.9, 0.9],
    result: [0.2, 0.55, 0.05, 0.05],
  },
  {
    name: 'a fixed shape follows the width',
    grip: topLeft,
    by: [0.1, 0],
    aspect: 1,
    result: [0.3, 0.3, 0.3, 0.3],
  },
  {
    name: 'a fixed shape stops where its height ends',
    grip: topRight,
    by: [0.4, 0],
    aspect: 1,
    result: [0.2, 0, 0.6, 0.6],
  },
  {
    name: 'a flat shape keeps a smallest height',
    grip: bottomRight,
    by: [-0.9, 0],
    aspect: 2,
    result: [0.2, 0.2, 0.1, 0.05],
  },
])('$name', ({ grip, by: [x, y], aspect = null, result }) => {
  const dragged = dragCrop(crop, grip, x, y, aspect)
  // Rounded because sums such as 0.1 + 0.2 miss the written decimals slightly.
  const values = [dragged.x, dragged.y, dragged.width, dragged.height].map((value) =>
    Number(value.toFixed(6)),
  )
  expect(values).toEqual(result)
})

it('a shape begins as large as the photo lets it', () => {
  expect(largestCrop(0.75)).toEqual({ x: 0.125, y: 0, width: 0.75, height: 1 })
  expect(largestCrop(2)).toEqual({ x: 0, y: 0.25, width: 1, height: 0.5 })
  expect(largestCrop(null)).toEqual(wholePhoto)
})
