/*
 * Checks how prices, totals, rarity colours and item keys are written. The functions read the
 * locale from the shared translator, so it is set before each test. The items are built from a
 * minimal one, overridden field by field.
 */
import { beforeEach, expect, it } from 'vitest'
import { translator } from '@/core/i18n'
import { formatSteamPrice, showcaseTotal, steamItemKey, steamRarityColor } from './steamDisplay'

beforeEach(() => void (translator.locale.value = 'ru'))

const item = (fields: object) => ({
  appid: 1,
  class_id: '7',
  name: '',
  image_url: '',
  rarity_color: '',
  ...fields,
})

// The dots next to the rouble sign and between thousands match whichever space character the
// formatter puts there.
it.each([
  [150_000, 'RUB', /^1.500.₽$/],
  [9999, 'RUB', /^99,99.₽$/],
  [0, undefined, /^0,00.₽$/],
  [250, '??', /^2\.50 \?\?$/],
])('writes %i of %s', (price_cents, price_currency, expected) => {
  expect(formatSteamPrice({ price_cents, price_currency })).toMatch(expected)
})

it('knows no price where there is none', () => {
  expect(formatSteamPrice({ price_cents: null })).toBeNull()
  expect(showcaseTotal([item({}), item({ price_cents: null })])).toBeNull()
  expect(showcaseTotal([item({}), item({ price_cents: 100, price_currency: 'USD' })])).toContain('$')
})

it.each([
  ['cd4643', '#cd4643'],
  ['#CD4643', '#CD4643'],
  ['red', 'transparent'],
  ['', 'transparent'],
])('draws the rarity "%s" as %s', (rarity_color, color) => {
  // The item has no `instance_id`, so its key ends in the default '0'.
  expect([steamRarityColor(item({ rarity_color })), steamItemKey(item({}))]).toEqual([color, '7_0'])
})
