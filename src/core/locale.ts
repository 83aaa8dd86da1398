/*
 * Picks the language the app starts in: the stored one if it is supported, otherwise the first
 * browser language that maps to a supported one, otherwise 'ru'.
 */
import { readLocal } from './localStore'

export const SUPPORTED_LOCALES = ['ru', 'en', 'be'] as const
export type Locale = (typeof SUPPORTED_LOCALES)[number]

export const LOCALE_STORAGE_KEY = 'locale'

const browserLanguages: Record<string, Locale> = { be: 'be', ru: 'ru', uk: 'ru', kk: 'ru', en: 'en' }

export const isSupportedLocale = (value: unknown): value is Locale =>
  SUPPORTED_LOCALES.includes(value as Locale)

export function detectBrowserLocale(): Locale {
  if (typeof navigator === 'undefined') return 'ru'
  const preferred = navigator.languages?.length ? navigator.languages : [navigator.language]
  for (const tag of preferred) {
    // Region and script do not count: 'en-US' is looked up as 'en'. An empty or unmapped tag
    // passes the turn to the next.
    const locale = tag && browserLanguages[tag.toLowerCase().split('-')[0]!]
    if (locale) return locale
  }
  return 'ru'
}

export function getInitialLocale(): Locale {
  const stored = readLocal(LOCALE_STORAGE_KEY)
  return isSupportedLocale(stored) ? stored : detectBrowserLocale()
}
