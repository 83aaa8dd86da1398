/*
 * Runs the list rules on small hand-made messages, with no store and no service. Two builders make
 * messages of the service and unsent ones, and a third helper shrinks a resulting list to its ids,
 * so each expectation reads as an order, newest first. Where a function has to hand back the very
 * same list or record when nothing is new, the checks use toBe, because toEqual would accept an
 * equal copy.
 */
import { describe, expect, it } from 'vitest'
import { sampleAttachment, sampleMessage as message } from '@/data/sampleRecords'
import { tempMessageIdBase, type Message, type MessageReaction } from '@/data/types'
import {
  findEchoedCopy,
  isTempMessageId,
  markOwnMessagesRead,
  mergeMessageLists,
  nextTempMessageId,
  optimisticCreatedAt,
  receiveMessages,
  receivePage,
  toggleReactionLocally,
} from './messageRules'

/**
 * Seconds above 59 roll over into the next minute: at(60) is 10:01:00, later than every unsent
 * message built below.
 */
const at = (second: number) => new Date(Date.UTC(2026, 0, 1, 10, 0, second)).toISOString()
/** The service's message with this id, of the second of that number */
const sent = (id: number, fields: Partial<Message> = {}) => message({ id, createdAt: at(id), ...fields })
/**
 * Timed from second 51 on, so unsent messages come after those of the service with small ids
 * unless a test sets the time itself.
 */
const unsent = (number: number, fields: Partial<Message> = {}) =>
  message({ id: tempMessageIdBase + number, createdAt: at(50 + number), status: 'sending', ...fields })
/**
 * Shows an unsent message as its number and a half: tempMessageIdBase + 4 becomes 4.5 and cannot
 * be mistaken for the service's 4.
 */
const ids = (list: Message[]) =>
  list.map(({ id }) => (isTempMessageId(id) ? id - tempMessageIdBase + 0.5 : id))

it('tells the messages of this device from those of the service', () => {
  const [one, next] = [nextTempMessageId(), nextTempMessageId()]
  expect(next).toBeGreaterThan(one)
  // The base itself already counts as an id of this device, the number before it does not.
  expect([one, tempMessageIdBase, tempMessageIdBase - 1].map(isTempMessageId)).toEqual([true, true, false])
})

it('orders by time, then by id, and puts what has no time last', () => {
  const list = [sent(1), sent(4, { createdAt: '' }), sent(2, { createdAt: at(3) }), sent(3)]
  // Three messages share second 3, so their ids decide: the unsent one has the greatest, then 3,
  // then 2. The empty time has to rank below second 1.
  expect(ids(mergeMessageLists(list, [unsent(1, { createdAt: at(3) })]))).toEqual([1.5, 3, 2, 1, 4])
})

it('times a new message after all others, also when the clock of the device is behind', () => {
  // Two seconds ahead are enough for newest + 1 to win over Date.now(), which makes the result
  // exact to the millisecond.
  const ahead = new Date(Date.now() + 2000)
  expect(optimisticCreatedAt([sent(1), sent(2, { createdAt: ahead.toISOString() })])).toBe(
    new Date(ahead.getTime() + 1).toISOString(),
  )
})

describe('an own message that comes back from the service', () => {
  // Newest first, as the search by looks takes the first match. Only 4 and 1 lack an id of the
  // sender's, so only they can match a message that has a different one.
  const copies = [
    unsent(5, { type: 'image', content: null, clientMessageId: 'e' }),
    unsent(4, { content: 'Hi' }),
    unsent(3, { content: 'Hi', clientMessageId: 'c' }),
    unsent(2, { content: 'Bye', clientMessageId: 'b' }),
    unsent(1, { type: 'image', content: null }),
  ]
  it.each([
    ['its id', { clientMessageId: 'b', content: 'Bye' }, 2],
    ['its text', { content: 'Bye' }, 2],
    ['its text, the newest first', { content: 'Hi' }, 4],
    ['its text, when the copy has no id', { clientMessageId: 'x', content: 'Hi' }, 4],
    ['nothing: another id', { clientMessageId: 'x', content: 'Bye' }, null],
    ['nothing: another text', { content: 'hi' }, null],
    ['its kind', { type: 'image', clientMessageId: 'x' }, 1],
    ['nothing: it was forwarded', { content: 'Hi', isForwarded: true }, null],
    ['nothing: another sender', { content: 'Hi', senderId: 'ben' }, null],
  ] as const)('replaces its copy by %s', (_, fields, replaced) => {
    const left = receiveMessages(copies, [sent(9, fields)], findEchoedCopy)
    // With null the id sought is the base itself, which no copy has, so all five are expected to
    // stay.
    const expected = copies.filter(({ id }) => id !== tempMessageIdBase + (replaced ?? 0))
    expect(ids(left)).toEqual([...ids(expected), 9])
  })

  it('takes one copy, however often it comes', () => {
    const echo = sent(9, { content: 'Hi' })
    const once = receiveMessages(copies, [echo], findEchoedCopy)
    // Copy 3 also says "Hi" and is still unsent. It survives because a message whose id is already
    // in the list may take a copy by clientMessageId only.
    expect(receiveMessages(once, [echo], findEchoedCopy)).toBe(once)
  })

  it.each([
    ['a', [4.5, 2.5, 60, 3.5]],
    ['b', [4.5, 60, 3.5, 1.5]],
  ])('stays before what was written later and is still on its way (%s)', (clientMessageId, expected) => {
    // For "a", number 1 is replaced by 60. Numbers 2 and 4 are still being sent and move to 1 and
    // 2 ms after it, while the failed 3 keeps second 53 and falls behind.
    const list = [unsent(4), unsent(3, { status: 'failed' }), unsent(2), unsent(1)]
    const written = list.map((copy, index) => ({ ...copy, clientMessageId: 'dcba'[index] }))
    const answer = sent(60, { clientMessageId, createdAt: at(60) })
    expect(ids(receiveMessages(written, [answer]))).toEqual(expected)
  })

  it('stays before what was written later, though all were marked as failed when the app ended', () => {
    const list = [unsent(3), unsent(2), unsent(1, { clientMessageId: 'a' })]
    // Here the replaced copy had failed itself, so failed ones move as well: 2 to 1 ms and 3 to 2
    // ms after the answer.
    const failed = list.map((copy) => ({ ...copy, status: 'failed' as const }))
    const answer = sent(60, { clientMessageId: 'a', createdAt: at(60) })
    expect(ids(receiveMessages(failed, [answer]))).toEqual([3.5, 2.5, 60])
  })

  it('goes on showing the picked file', () => {
    const picked = sampleAttachment({ id: -1, mediaId: '', localUrl: 'blob:photo', width: 40, height: 30 })
    const copy = unsent(1, { clientMessageId: 'a', attachments: [picked] })
    const answer = sent(9, {
      clientMessageId: 'a',
      attachments: [sampleAttachment({ thumbnailMediaId: 't' })],
    })
    const [shown] = receiveMessages([copy], [answer])
    // The ids come from the service, the picture and its width from the picked file, although
    // there is a thumbnail already.
    expect(shown?.attachments).toMatchObject([{ mediaId: 'photo', localUrl: 'blob:photo', width: 40 }])
    // A later copy brings nothing new, so its row must not be drawn again.
    expect(receiveMessages([shown!], [answer])[0]).toBe(shown)
  })
})

