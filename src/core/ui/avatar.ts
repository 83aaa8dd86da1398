import './avatar.css'

const palette = [
  'avatar-violet',
  'avatar-blue',
  'avatar-emerald',
  'avatar-amber',
  'avatar-pink',
  'avatar-cyan',
  'avatar-indigo',
] as const

/** The class that colours somebody's avatar: the same for the same id or name, on every screen. */
export function avatarColorClass(seed: number | string): string {
  const index =
    typeof seed === 'number' ? seed : [...seed].reduce((sum, character) => sum + character.charCodeAt(0), 0)
  return palette[index % palette.length] ?? palette[0]
}

/** The characters of a text as people count them: a flag or a family is one. */
export const characters = (text: string): string[] =>
  text.match(/\p{RI}{2}|.(?:[\u0300-\u036f\ufe0f\u20e3\u{e0020}-\u{e007f}]|\p{EMod}|\u200d.)*/gsu) ?? []

/** Up to two letters that stand for a name, or "?". */
export const getInitials = (name: string): string => initialsOf(name.trim().replace(/^@+/, '')) || '?'

/** The first characters of the first two words, in upper case. */
export const initialsOf = (text: string): string =>
  text
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((word) => characters(word)[0])
    .join('')
    .toUpperCase()
