/*
 * Checks that a `/g/` link or a bare number yields a positive safe integer, and other text null.
 */
import { expect, it } from 'vitest'
import { groupLink, parseGroupLink } from './groupLink'

it.each([
  [groupLink(42), 42],
  [' https://chat.example.org/g/7?from=qr ', 7],
  ['#15', 15],
  ['15', 15],
  ['https://chat.example.org/g/7x', null],
  ['my group 15', null],
  ['0', null],
  ['99999999999999999999', null],
  ['', null],
])('finds the group in "%s": %s', (text, id) => {
  expect(parseGroupLink(text)).toBe(id)
})
