// @vitest-environment node
import { expect, it } from 'vitest'
import { linkText } from './linkText'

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
