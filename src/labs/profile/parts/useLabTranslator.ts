import { t, type TextParams } from '@/core/i18n'
import type { TextKey } from '@/catalogue/shape'

/** The lab is Russian whatever language the messenger has. */
export const useLabTranslator = () => (key: TextKey, params?: TextParams) => t(key, params, 'ru')

/** Texts that the catalogue does not have */
export const labLabels = {
  games: 'Игры',
  showcase: 'Витрина',
  steam: 'Steam',
  steamNoLink: 'ссылка недоступна',
  close: 'Закрыть',
}
