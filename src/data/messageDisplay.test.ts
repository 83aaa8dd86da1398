/*
 * Checks the words shown for a message: parsed system events, call lengths, the block above a
 * reply, day and time labels, and the name colour. Expected labels are English, so the locale is
 * reset before each test. Names depend on a shared Pinia store, and the day tests on a fixed clock
 * and the Berlin time zone.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { t, translator } from '@/core/i18n'
import {
  formatCallDuration,
  formatMessageTime,
  messageDayKey,
  messageDayLabel,
  parseSystemMessageContent,
  resolveReplyPreview,
  senderNameColorClass,
  systemEventUserIds,
} from './messageDisplay'
import { usePeerProfilesStore } from './peerProfiles'
import { hiddenUserNameMarker as hidden } from './specialUsers'
import type { Message, MessageReplyRef } from './types'

beforeEach(() => void (translator.locale.value = 'en'))

describe('a system message', () => {
  // The defaults equal what the parser fills in for an unknown event with no usable fields, so a
  // case lists just what differs.
  const event = (fields: object) => ({
    kind: 'event',
    event: { v: 1, event: 'unknown', actor_id: null, target_ids: [], params: {}, ...fields },
  })
  const words = (text: string) => ({ kind: 'legacy_text', text })

  // Text that is no JSON, or whose event is no string, stays a sentence. Unusable fields fall back
  // one by one: of the targets "b", 7 and "" the "b" remains.
  it.each<[string | null, unknown]>([
    [null, words('')],
    [' Anna left ', words('Anna left')],
    ['{broken', words('{broken')],
    ['{"event":5}', words('{"event":5}')],
    ['{"event":"new_thing","target_ids":"b","params":3}', event({})],
    [
      '{"v":2,"event":"member_added","actor_id":"a","target_ids":["b",7,""],"params":{"x":1}}',
      event({ v: 2, event: 'member_added', actor_id: 'a', target_ids: ['b'], params: { x: 1 } }),
    ],
    [
      '{"type":"pin","pinned_msg_id":"12","author_id":"a"}',
      event({ v: 0, event: 'message_pinned', actor_id: 'a', params: { pinned_message_id: 12 } }),
    ],
    ['{"type":"pin","pinned_msg_id":null}', event({ v: 0, event: 'message_pinned' })],
  ])('%s is read', (content, expected) => {
    expect(parseSystemMessageContent(content)).toEqual(expected)
  })

  it('names everybody once, and not the system', () => {
    const { event: happened } = event({ actor_id: 'system', target_ids: ['a', 'a', 'b'] })
    expect(systemEventUserIds(happened as never)).toEqual(['a', 'b'])
  })
})

// Rounding comes before the split, so 59.6 becomes 60 and shows as 1:00, not 0:60. Negative
// lengths count as zero.
it.each([
  [59.6, '1:00'],
  [3725, '1:02:05'],
  [-4, '0:00'],
  [null, '0:00'],
])('a call of %s seconds took %s', (seconds, shown) => {
  expect(formatCallDuration(seconds)).toBe(shown)
})

describe('the block above a reply', () => {
  // Set here and not in a hook, because the table below calls preview while the tests are being
  // collected, before hooks run.
  setActivePinia(createPinia())
  const replyTo: MessageReplyRef = {
    id: 1,
    senderId: 'ben',
    senderName: 'Ben',
    body: 'Old text',
    hasAttachments: false,
    quote: null,
    quoteStale: true,
    deleted: false,
  }
  // Sender and text differ from the reply's own copy, so a result reveals which of the two was
  // used.
  const original = {
    id: 1,
    senderId: 'anna',
    senderName: 'Anna',
    type: 'text',
    content: ' New text ',
  } as Message
  const preview = (reply: Partial<MessageReplyRef>, loaded?: Message) =>
    resolveReplyPreview({ replyTo: { ...replyTo, ...reply } }, () => loaded, { name: 'Benjamin' }, 'anna', t)

  // The viewer is anna, hence "You" for the loaded original. A blank body or quote counts as
  // missing after trimming.
  it.each([
    ['the original as it is now', preview({}, original), { senderName: 'You', content: 'New text' }],
    ['what was answered', preview({}), { senderName: 'Ben', content: 'Old text', type: null }],
    ['the kind of a voice note', preview({ body: ' ', type: 'voice' }), { content: 'Voice message' }],
    ['no hidden name', preview({ senderName: hidden }), { senderName: 'Benjamin' }],
    ['no stale mark without a quote', preview({ quote: ' ' }), { quote: null, quoteStale: false }],
    ['the quote', preview({ quote: ' Old ' }), { quote: 'Old', quoteStale: true }],
  ])('shows %s', (_, shown, expected) => {
    expect(shown).toMatchObject(expected)
  })

  it('names people as everywhere else when the service hides the name', () => {
    usePeerProfilesStore().setName('vera', '@vera_k')
    const hers = { replyTo: { ...replyTo, senderId: 'vera', senderName: hidden } }
    expect(resolveReplyPreview(hers, () => undefined, null, 'anna', t)?.senderName).toBe('@vera_k')
  })

  // The viewer's id is empty as well, and an empty id matches no sender.
  it('says "Message" when nobody may be named', () => {
    const shown = resolveReplyPreview(
      { replyTo: { ...replyTo, senderName: '' } },
      () => undefined,
      { name: hidden },
      '',
      t,
    )
    expect(shown?.senderName).toBe('Message')
  })
})

describe('a day', () => {
  const zone = process.env.TZ
  beforeEach(() => {
    process.env.TZ = 'Europe/Berlin'
    // Timers stay real; the tests need a fixed date and nothing else.
    vi.useFakeTimers({ toFake: ['Date'] })
  })
  afterEach(() => {
    process.env.TZ = zone
    vi.useRealTimers()
  })

  // The night of the 29th has 23 hours.
  it.each([
    ['2026-03-30T08:00:00+02:00', 'Today'],
    ['2026-03-29T00:30:00+01:00', 'Yesterday'],
    ['2026-03-28T23:59:00+01:00', /28/],
    ['yesterday', /^$/],
  ])('%s is called %s after the clocks have changed', (time, label) => {
    // 23:59 on the 28th is just 23 hours and 11 minutes earlier, yet two calendar days back.
    // Counting spans of 24 hours would call it today.
    vi.setSystemTime('2026-03-30T00:10:00+02:00')
    // The unreadable time needs a pattern, since an empty string would match any label.
    expect(messageDayLabel(time, t)).toMatch(label)
  })

  it('is the same from midnight to midnight', () => {
    // Berlin is an hour ahead of UTC in January, so 23:00Z already opens the 5th. The month in the
    // key counts from 0.
    expect(messageDayKey('2026-01-04T23:00:00Z')).toBe('2026-0-5')
    expect(messageDayKey('2026-01-05T22:59:00Z')).toBe('2026-0-5')
    expect(messageDayKey('')).toBe('')
    expect(formatMessageTime('2026-01-05T08:05:00Z')).toMatch(/09.05/)
    expect(formatMessageTime('soon')).toBe('')
  })
})

it('colours a name like its avatar', () => {
  expect(senderNameColorClass('3')).toBe('sender-name-emerald')
})
