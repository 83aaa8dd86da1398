// @vitest-environment node
import { expect, it } from 'vitest'
import type { MentionSpan } from '@/data/types'
import { shorten, textPieces } from './textPieces'

/** Mentions as @name>id, links as <url>. */
const drawn = (body: string, mentions: MentionSpan[] = []) =>
  textPieces(body, mentions, 'nobody')
    .map((piece) => {
      // Plain text stays bare, so a bar in the result marks a cut between two pieces.
      if (piece.kind === 'text') return piece.text
      return piece.kind === 'link' ? `<${piece.url}>` : `${piece.name}>${piece.userId}`
    })
    .join('|')
const mention = (offset: number, length: number, label?: string) => ({ userId: 'u', offset, length, label })

// Quotes and angle brackets end an address and stay behind as text; other schemes, or one without
// a host, give no link.
it.each([
  ['"http://a.b"<http://c.d>', '"|<http://a.b>|"<|<http://c.d>|>'],
  ['javascript:alert(1) ftp://a http://', 'javascript:alert(1) ftp://a http://'],
  ['', ''],
])('finds the addresses in %j', (body, expected) => {
  expect(drawn(body)).toBe(expected)
})

it.each<[string, MentionSpan[], string]>([
  ['🎉 hi @anna!', [mention(6, 5, ' @@Anna ')], '🎉 hi |@Anna>u|!'],
  ['@a @b', [mention(3, 2, 'B'), mention(0, 2, 'A')], '@A>u| |@B>u'],
  ['overlap', [mention(2, 4, 'Late'), mention(0, 3, 'First')], '@First>u|rlap'],
  ['http://a.b', [mention(8, 3, 'Long'), mention(-1, 2, 'Early'), mention(0, 0, 'Empty')], '<http://a.b>'],
  ['@x', [mention(0, 2, ' @')], '@nobody>null'],
])('puts the mentions into %j', (body, mentions, expected) => {
  expect(drawn(body, mentions)).toBe(expected)
})

it('keeps the accents of a language and drops towers of them', () => {
  expect(drawn('Việt e\u0301')).toBe('Việt e\u0301')
  expect(drawn(`z${'\u0301'.repeat(200)}!`)).toBe(`z${'\u0301'.repeat(5)}!`)
})

it('cuts long texts between characters', () => {
  // Three emoji have a length of 6 but count as three characters.
  expect(shorten('🎉🎉🎉', 2)).toBe('🎉🎉…')
  // The length of 4 is over the limit, the two characters are not, so nothing is cut.
  expect(shorten('🎉🎉', 2)).toBe('🎉🎉')
})
