// How Steam's games and items are written.
import { t, translator } from '@/core/i18n'
import type { SteamGame, SteamShowcaseItem } from '@/data/types'

type Priced = Pick<SteamShowcaseItem, 'price_cents' | 'price_currency'>

/**
 * A missing or empty instance counts as '0', so class 7 without one and class 7 with '0' share the
 * key '7_0'.
 */
export const steamItemKey = ({ class_id: id, instance_id: instance }: SteamShowcaseItem): string =>
  `${id}_${instance || '0'}`

/** Kopecks matter below a hundred roubles. */
export function formatSteamPrice({ price_cents: cents, price_currency: code }: Priced): string | null {
  // Only a missing price is none; zero goes on and is written as 0,00 ₽.
  if (cents === null || cents === undefined) return null
  const amount = cents / 100
  const currency = code || 'RUB'
  try {
    const locale = translator.locale.value === 'en' ? 'en-US' : 'ru-RU'
    // 150000 cents are 1500 and lose the fraction, while 9999 are 99.99 and keep the digits usual
    // for the currency.
    const digits = amount >= 100 ? { maximumFractionDigits: 0, minimumFractionDigits: 0 } : {}
    return new Intl.NumberFormat(locale, { style: 'currency', currency, ...digits }).format(amount)
  } catch {
    // `Intl.NumberFormat` throws on a malformed currency code, so 250 of '??' comes out as '2.50
    // ??'.
    return `${amount.toFixed(2)} ${currency}`
  }
}

/** All items together, in the currency of the first that has a price. */
export function showcaseTotal(items: readonly SteamShowcaseItem[]): string | null {
  const cents = items.reduce((sum, item) => sum + (item.price_cents ?? 0), 0)
  const first = items.find((item) => item.price_cents)
  // Null when no item has a price above zero, so an unpriced showcase has no total instead of a
  // zero.
  return first && cents
    ? formatSteamPrice({ price_cents: cents, price_currency: first.price_currency })
    : null
}

export const steamAchievementsLabel = ({
  ach_unlocked: unlocked,
  ach_total: total,
}: SteamGame): string | null => (total ? `${unlocked ?? 0} / ${total}` : null)

/**
 * A total that is missing or zero gives 0 and is never divided by; 3 of 8 is 37.5 and rounds to
 * 38.
 */
export const steamAchievementsPercent = ({ ach_unlocked: unlocked, ach_total: total }: SteamGame): number =>
  total ? Math.round(((unlocked ?? 0) * 100) / total) : 0

export function steamRarityColor({ rarity_color: color }: SteamShowcaseItem): string {
  const digits = /^#?([\da-f]{6})$/i.exec(color ?? '')?.[1]
  return digits ? `#${digits}` : 'transparent'
}

export function playtimeText({ playtime_forever: minutes }: SteamGame): string {
  if (!minutes) return t('messenger.steam.neverPlayed')
  // Under half an hour rounds to 0, which becomes '< 1': 20 minutes give '< 1', 90 minutes give 2.
  return t('messenger.steam.hours', { hours: Math.round(minutes / 60) || '< 1' })
}
