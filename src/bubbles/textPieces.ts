// A text from somebody else, cut into what is drawn differently: plain text, addresses and mentions.
import { addressesIn } from '@/data/linkText'
import type { MentionSpan } from '@/data/types'
import { unstacked } from '@/data/wireFields'

export type TextPiece =
  | { kind: 'text'; text: string }
  | { kind: 'link'; url: string }
  | { kind: 'mention'; name: string; userId: string | null }

export const plainPiece = (text: string): TextPiece => ({ kind: 'text', text: unstacked(text) })

function cutLinks(text: string): TextPiece[] {
  const pieces: TextPiece[] = []
  let end = 0
  for (const { url, index } of addressesIn(text)) {
    if (index > end) pieces.push(plainPiece(text.slice(end, index)))
    pieces.push({ kind: 'link', url })
    end = index + url.length
  }
  if (end < text.length) pieces.push(plainPiece(text.slice(end)))
  return pieces
}

/** Where two mentions overlap, the first one counts. A mention without a name gets `nameless`, and leads nowhere. */
export function textPieces(
  body: string,
  mentions: readonly MentionSpan[] | null | undefined,
  nameless: string,
): TextPiece[] {
  const pieces: TextPiece[] = []
  let end = 0
  const inOrder = (mentions ?? [])
    .filter(({ offset, length }) => offset >= 0 && length > 0 && offset + length <= body.length)
    .sort((a, b) => a.offset - b.offset)
  for (const { offset, length, label, userId } of inOrder) {
    if (offset < end) continue
    const name = label?.trim().replace(/^@+/, '')
    pieces.push(...cutLinks(body.slice(end, offset)), {
      kind: 'mention',
      name: `@${name || nameless}`,
      userId: name ? userId : null,
    })
    end = offset + length
  }
  return [...pieces, ...cutLinks(body.slice(end))]
}

/** Cut between characters: half of an emoji is a box with a question mark. */
export function shorten(text: string, most: number): string {
  if (text.length <= most) return text
  const characters = [...text]
  return characters.length > most ? `${characters.slice(0, most).join('')}…` : text
}
