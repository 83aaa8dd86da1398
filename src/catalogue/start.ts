import type { TextTree } from '.'
import { authBe } from './auth.be'
import { authEn } from './auth.en'
import { authRu } from './auth.ru'

/** What the sign-in page shows, a fifth of all texts. */
export const catalogue: Record<'ru' | 'en' | 'be', TextTree> = { ru: authRu, en: authEn, be: authBe }
