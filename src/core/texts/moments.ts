// Moments as people read them: when somebody was last there, and the short date at the end of a row.
import type { t } from '../i18n'
import { keptToday, minute, today } from './clock'

/** Making a formatter costs far more than using one, and a chat list asks for a date in every row. */
const formatters = keptToday(() => new Map<string, Intl.DateTimeFormat>())

/** Many browsers have no Belarusian dates, and would write "M12 21": they get Russian ones, as missing texts are Russian. */
const fallback = 'ru'
const deviceLocale = new Intl.DateTimeFormat().resolvedOptions().locale

/** Chat lists count to 24 in every language; whatever stands beside them does, too. */
const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const
const forms = {
  clock,
  day: { day: 'numeric', month: 'short' },
  date: { day: 'numeric', month: 'short', year: 'numeric' },
  dayAndClock: { day: 'numeric', month: 'long', ...clock },
} satisfies Record<string, Intl.DateTimeFormatOptions>

/** The device's own English if it speaks that: in some of it days come before months, in some after them. */
const spoken = (locale: string | undefined): string =>
  locale === undefined || deviceLocale.startsWith(`${locale}-`) ? deviceLocale : locale

/** A moment in one of the forms above; empty for an unreadable one. Without a locale as the device writes it. */
export function formatMoment(moment: Date, locale: string | undefined, form: keyof typeof forms): string {
  if (Number.isNaN(moment.getTime())) return ''
  const key = `${form} ${locale}`
  let formatter = formatters.value.get(key)
  if (!formatter) {
    formatter = new Intl.DateTimeFormat([spoken(locale), fallback], forms[form])
    formatters.value.set(key, formatter)
  }
  return formatter.format(moment)
}

const localMidnight = (moment: Date): number =>
  new Date(moment.getFullYear(), moment.getMonth(), moment.getDate()).getTime()

/** Calendar days between a moment and today; a day of 23 or 25 hours, when clocks change, is still one day. */
export function daysSince(moment: Date): number {
  void today.value // tomorrow it is written anew
  return Math.round((localMidnight(new Date()) - localMidnight(moment)) / 86_400_000)
}

export function parseMoment(moment: string | null | undefined): Date | null {
  const date = new Date(String(moment).trim())
  return Number.isNaN(date.getTime()) ? null : date
}

/** What is drawn with it is drawn anew when the moment has come. */
export function isAhead(moment: string | null | undefined): boolean {
  void minute.value
  return Date.parse(moment ?? '') > Date.now()
}

/** How long ago somebody was there ("5 minutes ago", "yesterday at 14:30"), or nothing when that is not known. */
export function formatLastSeen(moment: string | null | undefined, lookup: typeof t, locale: string): string {
  const seen = parseMoment(moment)
  if (!seen) return ''
  void minute.value // "5 minutes ago" must not stand there for an hour
  const minutes = Math.floor((Date.now() - seen.getTime()) / 60_000)
  if (minutes < 1) return lookup('messenger.conversation.status.justNow')
  if (minutes < 60) return lookup('messenger.conversation.status.minutesAgo', { count: minutes })
  const days = daysSince(seen)
  if (days === 0)
    return lookup('messenger.conversation.status.todayAt', { time: formatMoment(seen, locale, 'clock') })
  if (days === 1)
    return lookup('messenger.conversation.status.yesterdayAt', { time: formatMoment(seen, locale, 'clock') })
  if (days < 7) return lookup('messenger.conversation.status.daysAgo', { count: days })
  return formatMoment(seen, locale, 'day')
}

/** The time of a moment of today, else its day: what stands at the end of a chat's row. */
export function formatShortDate(moment: string | null | undefined, locale = 'ru-RU'): string {
  const date = parseMoment(moment)
  return date ? formatMoment(date, locale, daysSince(date) === 0 ? 'clock' : 'day') : ''
}
