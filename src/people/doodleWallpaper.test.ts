/*
 * Holds down what is drawn from a seed: a hash fixes the exact text of twelve pictures, and 200
 * other seeds fix how many doodles a tile and a banner may have.
 */
import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { doodleBannerImage, doodleWallpaperTile } from './doodleWallpaper'

/**
 * The picture is percent-encoded, so the groups, one for each doodle, are found only after
 * decoding.
 */
const doodlesIn = (image: string) => decodeURIComponent(image).match(/<g /g)?.length ?? 0
const seeds = Array.from({ length: 200 }, (_, index) => `user-${index}`)

it('gives every chat the pattern that it has always had', () => {
  const pictures = ['u-101', 'conversation:7', ''].flatMap((seed) =>
    [false, true].flatMap((isDark) => [doodleWallpaperTile(seed, isDark), doodleBannerImage(seed, isDark)]),
  )
  // Another value here means that everybody's chats look different after the update.
  expect(createHash('sha256').update(pictures.join()).digest('hex').slice(0, 16)).toBe('27a9fad333485bbb')
})

it('fills every pattern', () => {
  const tiles = seeds.map((seed) => doodlesIn(doodleWallpaperTile(seed, false)))
  // 19 plus 0 to 3 extra; both ends must turn up among the seeds.
  expect([Math.min(...tiles), Math.max(...tiles)]).toEqual([19, 22])
  const banners = seeds.map((seed) => doodlesIn(doodleBannerImage(seed, false)))
  expect(Math.min(...banners)).toBeGreaterThan(0)
  expect(Math.max(...banners)).toBe(10)
})
