// The headers that a profile page could have.
import type { LabHeaderShape } from './parts/LabHeaderSkeleton.vue'

export type LabVariantKey = 'A' | 'B' | 'C' | 'D' | 'E'

export interface LabVariant {
  key: LabVariantKey
  title: string
  hint: string
  /**
   * Typed by the skeleton component, so a shape that it does not know fails to compile.
   */
  skeleton: LabHeaderShape
}

/**
 * The type does not demand an entry for each letter of LabVariantKey, so a new letter needs its
 * entry added here by hand.
 */
export const profileLabVariants: readonly LabVariant[] = [
  {
    key: 'A',
    title: 'A · Flat',
    hint: 'Плоская, без рамки: слева аватар, имя и ник одной колонкой, вместо карточки — разделители; у чужого профиля короткая кнопка в той же строке.',
    skeleton: 'flat',
  },
  {
    key: 'B',
    title: 'B · Cover',
    hint: 'Градиентная обложка, на неё заходит аватар 88 px, ниже строка статистики; у чужого профиля кнопки в ряд.',
    skeleton: 'cover',
  },
  {
    key: 'C',
    title: 'C · Card',
    hint: 'Карточка в цвете бренда с пилюлями и просторными отступами; у чужого профиля одна акцентная кнопка во всю ширину.',
    skeleton: 'card',
  },
  {
    key: 'D',
    title: 'D · Cover-card',
    hint: 'Тонкая обложка, снизу на неё заходит карточка цвета страницы, аватар стоит на стыке, строки статистики нет.',
    skeleton: 'cover-card',
  },
  {
    key: 'E',
    title: 'E · Card-cover',
    hint: 'Карточка без обложки, сверху только акцентная полоса 6 px, аватар слева; у чужого профиля две кнопки в ряд.',
    skeleton: 'card-cover',
  },
]

/**
 * Narrows a value from outside by strict comparison with the list: 'B' passes, while 'b' and
 * undefined do not. A letter that is in the type but not in the list is refused as well.
 */
export const isLabVariant = (key: unknown): key is LabVariantKey =>
  profileLabVariants.some((variant) => variant.key === key)
