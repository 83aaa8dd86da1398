/*
 * Flattens the tree of each language once into a map from dotted key to text, and runs the
 * catalogue checks on those maps. Russian is the reference for the keys and placeholders of the
 * other two. Several checks collect the offending keys and compare them with the allowed ones, so
 * a failure names the texts concerned. Merging is tested apart, on small trees of its own.
 */
import { describe, expect, it } from 'vitest'
import { catalogue, mergeLocaleMessages, type TextTree } from '.'

/** Every text by its dotted key; the texts of a list by their place in it. */
function textsOf(tree: TextTree | string[], prefix = ''): Map<string, string> {
  // A list is walked like a group, with its indexes as keys: the first rule of conduct is
  // `legal.rules.s2.items.0`. Lists of unequal length therefore show up as lacking keys.
  return new Map(
    Object.entries(tree).flatMap(([key, value]) =>
      typeof value === 'string' ? [[prefix + key, value]] : [...textsOf(value, `${prefix}${key}.`)],
    ),
  )
}

const texts = { ru: textsOf(catalogue.ru), en: textsOf(catalogue.en), be: textsOf(catalogue.be) }

const keysWhere = (language: keyof typeof texts, holds: (text: string) => boolean) =>
  [...texts[language]].filter(([, text]) => holds(text)).map(([key]) => key)

describe('catalogue', () => {
  it.each([
    ['en', ['auth.callWait.expiredInfo']],
    [
      'be',
      [
        'auth.callWait.expiredInfo',
        'messenger.conversation.date.today',
        'messenger.conversation.date.yesterday',
      ],
    ],
  ] as const)(
    'has the same texts and placeholders in %s as in Russian, but for those it lacks',
    (language, lacking) => {
      // Sorted, because word order may differ between languages. A text without placeholders gives
      // an empty string but a lacking one gives undefined, so a missing key counts as a difference
      // even where there is nothing to fill in.
      const placeholders = (text?: string) =>
        text
          ?.match(/\{.*?\}/g)
          ?.sort()
          .join() ??
        (text && '')
      const keys = new Set([...texts.ru.keys(), ...texts[language].keys()])
      const different = [...keys].filter(
        (key) => placeholders(texts.ru.get(key)) !== placeholders(texts[language].get(key)),
      )
      expect(different.sort()).toEqual(lacking)
    },
  )

  it.each(['ru', 'en', 'be'] as const)('has no empty text and no broken placeholder in %s', (language) => {
    // Well-formed placeholders become `1` first, so any brace still left is a broken one. `{'@'}`
    // passes this way, while a bare `@` is reported.
    const rendered = (text: string) => text.replace(/\{('@'|\w+)\}/g, '1')
    expect(keysWhere(language, (text) => !text.trim() || /[{}@|\n]/.test(rendered(text)))).toEqual([])
  })

  // A Latin i in a Belarusian word looks right and breaks search, hyphenation and screen readers.
  it.each([
    ['ru', /[іў]|\p{Script=Cyrillic}[a-z]|[a-z]\p{Script=Cyrillic}/iu, []],
    ['be', /[ищъ]|\p{Script=Cyrillic}[a-z]|[a-z]\p{Script=Cyrillic}/iu, []],
    [
      'en',
      /\p{Script=Cyrillic}/u,
      ['messenger.languageModal.langs.ru.hint', 'messenger.languageModal.langs.be.hint'],
    ],
  ] as const)('keeps foreign letters out of %s', (language, foreign, allowed) => {
    // The name is cut out first: its Cyrillic letters would fail the English pattern, and its `и`
    // the Belarusian one.
    expect(keysWhere(language, (text) => foreign.test(text.replaceAll('Парливо', '')))).toEqual(allowed)
  })

  it.each(['ru', 'en', 'be'] as const)('names the settings in %s as the settings screen does', (language) => {
    const path = (...keys: string[]) => keys.map((key) => texts[language].get(`messenger.${key}`)).join(' → ')
    const deletion = path('settings.title', 'settings.account', 'accountSettings.deleteAccount')
    expect(texts[language].get('legal.rules.s6.text')).toContain(deletion)
    expect(texts[language].get('legal.privacy.s10.text')).toContain(deletion)
    expect(texts[language].get('auth.setup.stepPrivacyFooter')).toContain(
      path('settings.title', 'settings.privacy'),
    )
  })
})

it('joins a group that two units define and lets the later text win', () => {
  const first = { common: { back: 'Back', clear: 'Clear' } }
  const second = { common: { back: 'Go back', close: 'Close' } }
  expect(mergeLocaleMessages(first, second)).toEqual({
    common: { back: 'Go back', clear: 'Clear', close: 'Close' },
  })
  expect(first.common.back).toBe('Back')
})
