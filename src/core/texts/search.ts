/** Nearly everybody types "е" for "ё", which some devices write as two characters. */
const comparable = (text: string): string => text.normalize().toLowerCase().replaceAll('ё', 'е')

/** Whether a search finds what has one of these names. */
export function matchesSearch(query: string, ...names: (string | null)[]): boolean {
  const wanted = comparable(query.trim())
  return names.some((name) => name !== null && comparable(name).includes(wanted))
}
