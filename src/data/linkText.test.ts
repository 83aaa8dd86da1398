// @vitest-environment node
import { expect, it } from 'vitest'
import { addressesIn, linkText } from './linkText'

const long = 'a'.repeat(40)

it.each([
  ['https://a.example/Минск?b=1#c', 'https://a.example/Минск?b=1#c'],
  // Whatever looks like the site is not shown.
  ['https://bank.example:443\u202e@evil.example/in', 'https://evil.example/in'],
  ['https:\\/bank.example@evil.example\\@bank.example', 'https://evil.example\\@bank.example'],
  ['https://evil.example/\u202emoc.knab//:sptth', 'https://evil.example/moc.knab//:sptth'],
  ['https://evil\u202e.example', 'https://evil.example'], // opens nothing
  // Letters
  ['https://xn--d1acpjx3f.xn--p1ai:8080/a', 'https://яндекс.рф:8080/a'],
  ['http://www.пример.бел', 'http://www.пример.бел'],
  ['https://правительство.рф', 'https://правительство.рф'],
  ['https://аррӏе.com', 'https://xn--80ak6aa92e.com'],
  ['https://bücher.example', 'https://xn--bcher-kva.example'],
  ['https://аpple.рф', 'https://xn--pple-43d.рф'], // the first letter alone is Cyrillic
  // Long ones
  [`https://${long}`, `https://${long}`],
  [`https://a.example/${long}1`, 'https://a.example/aaaaaa…aaaaaaaaaaaaaaaaa1'],
  [`https://bank.example.${long}.example/${long}`, `https://bank.example.${long}.example…${'a'.repeat(18)}`],
])('shows %j as %j', (address, expected) => {
  expect(linkText(address)).toBe(expected)
})

it.each([
  ['Read https://a.example/b. Or not', 'https://a.example/b'],
  ['Do you know https://a.example/?b=1,2!?', 'https://a.example/?b=1,2'],
  ['Https://a.example/v1.5/#!/b...', 'Https://a.example/v1.5/#!/b'],
  // Brackets
  ['(see https://a.example/B_(c)).', 'https://a.example/B_(c)'],
  ['https://a.example/#(b:!(),c:(d:1))&e[]=(f:!()), later', 'https://a.example/#(b:!(),c:(d:1))&e[]=(f:!())'],
  [
    'https://a.example/?q=1)+b, then (c: https://a.example/d)!',
    'https://a.example/?q=1)+b',
    'https://a.example/d',
  ],
  ['[here](https://a.example/b)*', 'https://a.example/b'],
  // Apostrophes and quotation marks
  ["https://a.example/Joe's+Pizza', or", "https://a.example/Joe's+Pizza"],
  ["https://a.example/Farmers'+Market/Rock_'n'_Roll", "https://a.example/Farmers'+Market/Rock_'n'_Roll"],
  ["https://a.example's news", 'https://a.example'],
  ["'https://a.example/b.','https://a.example/c'", 'https://a.example/b', 'https://a.example/c'],
  ['«https://a.example/b»,‘https://a.example/c.’', 'https://a.example/b', 'https://a.example/c'],
  ['https://a.example/«B»', 'https://a.example/«B»'],
])('finds the addresses in %j', (text, ...expected) => {
  expect(addressesIn(text).map(({ url }) => url)).toEqual(expected)
})
