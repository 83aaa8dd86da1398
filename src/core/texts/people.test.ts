// How people, their phones and their times are written.
import { computed } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { avatarColorClass, getInitials } from '../ui/avatar'
import { contactDisplayName, contactInitials, contactMatchesQuery, contactTelHref } from './contactCard'
import { formatContactPhone } from './contactPhone'
import { translator } from '../i18n'
import { formatLastSeen, formatMoment, formatShortDate } from './moments'

// Ten digits beginning with 9 get the +7 that they lack. Other numbers are grouped in threes from
// the end, so 375291234567 becomes 375 291 234 567. Six digits are still too few and keep their
// dashes.
it.each([
  ['8 (999) 123-45-67', '+7 999 123-45-67'],
  [9991234567, '+7 999 123-45-67'],
  ['+375 29 123 45 67', '+375 291 234 567'],
  ['123-45-67', '1 234 567'],
  [' 12-34-56 ', '12-34-56'],
  ['no phone', 'no phone'],
  ['  ', ''],
  [null, ''],
])('writes the phone %s as "%s"', (phone, shown) => {
  expect(formatContactPhone(phone)).toBe(shown)
})

it('shortens names to initials', () => {
  // An emoji may consist of several code points and still counts as one character; cut by index,
  // it would fall to pieces.
  const names = ['@@anna maria ivanova', ' борис ', '@', 'ünal', '🇧🇾 Minsk', '👩‍👩‍👧 ❤️‍🔥', '👍🏽 é', '🏴󠁧󠁢󠁥󠁮󠁧󠁿 प्रिया']
  expect(names.map(getInitials)).toEqual(['AM', 'Б', '?', 'Ü', '🇧🇾M', '👩‍👩‍👧❤️‍🔥', '👍🏽É', '🏴󠁧󠁢󠁥󠁮󠁧󠁿प'])
  expect(contactInitials({ first_name: 'Anna Maria', last_name: 'Ivanova' })).toBe('AM')
  // A first name of blanks counts as none, so the nickname steps in, with one letter even when it
  // has two words.
  expect(contactInitials({ first_name: ' ', nickname: 'max power' })).toBe('M')
  expect(contactInitials({})).toBe('?')
})

// A negative seed has to end at a colour, too: -1 gets the one of 7.
it.each([
  [7, 'violet'],
  [8, 'blue'],
  [-1, 'violet'],
  ['ab', 'indigo'],
])('colours %s %s', (seed, colour) => {
  expect(avatarColorClass(seed)).toBe(`avatar-${colour}`)
})

it('names a contact and finds it', () => {
  translator.locale.value = 'en'
  const anna = { first_name: 'Anna', last_name: null, nickname: 'Lake', phone: '89991234567' }
  expect(contactDisplayName(anna)).toBe('Anna')
  expect(contactDisplayName({ nickname: 'lake' })).toBe('')
  expect(contactDisplayName({ nickname: ' ' })).toBe('Anonymous user')
  // The empty query finds everybody. `8999` stands only in the phone as it was stored, `999
  // 123-45` only in the formatted one, which is why the search gets both.
  expect(
    ['', 'ann', 'lake', '8999', '999 123-45', 'ben'].map((query) => contactMatchesQuery(anna, query)),
  ).toEqual([true, true, true, true, true, false])
  expect(contactTelHref('+7 (999) 123-45-67')).toBe('tel:+79991234567')
  expect(contactTelHref('1-234')).toBeUndefined()
})

const zone = process.env.TZ
// Runs before the tests above as well. The zone has to be set before the date is made: the text
// names no zone and is read as local time. Berlin lost an hour in the night to 29 March 2026,
// which the table below needs.
beforeEach(() => {
  process.env.TZ = 'Europe/Berlin'
  vi.useFakeTimers({ now: new Date('2026-03-30T12:30:00') })
})
afterEach(() => {
  process.env.TZ = zone
  vi.useRealTimers()
})

// Now is 12:30. A moment 59 seconds ago and one still ahead both give less than one minute. 61
// minutes are told by the clock, as it is the same day; 23:50 is yesterday after less than 13
// hours. Six days are still counted, the seventh gives a date.
it.each([
  ['2026-03-30T12:29:01', 'just now'],
  ['2026-03-30T13:00:00', 'just now'],
  ['2026-03-30T11:31:00', '59 min'],
  ['2026-03-30T11:29:00', '11:29'],
  ['2026-03-29T23:50:00', '23:50'],
  // The clocks changed in the night to the 29th, so two days are 47 hours.
  ['2026-03-28T00:10:00', '2 d'],
  ['2026-03-24T12:30:00', '6 d'],
  ['2026-03-23T12:30:00', '23 Mar'],
  ['soon', ''],
  [null, ''],
])('says when %s was: %s', (moment, expected) => {
  translator.locale.value = 'en'
  const said = formatLastSeen(moment, translator.t, 'en-GB')
  // The words around the expected part belong to the translation. An empty text is contained in
  // every other, so it has to be compared as a whole.
  if (expected) expect(said).toContain(expected)
  else expect(said).toBe('')
})

it('ends a row with the time of today or the day before it', () => {
  expect(formatShortDate('2026-03-30T09:05:00')).toBe('09:05')
  expect(formatShortDate('2026-03-29T23:59:00', 'en-GB')).toBe('29 Mar')
  expect(formatShortDate('2026-03-29T23:59:00', 'xx')).toBe('29 мар.') // no browser has dates in this language
  expect(formatShortDate('')).toBe('')
})

it('writes "today" anew on a device that has slept past midnight', () => {
  // It must be read once before the time moves: only then is there a kept value that could go
  // stale.
  const line = computed(() => formatShortDate('2026-03-30T09:05:00', 'en-GB'))
  expect(line.value).toBe('09:05')
  vi.setSystemTime(new Date('2026-03-31T07:00:00'))
  // Setting the time runs no timer. This event makes the clock look again, which changes `today`
  // and with it the line.
  document.dispatchEvent(new Event('visibilitychange'))
  expect(line.value).toBe('30 Mar')
})

it('counts the hours to 24 in every language', () => {
  const afternoon = new Date('2026-03-30T14:48:00')
  const night = new Date('2026-03-30T00:05:00')
  for (const locale of ['en', 'en-US', 'ru', 'be', undefined]) {
    expect(formatMoment(afternoon, locale, 'clock')).toBe('14:48')
    // Day and month may come in either order. Five past midnight has to be 00:05, neither 24:05
    // nor 12:05.
    expect(formatMoment(night, locale, 'dayAndClock')).toMatch(/^(30|March).*\D00:05$/)
  }
})

// `Intl.DateTimeFormat` throws on an invalid date, so the formatter must not be reached.
it('writes nothing for a moment that nobody knows', () => {
  expect(formatMoment(new Date(''), 'en', 'day')).toBe('')
})
