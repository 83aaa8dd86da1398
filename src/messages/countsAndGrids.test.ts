/*
 * Table-driven checks of two pure helpers: the plural form picked for a count in a locale, and the
 * grid classes for a number of media.
 */
import { expect, it } from 'vitest'
import { mediaGridColsClass, mediaGridItemClass } from './mediaGrid'
import { pluralCategory } from './pluralCategory'

// Fractions and signs don't matter: in Russian 1.7 counts as one and -3 as few, while 11 is many
// although 21 is one.
it.each<[string, Record<string, number[]>]>([
  ['ru-RU', { one: [1, 21, 1.7], few: [2, 4, 22, -3], many: [0, 5, 11, 12, 14, 20, 111, 112] }],
  ['be', { one: [1], few: [3], many: [13] }],
  ['en', { one: [1, -1], few: [], many: [0, 2, 21] }],
])('finds the text for a number in %s', (locale, forms) => {
  // Each count stays paired with its form, so a failure names the number.
  for (const [form, counts] of Object.entries(forms))
    expect(counts.map((count) => [count, pluralCategory(locale, count)])).toEqual(
      counts.map((count) => [count, form]),
    )
})

// With three media the first fills a two-by-two block, leaving one column for the others.
it.each([
  [1, 'grid-cols-1', 'aspect-video', ''],
  [2, 'grid-cols-2', 'aspect-video', 'aspect-square'],
  [3, 'grid-cols-3 grid-rows-2', 'col-span-2 row-span-2 aspect-video', 'aspect-square'],
  [4, 'grid-cols-3', 'col-span-2', 'aspect-square'],
])('lays out %i media', (count, grid, first, second) => {
  expect(mediaGridColsClass(count)).toBe(grid)
  expect(mediaGridItemClass(count, 0, 'video')).toBe(first)
  if (second) expect(mediaGridItemClass(count, 1)).toBe(second)
})
