// @vitest-environment node
import { expect, it } from 'vitest'
import { sampleMessage } from '@/data/sampleRecords'
import type { Message } from '@/data/types'
import { messageRows } from './messageRows'

/**
 * Without a zone the time is read as local, so the days compared are those of the machine that
 * runs the test.
 */
const at = (time: string) => new Date(`2026-03-01T${time}`).toISOString()
const write = (...messages: Partial<Message>[]) =>
  messages.map((fields, index) => sampleMessage({ id: index + 1, ...fields }))

// Each pair must pass every condition of the join. The limit of 60000 ms is included, and the
// distance counts without its sign, so an hour backwards is too far. Around midnight only 10
// seconds lie between the two, but the local day differs; months count from 0 there, so 2 is
// March.
it.each<[string, Partial<Message>, Partial<Message>, boolean]>([
  ['a minute apart', { createdAt: at('10:00:00.000') }, { createdAt: at('10:01:00.000') }, true],
  ['a little more apart', { createdAt: at('10:00:00.000') }, { createdAt: at('10:01:00.001') }, false],
  ['written by a clock that is behind', { createdAt: at('10:00:00') }, { createdAt: at('09:00:00') }, false],
  [
    'around midnight',
    { createdAt: at('23:59:50') },
    { createdAt: new Date(2026, 2, 2).toISOString() },
    false,
  ],
  ['of two people', { senderId: 'ben' }, { senderId: 'anna' }, false],
  ['beside an event', { type: 'system' }, {}, false],
  ['without a time', { createdAt: '' }, { createdAt: '' }, false],
])('joins two messages %s: %4$s', (_what, first, second, expected) => {
  const [a, b] = messageRows(write(first, second))
  expect([a!.joinsNext, b!.joinsPrevious]).toEqual([expected, expected])
})

it('begins each day once', () => {
  const days = ['2026-03-01', '2026-03-01', '2026-03-02'].map((day) => new Date(`${day}T12:00`).toISOString())
  const rows = messageRows(write(...days.map((createdAt) => ({ createdAt }))))
  expect(rows.map(({ startsDay }) => startsDay)).toEqual([true, false, true])
})

it('changes nothing when only what is inside a message changes', () => {
  const messages = write({}, {}, {})
  const before = messageRows(messages)
  const edited = [...messages]
  // A new object under the same id, as an edit gives: its row is worked out again, found equal to
  // the held one, and the old list itself is returned.
  edited[1] = { ...messages[1]!, content: 'Changed', reactions: [] }
  expect(messageRows(edited, before)).toBe(before)

  const after = messageRows([...edited, sampleMessage({ id: 4, senderId: 'ben' })], before)
  expect(after.slice(0, 3)).toEqual(before)
  expect(after[0]).toBe(before[0])
})

it('keeps the row of a message that the service has accepted, and gives no row twice', () => {
  const [sending] = messageRows(write({ id: 8e15, clientMessageId: 'a' }))
  // The first takes the key client:a, which the row had under its temporary id. The second finds
  // that key taken and falls back to its own id, 2.
  const rows = messageRows(write({ clientMessageId: 'a' }, { clientMessageId: 'a' }, {}))
  expect(rows[0]!.key).toBe(sending!.key)
  expect(new Set(rows.map(({ key }) => key)).size).toBe(3)
})
