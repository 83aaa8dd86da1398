// @vitest-environment node
import { expect, it } from 'vitest'
import { getsKeys, type Occasion } from './useComposerFocus'

/**
 * The ground for each row, which overrides only what matters to it. Nothing has the keys here, so
 * a phone's refusal of 'late' comes from isAtDesk alone.
 */
const phone = {
  isAtDesk: false,
  isLost: true,
  isSearching: false,
  isForwarding: false,
  isPickingSticker: false,
}
const desk = { ...phone, isAtDesk: true }

// What happened, the occasion, the situation, and whether the field takes the keys. The desk rows
// for 'opened' set one obstacle at a time, as each must be enough by itself.
it.each<[string, Occasion, Partial<typeof phone>, boolean]>([
  ['an answer is begun on a phone', 'asked', phone, true],
  ['a message was sent on a phone', 'done', phone, false],
  ['a message was sent with a click', 'done', { ...desk, isLost: false }, true],
  ['somebody chooses who gets a message, and types', 'done', { ...desk, isForwarding: true }, false],
  ['a chat opens on a phone', 'opened', phone, false],
  ['a chat opens beside the list', 'opened', { ...desk, isLost: false }, true],
  ['its code comes while somebody searches', 'opened', { ...desk, isSearching: true }, false],
  ['messages wait for the chat that gets them', 'opened', { ...desk, isForwarding: true }, false],
  ['somebody is quicker and picks a sticker', 'opened', { ...desk, isPickingSticker: true }, false],
  ['a failure is told and nothing has the keys', 'late', desk, true],
  ['a failure is told while somebody writes elsewhere', 'late', { ...desk, isLost: false }, false],
  ['a failure is told on a phone', 'late', phone, false],
])('when %s, the field gets the keys: %4$s', (_what, occasion, now, expected) => {
  // Calls the bare rule, so neither a document nor a store is needed.
  expect(getsKeys(occasion, { ...phone, ...now })).toBe(expected)
})
