/*
 * Checks how texts are looked up and filled in for a language, and which locale the app starts
 * with.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { TextKey } from '@/catalogue/shape'
import { t, translator } from './i18n'
import { getInitialLocale } from './locale'

// The translator and the storage are shared, so a language left behind would reach the next test.
afterEach(() => {
  translator.locale.value = 'ru'
  localStorage.clear()
})

// Inserted values are taken literally: '{b}' inside `a` is not filled in again, and '$&' is no
// replacement pattern. A missing parameter leaves an empty place.
it.each([
  ['be', 'messenger.common.close', {}, 'Закрыць'],
  ['be', 'messenger.conversation.date.today', {}, 'Сегодня'], // Belarusian lacks it
  ['en', 'messenger.conversation.typingTwo', { a: 'Ann {b}', b: '$&' }, 'Ann {b} and $& are typing…'],
  ['en', 'messenger.conversation.typingOne', {}, ' is typing…'],
  [
    'en',
    'messenger.userPrefs.privacy.nickname.nobody.hint',
    {},
    'Your @nickname is hidden from everyone except you.',
  ],
  ['en', 'messenger.conversation.date', {}, 'messenger.conversation.date'], // a group is no text
] as const)('in %s %s with %o reads "%s"', (language, key, params, text) => {
  translator.locale.value = language
  expect(t(key as TextKey, params)).toBe(text)
})

// A supported stored locale wins, while 'de' is passed over. Browser languages are tried in order,
// so 'fr-FR' gives way to 'en-GB'.
it.each([
  [null, ['uk-UA', 'en'], 'ru'],
  [null, ['fr-FR', 'en-GB'], 'en'],
  [null, ['', 'be-BY'], 'be'],
  [null, ['fr'], 'ru'],
  ['de', ['en'], 'en'],
  ['be', ['en'], 'be'],
])('starts with %s stored and a browser in %o in %s', (stored, languages, expected) => {
  if (stored) localStorage.setItem('locale', stored)
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages)
  expect(getInitialLocale()).toBe(expected)
})
