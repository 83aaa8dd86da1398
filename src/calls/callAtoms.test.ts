/*
 * Holds the initials and the colour drawn for a name against a table and against a second way of
 * working them out, which cannot overflow unnoticed.
 */
import { expect, it } from 'vitest'
import { callAvatarColor, callInitials } from './callAvatar'

it.each([
  ['  Anna  Maria   Sokolova ', 'AM'],
  ['ben', 'B'],
  ['  ', ''],
])('shortens "%s"', (name, initials) => expect(callInitials(name)).toBe(initials))

it('finds a colour for a name of any length', () => {
  // 31-fold sums that leave 32 bits: worked out with whole numbers of any size
  const exact = (name: string) => {
    // "Ben" is 66, 101, 110: 66 * 31 + 101 = 2147, then 2147 * 31 + 110 = 66667, and 66667 % 6 =
    // 1, the second colour.
    const hash = [...name].reduce(
      (sum, sign) => BigInt.asIntN(32, sum * 31n + BigInt(sign.charCodeAt(0))),
      0n,
    )
    return Number((hash < 0n ? -hash : hash) % 6n)
  }
  const colors = ['#7c3aed', '#2563eb', '#db2777', '#0d9488', '#d97706', '#16a34a']
  for (const name of ['', 'Ben', 'Анна Соколова', 'Somebody with a very long name, and then some more'])
    expect(callAvatarColor(name)).toBe(colors[exact(name)])
})
