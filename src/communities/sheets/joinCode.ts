/** The code of an invite, out of a link or written by itself; empty when the text holds none. */
export function joinCodeFromText(text: string): string {
  const written = text.trim()
  const [, linked] = /\/join\/([\w-]+)/.exec(written) ?? []
  return linked ?? (/^[\w-]{6,}$/.test(written) ? written : '')
}
