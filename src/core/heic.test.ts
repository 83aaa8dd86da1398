/*
 * Replaces the converter, so no image is decoded, and checks how photos are recognised, renamed
 * and kept when converting fails.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { convertHeicToJpeg, isHeicFile } from './heic'

const converter = vi.hoisted(() => ({ canConvertHeic: () => true, heicToJpeg: vi.fn() }))
vi.mock('./platform/heicConverter', () => converter)
beforeEach(() => void converter.heicToJpeg.mockResolvedValue(new Blob(['jpeg'])))

// A type, when present, outweighs the name: 'x.heic' of type image/jpeg is none. The ending counts
// only without a type, and needs its dot.
it.each([
  ['x', 'IMAGE/HEIC', true],
  ['IMG_1.HEIF', '', true],
  ['x.heic', 'image/jpeg', false],
  ['heic', '', false],
])('tells %s of type "%s"', (name, type, isHeic) => {
  expect(isHeicFile({ name, type } as File)).toBe(isHeic)
})

// Removing the ending from '.heic' leaves nothing, so 'photo' steps in.
it.each([
  ['holiday.HEIC', 'holiday.jpg'],
  ['.heic', 'photo.jpg'],
])('makes %s a JPEG named %s', async (name, converted) => {
  const file = await convertHeicToJpeg(new File(['heic'], name, { lastModified: 5 }))
  expect([file.name, file.type, file.lastModified]).toEqual([converted, 'image/jpeg', 5])
})

it('leaves a photo as it is when it cannot be converted', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  converter.heicToJpeg.mockRejectedValue(new Error('broken'))
  const photo = new File(['heic'], 'a.heic')
  expect(await convertHeicToJpeg(photo)).toBe(photo)
})
