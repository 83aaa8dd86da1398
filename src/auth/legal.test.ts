/*
 * Draws sections of the legal documents in each supported locale and counts the elements, so that
 * a translation with a missing or surplus part is noticed.
 */
import { createApp, h } from 'vue'
import { afterAll, expect, it } from 'vitest'
import { translator } from '@/core/i18n'
import { SUPPORTED_LOCALES } from '@/core/locale'
import { settings } from '@/core/settings'
import LegalSections from './LegalSections.vue'

function draw(doc: 'rules' | 'privacy' | 'about', sections: string[]): HTMLElement {
  const root = document.createElement('div')
  createApp(() => h(LegalSections, { doc, sections })).mount(root)
  return root
}
// The locale is shared state, so it is set back after the last round.
afterAll(() => void (translator.locale.value = 'ru'))

it.each(SUPPORTED_LOCALES)('draws what a document has and nothing in place of the rest (%s)', (locale) => {
  translator.locale.value = locale

  const privacy = draw('privacy', ['s1', 's9', 's11'])
  expect(privacy.querySelectorAll('h2')).toHaveLength(3)
  expect(privacy.querySelectorAll('ul')).toHaveLength(1)
  expect(privacy.querySelectorAll('li')[4]?.textContent).toContain(settings.supportEmail)
  expect(privacy.querySelectorAll('p')).toHaveLength(3) // the edition and two paragraphs
  // Neither a bare translation key nor an unfilled placeholder may be left in the text.
  expect(privacy.textContent).not.toMatch(/legal\.|[{}]/)

  const about = draw('about', ['s3'])
  expect(about.querySelectorAll('p')).toHaveLength(0)
})
