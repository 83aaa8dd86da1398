/*
 * Pins down that a code behind /join/ may have any length, as "XyZ" has, while one written by
 * itself needs at least six characters, which "abc12" lacks.
 */
import { expect, it } from 'vitest'
import { joinCodeFromText } from './joinCode'

it.each([
  ['  abc_DEF-12 ', 'abc_DEF-12'],
  ['abc12', ''],
  ['hello world', ''],
  ['https://parlivo.example/join/XyZ', 'XyZ'],
  ['https://parlivo.example/join/abc?x=1', 'abc'],
  ['https://parlivo.example/join/abc/#top', 'abc'],
  ['Join us: http://localhost/join/starry-night see you there', 'starry-night'],
  ['https://parlivo.example/join/', ''],
  ['https://parlivo.example/join/?code=abcdef', ''],
  ['', ''],
])('finds in "%s" the code "%s"', (text, code) => {
  expect(joinCodeFromText(text)).toBe(code)
})
