// The twelve reactions with pictures of their own. A reaction may also be any other emoji; it then shows itself.
import cry from './cry.svg?inline'
import eyes from './eyes.svg?inline'
import fire from './fire.svg?inline'
import moonFace from './Moon-face-new.svg?inline'
import snail from './snail.svg?inline'
import squintingTongue from './squinting-tongue.svg?inline'

export const quickReactionKeys = [
  'thumbs-up',
  'thumbs-down',
  'heart',
  'fire',
  'squinting',
  'cry',
  'eyes',
  'cursing',
] as const
export const extraReactionKeys = ['snail', 'smile-cat', 'anatomical-heart', 'Moon-face-new'] as const
export const reactionKeys = [...quickReactionKeys, ...extraReactionKeys] as const

/** Only for looking up: a reaction made with `heart` is stored as `heart`. */
const aliases = new Map([
  ['heart', 'kissing-heart'],
  ['squinting', 'squinting-tongue'],
])

const pictures = new Map([
  ['thumbs-up', { url: '/reactions/thumbs-up.svg', glyph: '👍' }],
  ['thumbs-down', { url: '/reactions/thumbs-down.svg', glyph: '👎' }],
  ['kissing-heart', { url: '/reactions/kissing-heart.svg', glyph: '❤️' }],
  ['fire', { url: fire, glyph: '🔥' }],
  ['squinting-tongue', { url: squintingTongue, glyph: '😝' }],
  ['cry', { url: cry, glyph: '😢' }],
  ['eyes', { url: eyes, glyph: '👀' }],
  ['cursing', { url: '/reactions/cursing.svg', glyph: '🤬' }],
  ['snail', { url: snail, glyph: '🐌' }],
  ['smile-cat', { url: '/reactions/smile-cat.svg', glyph: '😸' }],
  ['anatomical-heart', { url: '/reactions/anatomical-heart.svg', glyph: '🫀' }],
  ['Moon-face-new', { url: moonFace, glyph: '🌙' }],
])

const pictureOf = (key: string) => pictures.get(aliases.get(key) ?? key)

export const hasReactionAsset = (key: string): boolean => pictureOf(key) !== undefined
export const reactionAssetUrl = (key: string): string | null => pictureOf(key)?.url ?? null

/** The character for a reaction; a bullet for a named one that this build does not know. */
export const reactionGlyph = (key: string): string =>
  pictureOf(key)?.glyph ?? (/^[A-Za-z0-9_-]+$/.test(key) ? '•' : key)
