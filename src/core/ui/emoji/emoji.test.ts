/*
 * Checks the emoji on offer and the list of recent ones, which is read from and written to
 * localStorage. Storage is emptied before each test, so no picks carry over.
 */
import { beforeEach, expect, it } from 'vitest'
import { beginUserSession } from '@/core/session/generation'
import { emojiCategories } from './emojiCategories'
import { readRecentEmojis, rememberRecentEmoji } from './recentEmojis'

beforeEach(() => {
  localStorage.clear()
  beginUserSession('anna')
})

it('offers each emoji once, in the form that is drawn in colour', () => {
  expect(emojiCategories.map(({ id, emojis }) => [id, emojis.length])).toEqual([
    ['smileys', 100],
    ['gestures', 60],
    ['hearts', 40],
    ['animals', 80],
    ['food', 80],
    ['activities', 60],
    ['travel', 50],
    ['objects', 70],
    ['symbols', 80],
  ])
  const all = emojiCategories.flatMap(({ emojis }) => emojis)
  // The lengths above add up to 620 as well, so a repeated emoji would make the set smaller.
  expect(new Set(all).size).toBe(620)
  expect(all.filter((emoji) => emoji.includes('\uFE0F'))).toHaveLength(78)
  // The pattern takes only one whole recommended sequence: two emoji without a space between them
  // fail, as does one that lacks its U+FE0F.
  expect(all.filter((emoji) => !new RegExp('^\\p{RGI_Emoji}$', 'v').test(emoji))).toEqual([])
  for (const { tab, emojis } of emojiCategories) expect(emojis).toContain(tab)
})

it('puts what was picked last in front and keeps 24', () => {
  const [faces] = emojiCategories
  // Picking 0 to 24 pushes out 0. Picking 5 again then moves it before 24, and the empty pick
  // changes nothing.
  for (const emoji of faces!.emojis.slice(0, 25)) rememberRecentEmoji(emoji)
  rememberRecentEmoji(faces!.emojis[5]!)
  rememberRecentEmoji('')
  const recent = readRecentEmojis()
  expect(recent).toHaveLength(24)
  expect(recent.slice(0, 2)).toEqual([faces!.emojis[5], faces!.emojis[24]])
  expect(recent).not.toContain(faces!.emojis[0])
})

it.each([
  ['{"a":1}', []],
  ['not JSON', []],
  ['["👍",7,"",null,"❤️"]', ['👍', '❤️']],
])('reads %s as %j', (stored, recent) => {
  localStorage.setItem('parlivo.recentEmojis', stored)
  expect(readRecentEmojis()).toEqual(recent)
})
