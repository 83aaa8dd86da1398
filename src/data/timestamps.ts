/** Lists are sorted by time again and again, and parsing a text costs more than finding its number. */
const parsed = new Map<string, number>()
const maxParsed = 4096

/** Milliseconds since the epoch; 0 for a missing or unreadable time. */
export function parseTimestampMs(time: string | null | undefined): number {
  if (!time) return 0
  let ms = parsed.get(time)
  if (ms === undefined) {
    ms = Date.parse(time) || 0
    if (parsed.size >= maxParsed) parsed.clear()
    parsed.set(time, ms)
  }
  return ms
}
