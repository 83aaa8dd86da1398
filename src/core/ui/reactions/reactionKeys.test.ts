/*
 * Checks that each reaction key leads to a picture, inline or under `public` as seen from the
 * working directory, and that unknown keys fall back to a character.
 */
import { existsSync } from 'node:fs'
import { expect, it } from 'vitest'
import { hasReactionAsset, reactionAssetUrl, reactionGlyph, reactionKeys } from './reactionKeys'

it('has a picture behind every key', () => {
  for (const key of reactionKeys) {
    const url = reactionAssetUrl(key) ?? ''
    expect(url.startsWith('data:image/svg+xml') || existsSync(`public${url}`), key).toBe(true)
  }
})

// Case counts in a key, and `constructor` finds nothing because the lookup is a Map. A bullet
// needs at least one plain character, so an empty key stays empty.
it.each([
  ['heart', true, '❤️'],
  ['kissing-heart', true, '❤️'],
  ['squinting', true, '😝'],
  ['Moon-face-new', true, '🌙'],
  ['moon-face-new', false, '•'],
  ['constructor', false, '•'],
  ['🥳', false, '🥳'],
  ['', false, ''],
])('%j has a picture: %s, and the character %s', (key, picture, glyph) => {
  expect(hasReactionAsset(key)).toBe(picture)
  expect(reactionGlyph(key)).toBe(glyph)
})
