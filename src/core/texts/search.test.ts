/*
 * Pins how names are compared: case, outer spaces and ё against е make no difference, while й and
 * и stay different letters.
 */
import { expect, it } from 'vitest'
import { matchesSearch } from './search'

it.each([
  ['алена', 'Алёна', true],
  ['АЛЁНА ', 'Алена', true],
  ['петр', 'ПЕ\u0308ТР', true],
  ['Пе\u0308тр', 'Пётр', true],
  ['андреи', 'Андрей', false],
  ['андрей', 'Андреи\u0306', true],
])('looks for "%s" in "%s": %s', (query, name, isFound) => {
  expect(matchesSearch(query, null, name)).toBe(isFound)
})
