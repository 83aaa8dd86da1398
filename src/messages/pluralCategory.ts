/** Which of the texts "one", "few" and "many" goes with a number. */
export function pluralCategory(locale: string, count: number): 'one' | 'few' | 'many' {
  const number = Math.abs(Math.trunc(count))
  if (!/^(ru|be)/.test(locale)) return number === 1 ? 'one' : 'many'
  const [last, lastTwo] = [number % 10, number % 100]
  if (last === 1 && lastTwo !== 11) return 'one'
  return last >= 2 && last <= 4 && (lastTwo < 12 || lastTwo > 14) ? 'few' : 'many'
}
