/*
 * Pins down how records of the service become conversations and summaries of last messages, and
 * how lists of them are sorted and filtered. Most samples give only the fields that matter and
 * compare only those, so the defaults are tested where a field is absent or malformed. Messages
 * from the service and those of this client go through different functions but must be counted by
 * the same rules.
 */
import { describe, expect, it } from 'vitest'
import {
  conversationFromWire,
  filterConversationsByQuery,
  lastMessageSummaryFromMessage,
  lastMessageSummaryFromWire,
  sortConversations,
  type ConversationTab,
} from './conversationRecord'
import { hiddenUserNameMarker as hidden } from './specialUsers'
import type { Conversation, Message } from './types'

/**
 * Fills in the least a record needs. The result is null only for a value without a usable id, so
 * samples here must not override it with a bad one.
 */
const from = (fields: object): Conversation => conversationFromWire({ id: 1, type: 'group', ...fields })!

describe('a conversation of the service', () => {
  // Wrong kinds are not converted: a pin order of "3" is dropped, while numeric ids become text. A
  // revision is cut to a whole number and never falls below zero, so 7.9 gives 7 and -5 gives 0. A
  // reaction without an emoji is none at all.
  it.each<[object, Partial<Conversation>]>([
    [{ pin_order: '3' }, { pinOrder: null }],
    [{ pin_order: 3 }, { pinOrder: 3 }],
    [
      { peer_user_id: 7, community_id: 8, channel_id: 9 },
      { peerUserId: '7', communityId: '8', channelId: '9' },
    ],
    [{ history_revision: 7.9 }, { historyRevision: 7 }],
    [{ history_revision: -5 }, { historyRevision: 0 }],
    [
      { type: 'secret', unread_count: 'many' },
      { type: 'group', unreadCount: 0 },
    ],
    [{ name: ` ${hidden} `, participants: [{ name: 'No id' }, { id: 'b', name: 'Ben' }] }, { name: 'Ben' }],
    [{ name: hidden, participants: [{ id: 'b', name: hidden }] }, { name: hidden }],
    [
      {},
      {
        name: '',
        lastMessagePreview: '',
        lastMessageStatus: null,
        lastMessageType: 'text',
        lastMessageId: null,
        lastReaction: null,
      },
    ],
    [{ last_reaction: { user_name: 'Ben' } }, { lastReaction: null }],
    [{ name: 'n'.repeat(255) }, { name: 'n'.repeat(255) }],
    [
      { last_reaction: { emoji: 'fire', user_name: ' Ben ', message_id: 4, message_kind: 'poll' } },
      {
        lastReaction: {
          emoji: 'fire',
          userId: '',
          userName: 'Ben',
          messageId: 4,
          messageKind: 'text',
          messagePreview: '',
          createdAt: '',
        },
      },
    ],
  ])('with %j reads as %j', (wire, record) => {
    expect(from(wire)).toMatchObject(record)
  })

  // Zero is no id either, nor is text that is not a number.
  it('is none without an id', () => {
    for (const value of [null, 'x', {}, { id: 0 }, { id: 'x' }])
      expect(conversationFromWire(value)).toBeNull()
  })
})

describe('the media of a last message', () => {
  const counts = (photos: number, videos: number, voices: number, files: number) => ({
    photoCount: photos,
    videoCount: videos,
    voiceCount: voices,
    fileCount: files,
  })

  // With attachments, each is counted by its own type, and unknown or empty ones as files: an
  // image, a video, "odd" and null give 1, 1, 0, 2. Without them the message's type decides. A
  // text counts only if it says that it has media; then the mark of a video circle goes before the
  // MIME type.
  it.each([
    [
      { type: 'image', attachments: [{ type: 'image' }, { type: 'video' }, { type: 'odd' }, null] },
      counts(1, 1, 0, 2),
    ],
    [{ type: 'video_circle' }, counts(0, 1, 0, 0)],
    [{ type: 'sticker' }, counts(0, 0, 0, 1)],
    [{ type: 'system' }, counts(0, 0, 0, 0)],
    [{ type: 'text', mime_type: 'image/png' }, counts(0, 0, 0, 0)],
    [{ type: 'text', has_media: true, mime_type: 'audio/ogg' }, counts(0, 0, 1, 0)],
    [{ type: 'text', has_media: true, is_video_circle: true, mime_type: 'audio/ogg' }, counts(0, 1, 0, 0)],
    [{ type: 'text', has_media: true }, counts(0, 0, 0, 1)],
  ])('are counted in %j', (message, expected) => {
    expect(lastMessageSummaryFromWire({ last_message: message })).toMatchObject(expected)
  })

  it('are counted the same in a message of this client', () => {
    const message = { content: ' Look ', senderId: 'a', senderName: ' ', status: 'failed', replyTo: null }
    const summary = (fields: object) => lastMessageSummaryFromMessage({ ...message, ...fields } as Message)
    // Compares the whole summary, so an additional field would fail here. A blank name and the
    // status "failed" both become null.
    expect(summary({ type: 'voice', attachments: [] })).toEqual({
      ...counts(0, 0, 1, 0),
      preview: 'Look',
      senderId: 'a',
      senderName: null,
      status: null,
      isReply: false,
    })
    // The mark goes before the type "audio", and the sticker counts as a file. The message's own
    // type adds nothing to its attachments, or there would be two videos.
    const attachments = [{ type: 'audio', isVideoCircle: true }, { type: 'sticker' }]
    expect(summary({ type: 'video_circle', attachments })).toMatchObject(counts(0, 1, 0, 1))
    expect(summary({ attachments, status: 'sent' }).status).toBe('sent')
  })
})

// Pins 8 and 7 have the orders 0 and 1 and come before 6 and 5, which have none. Of these, 6 has a
// date and goes first. Then 3, whose 11:30+01:00 is 10:30 in UTC, goes before 4 and 2 at 10:00,
// where the greater id decides. 1 has no date and ends the list.
it('puts pins in their order, then the newest, then the greater id', () => {
  const list = [
    from({ id: 1 }),
    from({ id: 2, last_message_at: '2026-01-01T10:00:00Z' }),
    from({ id: 3, last_message_at: '2026-01-01T11:30:00+01:00' }),
    from({ id: 4, last_message_at: '2026-01-01T10:00:00Z' }),
    from({ id: 5, is_pinned: true }),
    from({ id: 6, is_pinned: true, last_message_at: '2025-01-01T10:00:00Z' }),
    from({ id: 7, is_pinned: true, pin_order: 1 }),
    from({ id: 8, is_pinned: true, pin_order: 0 }),
  ]
  expect(sortConversations(list).map(({ id }) => id)).toEqual([8, 7, 6, 5, 3, 4, 2, 1])
  // Sorting must return a new list and leave the given one in its order.
  expect(list[0]!.id).toBe(1)
})

// All three names contain "ann" once the query is trimmed and case is ignored, yet the community
// is missing from "all". It does not count as a group either, even with an empty query.
it('keeps community channels out of the common list', () => {
  const list = [
    from({ id: 1, type: 'direct', name: 'Anna' }),
    from({ id: 2, name: 'Annual party' }),
    from({ id: 3, type: 'community', name: 'Announcements' }),
  ]
  const found = (tab: ConversationTab, query: string) =>
    filterConversationsByQuery(list, tab, query).map(({ id }) => id)
  expect(found('all', ' ANN ')).toEqual([1, 2])
  expect(found('groups', '')).toEqual([2])
  expect(found('communities', 'x')).toEqual([])
})
