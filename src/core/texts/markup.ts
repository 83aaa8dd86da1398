// The mark-up of release notes: lines make blocks, a few signs inside a line make spans. Whatever does not fit the rules
// stays as it was typed.

export type MarkdownStyle = { color: string } | { size: number } | { font: string }

/**
 * Only `styled` nests. The text of the other spans is kept as typed: **a `b`** is one bold span
 * with the backticks in it.
 */
export type MarkdownSpan =
  | { type: 'text' | 'bold' | 'italic' | 'code'; text: string }
  | { type: 'link'; text: string; url: string }
  | { type: 'image'; alt: string; url: string }
  | { type: 'video'; url: string }
  | { type: 'styled'; style: MarkdownStyle; parts: MarkdownSpan[] }

/**
 * Each item of a list is a row of spans of its own. A heading's level is 1 to 3.
 */
export type MarkdownBlock =
  | { type: 'paragraph'; align: 'left' | 'center' | 'right'; parts: MarkdownSpan[] }
  | { type: 'heading'; level: number; parts: MarkdownSpan[] }
  | { type: 'list'; items: MarkdownSpan[][] }

/**
 * Notes name a key and the span carries the value, so a font typed by hand never gets into a
 * style.
 */
const fonts: Record<string, string> = {
  sans: 'system-ui, -apple-system, "Segoe UI", Roboto, sans-serif',
  serif: 'Georgia, "Times New Roman", serif',
  mono: 'ui-monospace, SFMono-Regular, Menlo, Consolas, monospace',
}

/** Notes come from outside: no other address becomes a link, a picture or a video. */
export const isSafeAddress = (url: string): boolean => /^(https?:\/\/|mailto:)/i.test(url)

/** The place of the ")" that closes the "(" at `start`, or -1. A backslash hides the character after it. */
function findClosing(text: string, start: number): number {
  // Counts the parentheses that are open. The one at `start` makes it 1, so the first return to 0
  // is its partner: in `(a(b)c)` from 0 it goes 1, 2, 1, 0, and the answer is 6.
  let depth = 0
  for (let index = start; index < text.length; index += 1) {
    const character = text[index]
    if (character === '\\') index += 1
    else if (character === '(') depth += 1
    else if (character === ')' && --depth === 0) return index
  }
  return -1
}

/**
 * Null for an unknown name as well as for a value outside the rules; `styled` then does not match
 * at all.
 */
