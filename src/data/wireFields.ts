// Reads the fields of what the service sends, and other people wrote: a value of the wrong type counts as missing.

export type Fields = Record<string, unknown>

export const fieldsOf = (value: unknown): Fields | null =>
  typeof value === 'object' && value !== null ? (value as Fields) : null
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
export const trimmed = (value: unknown): string => text(value)?.trim() ?? ''
/** These signs turn what follows them round: a program could pass for a picture by its name. */
export const turns = /[\u202a-\u202e\u2066-\u2069]/g
/** A name or a title, whole: groups may have one of 255 letters. A book in its place would take seconds to lay out. */
export const line = (value: unknown): string => trimmed(value).slice(0, 255).replace(turns, '')
/** Accents can be stacked until they cover what stands around; no language needs as many. */
export const unstacked = (written: string): string => written.replace(/(\p{M}{5})\p{M}+/gu, '$1')
/** So many characters of a text are drawn at once, and can be written as a comment: a book would hold up the page. */
export const longestProse = 20_000
export const prose = (value: unknown): string => unstacked((text(value) ?? '').slice(0, longestProse))
/** The end of a file's name says what it is. */
export const fileNameOf = (value: unknown): string => (text(value) ?? '').slice(-255).replace(turns, '')
export const finite = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined
export const positive = (value: unknown): number | undefined => {
  const number = finite(value)
  return number !== undefined && number > 0 ? number : undefined
}

/** A number, or a text that spells one; anything else, null included, is NaN. */
export function numeric(value: unknown): number {
  if (typeof value === 'number') return value
  return typeof value === 'string' && value.trim() ? Number(value) : NaN
}

/** Ids are keys of the local tables, which refuse fractions and would refuse a whole page with them. */
export function idOf(value: unknown): number | null {
  const id = numeric(value)
  return Number.isSafeInteger(id) && id > 0 ? id : null
}

export const orZero = (value: number): number => (Number.isFinite(value) ? value : 0)

/** Of a person, a post or a community. Some answers spell it as a number. */
export const keyOf = (value: unknown): string =>
  typeof value === 'number' ? String(value) : (text(value) ?? '')

/** What `read` makes of each record of a list. One that lacks its essentials is left out, or it would take all others along. */
export const recordsOf = <Item>(list: unknown, read: (fields: Fields) => Item | null): Item[] =>
  listOf(list).flatMap((item) => {
    const fields = fieldsOf(item)
    const record = fields && read(fields)
    return record === null ? [] : [record]
  })
