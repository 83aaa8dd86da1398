/*
 * Checks the name of the finished JPEG: only the last extension is replaced, and where nothing
 * else remains, the fallback steps in.
 */
import { expect, it } from 'vitest'
import { jpegNamed } from './bakeStoryImage'

it.each([
  ['IMG_0042.HEIC', 'IMG_0042.jpg'],
  ['holiday.photo.png', 'holiday.photo.jpg'],
  ['.jpg', 'story.jpg'],
  ['sunset', 'sunset.jpg'],
])('names the picture made of %s %s', (name, finished) => {
  const { name: given, type } = jpegNamed(new Blob(['x']), new File(['x'], name), 'story')
  expect([given, type]).toEqual([finished, 'image/jpeg'])
})