function readStyle(name: string, value: string): MarkdownStyle | null {
  if (name === 'color' && /^#([\da-f]{3}|[\da-f]{6})$/i.test(value)) return { color: value }
  if (name === 'font' && Object.hasOwn(fonts, value)) return { font: fonts[value]! }
  // Only the leading digits count, so `14px` gives 14. Without any, the size is NaN, which fails
  // both comparisons below and ends as null.
  const size = name === 'size' ? Number(/^\d+/.exec(value)?.[0]) : NaN
  return size >= 12 && size <= 28 ? { size } : null
}

/**
 * A rule that returns null leaves the place to the next rule. One that returns this with a null
 * span has matched and refuses: in `![x](data:a)` the picture rule takes the whole source as text,
 * and the link rule never sees `[x](data:a)`.
 */
interface Found {
  /** None: the source is plain text. */
  span: MarkdownSpan | null
  /**
   * The index after the last character taken. It must lie beyond the start, or the reading would
   * never move on.
   */
  end: number
}

type Rule = (text: string, at: number) => Found | null

/** A rule for a pattern that starts exactly where the reading stands. */
function rule(pattern: RegExp, toSpan: (match: RegExpExecArray) => MarkdownSpan | null): Rule {
  // The patterns are shared by all calls, so the place is set before each match. They need the `y`
  // flag: without it `lastIndex` is ignored and a match further on would be taken for one here.
  return (text, at) => {
    pattern.lastIndex = at
    const match = pattern.exec(text)
    // `toSpan` runs before `lastIndex` is read, so it must not parse with these same patterns:
    // that would move the end.
    return match && { span: toSpan(match), end: pattern.lastIndex }
  }
}

const addressed = (url: string, span: MarkdownSpan) => (isSafeAddress(url) ? span : null)

/**
 * Its content may hold parentheses and further spans, which a pattern cannot pair. So the pattern
 * reads the opening alone, `findClosing` finds the end, and the inside goes through the inline
 * parser again.
 */
const styled: Rule = (text, at) => {
  const opening = /@\[([a-z]+)(?:=([^\]\s]*))?\]\(/y
  opening.lastIndex = at
  const match = opening.exec(text)
  const style = match && readStyle(match[1]!, match[2] ?? '')
  // The opening ends with its "(", which is therefore the character before `lastIndex`.
  const closing = style ? findClosing(text, opening.lastIndex - 1) : -1
  if (!style || closing < 0) return null
  return {
    span: { type: 'styled', style, parts: parseMarkdownInline(text.slice(opening.lastIndex, closing)) },
    end: closing + 1,
  }
}

/** In the order in which they are tried. */
const rules: Rule[] = [
  rule(/@\[video\]\(([^)\s]+)\)/y, ([, url = '']) => addressed(url, { type: 'video', url })),
  rule(/!\[([^\]]*)\]\(([^)\s]+)\)/y, ([, alt = '', url = '']) =>
    addressed(url, { type: 'image', alt, url }),
  ),
  rule(/\[([^\]]*)\]\(([^)\s]+)\)/y, ([, text = '', url = '']) =>
    addressed(url, { type: 'link', text, url }),
  ),
  styled,
  rule(/\*\*([^*]+)\*\*/y, ([, text = '']) => ({ type: 'bold', text })),
  rule(/`([^`]+)`/y, ([, text = '']) => ({ type: 'code', text })),
  rule(/\*([^*]+)\*/y, ([, text = '']) => ({ type: 'italic', text })),
]

export function parseMarkdownInline(text: string): MarkdownSpan[] {
  const spans: MarkdownSpan[] = []
  let plain = ''
  const flush = () => {
    if (plain) spans.push({ type: 'text', text: plain })
    plain = ''
  }

  for (let at = 0; at < text.length;) {
    let found: Found | null = null
    for (const tryRule of rules) if ((found = tryRule(text, at))) break
    // Where no rule matches, one code unit is taken as text. The two halves of an emoji meet again
    // in `plain`.
    const end = found?.end ?? at + 1
    if (found?.span) {
      // The text gathered so far stands before the span and has to be pushed first.
      flush()
      spans.push(found.span)
    } else plain += text.slice(at, end)
    at = end
  }
  flush()
  return spans
}

function parseAligned(line: string): MarkdownBlock | null {
  const match = /^@\[(left|center|right)\]\(/.exec(line)
  // The parenthesis must close at the very end of the line; otherwise the line is an ordinary
  // paragraph.
  if (!match || findClosing(line, match[0].length - 1) !== line.length - 1) return null
  return {
    type: 'paragraph',
    align: match[1] as 'left' | 'center' | 'right',
    parts: parseMarkdownInline(line.slice(match[0].length, -1)),
  }
}

export function parseMarkdownBlocks(text: string | null | undefined): MarkdownBlock[] {
  const blocks: MarkdownBlock[] = []
  for (const line of (text ?? '').split(/\r?\n/).map((row) => row.trim())) {
    if (!line) continue
    // White space has to follow the signs, so a fourth `#` makes the line a paragraph.
    const heading = /^(#{1,3})\s+(.*)$/.exec(line)
    const entry = /^[-*]\s+(.*)$/.exec(line)
    // Empty lines were skipped above, so they do not part a list; a heading or a paragraph does.
    const last = blocks.at(-1)
    if (heading)
      blocks.push({ type: 'heading', level: heading[1]!.length, parts: parseMarkdownInline(heading[2]!) })
    else if (!entry)
      blocks.push(
        parseAligned(line) ?? { type: 'paragraph', align: 'left', parts: parseMarkdownInline(line) },
      )
    else if (last?.type === 'list') last.items.push(parseMarkdownInline(entry[1]!))
    else blocks.push({ type: 'list', items: [parseMarkdownInline(entry[1]!)] })
  }
  return blocks
}
