// Where a text holds addresses, and how they are shown. Whoever wrote one may mean to name one site and open another:
// what is shown begins with the site that the browser would open, whole.
import { webAddress } from '@/core/openExternal'
import { turns } from './wireFields'

const mostCharacters = 48
const shownEnd = 18

/**
 * The end of the address whose site begins at `start`, behind the sign `before`. The sentence around it keeps its own signs:
 * those at the end, and whatever closes what `before` has opened.
 */
function addressEnd(text: string, start: number, before: string): number {
  const isBracketed = /[([{«]/.test(before)
  const isQuoted = /['‘]/.test(before)
  let end = start
  let openBrackets = 0
  let isInPath = false
  for (let at = start; at < text.length; at += 1) {
    const sign = text[at]!
    let isLoose = /[.,:;!?…'’“”„]/.test(sign)
    if (/[\s<>"]/.test(sign) || (/['’]/.test(sign) && (isQuoted || !isInPath))) break
    if (/[([{«]/.test(sign)) openBrackets += 1
    else if (/[)\]}»]/.test(sign)) {
      if (openBrackets) openBrackets -= 1
      else if (isBracketed) break
      else isLoose = true
    }
    if (sign === '/') isInPath = true
    if (!isLoose) end = at + 1
  }
  return end
}

export function addressesIn(text: string): { url: string; index: number }[] {
  const found = []
  let end = 0
  for (const { 0: scheme, index } of text.matchAll(/https?:\/\//gi)) {
    if (index < end) continue
    const start = index + scheme.length
    end = addressEnd(text, start, text.charAt(index - 1))
    if (end > start) found.push({ url: text.slice(index, end), index })
  }
  return found
}

/** The letters that the network spells as "xn--" and this code (RFC 3492). */
function lettersOf(code: string): string {
  const start = code.lastIndexOf('-') + 1
  const letters = [...code.slice(0, Math.max(0, start - 1))]
  let [point, place, bias] = [128, 0, 72]
  for (let next = start; next < code.length; place += 1) {
    const before = place
    for (let weight = 1, step = 36; next < code.length; step += 36) {
      const digit = (parseInt(code[next]!, 36) + 26) % 36
      const threshold = Math.min(26, Math.max(1, step - bias))
      next += 1
      place += digit * weight
      if (digit < threshold) break
      weight *= 36 - threshold
    }
    const count = letters.length + 1
    let delta = Math.floor((place - before) / (before ? 2 : 700))
    delta += Math.floor(delta / count)
    for (bias = 0; delta > 455; bias += 36) delta = Math.floor(delta / 35)
    bias += Math.floor((36 * delta) / (delta + 38))
    point += Math.floor(place / count)
    place %= count
    letters.splice(place, 0, String.fromCharCode(point))
  }
  return letters.join('')
}

/**
 * The name of the site: in Cyrillic where it ends so, as in ".рф" and ".бел". Elsewhere such letters could pass for Latin
 * ones, and the name stays as the network spells it.
 */
export function siteName({ host }: URL): string {
  const name = host.replace(/xn--([a-z\d-]+)/g, (label, code: string) => {
    const letters = lettersOf(code)
    return /^[а-яёіў\d-]+$/.test(letters) ? letters : label
  })
  return /[а-яёіў](:\d+)?$/.test(name) ? name : host
}

/** A long one is cut behind the site: the end says more than the middle. */
export function linkText(address: string): string {
  const text = address.replace(turns, '')
  const opened = webAddress(address)
  if (!opened) return text
  const url = new URL(opened)
  const site = `${url.protocol}//${siteName(url)}`
  const characters = [...site, ...text.replace(/^https?:[\\/]*[^\\/?#]*/i, '')]
  const start = Math.max(mostCharacters / 2, site.length)
  if (characters.length <= Math.max(mostCharacters, start + shownEnd)) return characters.join('')
  return `${characters.slice(0, start).join('')}…${characters.slice(-shownEnd).join('')}`
}