it('keeps what a later copy of a message does not know', () => {
  const held = sent(1, { status: 'read', isListened: true, transcript: 'Hello', threadRootId: 7 })
  const [shown] = receiveMessages([held], [sent(1, { reactions: [reaction('👍', ['ben'])] })])
  expect(shown).toEqual({ ...held, reactions: [reaction('👍', ['ben'])] })
  const edited = sent(2, { content: 'new', isEdited: true })
  // The held text is marked as edited and the incoming one is not, so the incoming text counts as
  // the older.
  expect(receiveMessages([edited], [sent(2, { content: 'old' })])).toEqual([edited])
})

describe('a page of the service', () => {
  const [one, two, three, four] = [sent(1), sent(2), sent(3), sent(4)]
  // The columns are the list now, the list when the page was asked for, the page, its lowest id
  // and the ids left. In the second row 3 goes, while 1 lies below the lowest id, 2, and stays.
  it.each<[string, Message[], Message[], Message[], number, number[]]>([
    ['adds what is missing', [four], [four], [two, three, four], 2, [4, 3, 2]],
    [
      'removes what the service no longer has',
      [four, three, one],
      [four, three, one],
      [two, four],
      2,
      [4, 2, 1],
    ],
    ['removes all others when it is the whole history', [four, one], [four, one], [four], 0, [4]],
    ['spares what came in since', [four, one], [one], [two], 1, [4, 2]],
    ['spares comments where it has none', [sent(3, { threadRootId: 1 })], [three], [two], 1, [3, 2]],
    ['spares what is not sent yet', [unsent(1)], [unsent(1)], [two], 0, [1.5, 2]],
  ])('%s', (_, list, known, page, from, expected) => {
    // Infinity sets no upper end, yet unsent messages stay, since the range is cut off at
    // tempMessageIdBase.
    expect(ids(receivePage(list, known, page, from, Infinity))).toEqual(expected)
  })
})

it('marks what others have read', () => {
  const list = [unsent(1), sent(3), sent(2, { senderId: 'ben' }), sent(1)]
  // Up to id 2 only the last one qualifies: the first is unsent, 3 is too new and 2 is from
  // another sender.
  expect(markOwnMessagesRead(list, 2, 'anna').map(({ status }) => status)).toEqual([
    'sending',
    'sent',
    'sent',
    'read',
  ])
  expect(markOwnMessagesRead(list, 0, 'anna')).toBe(list)
})

const reaction = (emoji: string, userIds: string[]): MessageReaction => ({
  emoji,
  count: userIds.length,
  userIds,
  self: userIds.includes('anna'),
})

// Reactions are written as emoji to user ids. A viewer may have two at once, so a third is refused
// with null, which the check below passes through instead of building a list.
it.each([
  ['adds a first one', {}, 'A', { A: ['anna'] }],
  ['joins others', { A: ['ben'], B: ['eve'] }, 'A', { A: ['ben', 'anna'], B: ['eve'] }],
  ['leaves others', { A: ['ben', 'anna'] }, 'A', { A: ['ben'] }],
  ['goes with the last one', { A: ['anna'], B: ['anna'] }, 'A', { B: ['anna'] }],
  ['is refused as the third', { A: ['anna'], B: ['anna'] }, 'C', null],
])('a reaction %s', (_, before: Record<string, string[]>, emoji, after: Record<string, string[]> | null) => {
  const listOf = (given: Record<string, string[]>) =>
    Object.entries(given).map(([name, users]) => reaction(name, users))
  expect(toggleReactionLocally(listOf(before), emoji, 'anna')).toEqual(after && listOf(after))
})
