// @vitest-environment node
import { expect, it } from 'vitest'
import { splitLongText } from './splitLongText'

const a = (times: number) => 'a'.repeat(times)

// With a limit of 12, a cut must begin at index 4 or later. The paragraph in 'aaaa\n \nb' begins
// at 4 and wins; the one in 'a\n\nbbbb' begins at 1, so the line break at 7 is taken.
it.each([
  ['a blank text', ' \n ', 9, []],
  ['a text that just fits once it is trimmed', `  ${a(9)}  `, 9, [a(9)]],
  ['a text without a place to cut', a(21), 9, [a(9), a(9), a(3)]],
  ['after a paragraph, though a line and a word end later', 'aaaa\n \nb\nc dddd', 12, ['aaaa', 'b\nc dddd']],
  ['after a line where the paragraph ends too early', 'a\n\nbbbb\ncc dddd', 12, ['a\n\nbbbb', 'cc dddd']],
  ['after a sentence', 'aa bb. cc dd ee', 12, ['aa bb.', 'cc dd ee']],
  ['after a word', 'aaaaa bbb ccccc', 12, ['aaaaa bbb', 'ccccc']],
  ['in a word when the only space is in the first third', `a ${a(12)}`, 12, [`a ${a(10)}`, 'aa']],
  ['beside an emoji, not through it', `${a(8)}😀bb`, 9, [a(8), '😀bb']],
])('cuts %s', (_where, text, limit, pieces) => {
  expect(splitLongText(text, limit)).toEqual(pieces)
})

it('allows as much as one message may hold', () => {
  expect(splitLongText(a(5000))).toHaveLength(1)
  // No limit is given, so maxMessageLength applies, and the last piece holds what remains.
  expect(splitLongText(a(12_000)).map(({ length }) => length)).toEqual([5000, 5000, 2000])
})
