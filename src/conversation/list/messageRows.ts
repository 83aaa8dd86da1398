// How the messages of a chat stand under each other: what begins a day, and which belong together.
import { keptToday } from '@/core/texts/clock'
import { messageDayKey } from '@/data/messageDisplay'
import { parseTimestampMs } from '@/data/timestamps'
import type { Message } from '@/data/types'

export interface MessageRow {
  /** Stays the same when a message that was just sent gets its id from the service. */
  key: string
  id: number
  startsDay: boolean
  /** Written by the same person within a minute of the one before, or after */
  joinsPrevious: boolean
  joinsNext: boolean
}

const groupMs = 60_000

interface Moment {
  ms: number
  day: string
}
/** A list asks for all of them with every change. */
const moments = keptToday(() => new WeakMap<Message, Moment>())

function momentOf(message: Message): Moment {
  const known = moments.value.get(message)
  if (known) return known
  const { createdAt } = message
  const moment = { ms: parseTimestampMs(createdAt), day: messageDayKey(createdAt) }
  moments.value.set(message, moment)
  return moment
}

function areJoined(a: Message | undefined, b: Message | undefined): boolean {
  if (!a || !b || a.senderId !== b.senderId || a.type === 'system' || b.type === 'system') return false
  const [first, second] = [momentOf(a), momentOf(b)]
  return (
    first.ms > 0 && second.ms > 0 && first.day === second.day && Math.abs(second.ms - first.ms) <= groupMs
  )
}

const isSame = (a: MessageRow, b: MessageRow): boolean =>
  a.id === b.id &&
  a.startsDay === b.startsDay &&
  a.joinsPrevious === b.joinsPrevious &&
  a.joinsNext === b.joinsNext

/**
 * Rows that stay as they are stay the same objects, and so does the whole list: a change inside a message is then drawn by
 * its own row alone. Messages and rows go from the oldest to the newest.
 */
export function messageRows(
  messages: readonly Message[],
  before: readonly MessageRow[] = [],
): readonly MessageRow[] {
  const known = new Map(before.map((row) => [row.key, row]))
  const keys = new Set<string>()
  const rows = messages.map((message, index) => {
    const { id, clientMessageId } = message
    const own = `client:${clientMessageId}`
    // The sender's client chooses that id: it may come twice.
    const key = clientMessageId && !keys.has(own) ? own : String(id)
    keys.add(key)
    const previous = messages[index - 1]
    const row: MessageRow = {
      key,
      id,
      startsDay: !previous || momentOf(previous).day !== momentOf(message).day,
      joinsPrevious: areJoined(previous, message),
      joinsNext: areJoined(message, messages[index + 1]),
    }
    const held = known.get(key)
    return held && isSame(held, row) ? held : row
  })
  return rows.length === before.length && rows.every((row, index) => row === before[index]) ? before : rows
}
