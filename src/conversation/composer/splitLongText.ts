import { maxMessageLength } from '@/messages/messageRules'

/** Where a text may be cut, the best places first: after a paragraph, a line, a sentence, a word. */
const breaks = [/\n\s*\n/g, /\n/g, /[.!?…]\s/g, /\s/g]

/** Cuts a text that is too long for one message into trimmed pieces of at most `limit` UTF-16 units. */
export function splitLongText(text: string, limit = maxMessageLength): string[] {
  const pieces: string[] = []
  let rest = text.trim()
  while (rest.length > limit) {
    const end = cutIn(rest.slice(0, limit))
    pieces.push(rest.slice(0, end).trimEnd())
    rest = rest.slice(end).trimStart()
  }
  return rest ? [...pieces, rest] : pieces
}

function cutIn(window: string): number {
  // A cut in the first third would leave a stub.
  const floor = Math.floor(window.length / 3)
  for (const pattern of breaks) {
    const last = [...window.matchAll(pattern)].at(-1)
    if (last && last.index >= floor) return last.index + last[0].length
  }
  // An emoji of two units stays whole.
  return /[\uD800-\uDBFF]$/.test(window) && window.length > 1 ? window.length - 1 : window.length
}

export const chunkArray = <T>(items: readonly T[], size: number): T[][] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, part) =>
    items.slice(part * size, (part + 1) * size),
  )
