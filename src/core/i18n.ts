// The one text lookup of the whole client. `t` reads the current language reactively, so a screen that calls it in
// its template or in a computed value follows a change of language at once.
import { shallowRef } from 'vue'
import type { ListKey, TextKey } from '@/catalogue/shape'
import { catalogue } from '@/catalogue/start'
import { getInitialLocale, type Locale } from './locale'

export type TextParams = Record<string, string | number | null | undefined>

const fallback: Locale = 'ru'
const locale = shallowRef<Locale>(getInitialLocale())
const texts = shallowRef(catalogue)

/** Brings the texts that the start leaves out. Every page but the sign-in page waits for them. */
export async function loadTexts(): Promise<void> {
  texts.value = (await import('@/catalogue')).catalogue
}

function find(language: Locale, key: string): unknown {
  let node: unknown = texts.value[language]
  for (const segment of key.split('.')) {
    if (typeof node !== 'object' || node === null || !Object.hasOwn(node, segment)) return undefined
    node = (node as Record<string, unknown>)[segment]
  }
  return node
}

const fill = (text: string, params?: TextParams): string =>
  text.replace(/\{(?:'(@)'|(\w+))\}/g, (_, at?: string, name?: string) => at ?? String(params?.[name!] ?? ''))

function lookUp<T>(
  key: string,
  fits: (value: unknown) => value is T,
  language = locale.value,
): T | undefined {
  const own = find(language, key)
  if (fits(own)) return own
  const other = find(fallback, key)
  return fits(other) ? other : undefined
}

const isText = (value: unknown): value is string => typeof value === 'string'

/**
 * The text under a key with its placeholders filled; Russian where the language lacks it, else the key itself. `language`
 * is for a text that does not follow the current one.
 */
export function t(key: TextKey, params?: TextParams, language?: Locale): string {
  const text = lookUp(key, isText, language)
  if (text !== undefined) return fill(text, params)
  return 'messenger' in texts.value.ru ? key : '' // still on its way: a few icons of the sign-in page wait for names
}

export const translator = {
  t,
  /** The current language; setting it changes every text on screen. */
  locale,
  /** Whether a key, also one built at run time, holds a text. */
  has: (key: string): key is TextKey => lookUp(key, isText) !== undefined,
  list: (key: ListKey, params?: TextParams): string[] =>
    (lookUp(key, (value): value is string[] => Array.isArray(value)) ?? []).map((text) => fill(text, params)),
}
