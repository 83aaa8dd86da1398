/*
 * Holds the reading of service frames to fixed examples: a raw frame goes in, and the event for
 * the client, or null, must come out. One table takes decodeServerEvent through complete,
 * half-filled and wrongly typed data, and so records what blanks a single field and what drops the
 * whole frame. Two further tests cover frames without a usable name and the second step for
 * reactions, whose payload the decoder passes on unread.
 */
import { expect, it, vi } from 'vitest'
import { decodeServerEvent, normalizeReactionEvent } from './protocol'

/**
 * Rows with this object expect it back with its unknown fields: those events are handed on unread.
 */
const raw = { id: 1, anything: ['else'] }

// A row holds the service's name, the data and the expected result. Undefined data is enough for
// contacts.book.invalidate, but makes contacts.request.incoming null.
it.each<[string, unknown, unknown]>([
  ['chat.message.created', raw, { type: 'message.created', payload: raw }],
  [
    'chat.message.deleted',
    { conversation_id: '5', message_id: 0 },
    { type: 'message.deleted', payload: { conversationId: 5, messageId: 0 } },
  ],
  // Taken for 0, this would empty the whole chat.
  [
    'chat.message.deleted',
    { conversation_id: 5, message_id: null },
    { type: 'message.deleted', payload: { conversationId: 5, messageId: NaN } },
  ],
  [
    'chat.message.pinned',
    { conversation_id: 5, message_id: 6, pinned_by: 42, pinned_at: 7 },
    {
      type: 'message.pinned',
      payload: { conversationId: 5, messageId: 6, pinned: true, pinnedBy: '42', pinnedAt: null },
    },
  ],
  [
    'chat.comments.updated',
    { conversation_id: 5, message_id: 6, comments: { count: '7' } },
    {
      type: 'comments.updated',
      payload: {
        conversationId: 5,
        messageId: 6,
        comments: { conversationId: 5, messageId: 6, count: 7, views: 0 },
      },
    },
  ],
  ['chat.comments.updated', { conversation_id: 5, message_id: 6 }, null],
  ['chat.user.online', { user_id: 42 }, { type: 'user.online', payload: { userId: '' } }],
  [
    'chat.user.typing',
    { conversation_id: 5, user_id: 'ben' },
    { type: 'typing.started', payload: { conversationId: 5, userId: 'ben' } },
  ],
  [
    'voice.participants.update',
    {
      channel_id: 'v',
      users: [1, '', 'ben'],
      streamers: 'ben',
      statuses: { ben: { muted: true, server_muted: 'yes' }, eve: null },
    },
    {
      type: 'voice.participants.update',
      payload: {
        channelId: 'v',
        users: ['1', 'ben'],
        streamers: [],
        statuses: {
          ben: {
            muted: true,
            deafened: false,
            serverMuted: false,
            serverDeafened: false,
            speakGranted: false,
          },
        },
      },
    },
  ],
  [
    'community.member.cover',
    { communityId: 'new', community_id: 'old', user_id: 'ben' },
    { type: 'community.member.cover', payload: { communityId: 'new', userId: 'ben', coverId: '' } },
  ],
  ['contacts.book.invalidate', undefined, { type: 'contacts.book.invalidate' }],
  ['contacts.request.incoming', undefined, null],
  ['call.invite', raw, { type: 'call.invite', payload: raw }],
  [
    'chat.app.announcement',
    { text: 'Hi', active: 'true' },
    { type: 'app.announcement', payload: { id: 0, text: 'Hi', color: 'violet', active: false } },
  ],
])('reads %s with %j', (event, data, expected) => {
  // toEqual takes NaN as equal to NaN, which the row with the null message_id relies on.
  expect(decodeServerEvent({ event, data })).toEqual(expected)
})

it('mentions names that it does not know and drops what is no event', () => {
  const info = vi.spyOn(console, 'info').mockReturnValue()
  // Plain objects inherit toString, so a lookup that did not insist on own keys would find a
  // function here.
  expect(decodeServerEvent({ event: 'toString', data: {} })).toBeNull()
  expect(info).toHaveBeenCalledExactlyOnceWith('[chat-core] unhandled ws event: toString')
  // No object, a bare string, a name that is a number, and no name at all.
  for (const frame of [null, 'chat.message.created', { event: 3, data: {} }, { data: {} }])
    expect(decodeServerEvent(frame)).toBeNull()
})

it('reads a change of reactions only when it says which message', () => {
  // The first entry brings no count, so the 1 comes from its single user id. The second has a
  // blank emoji and is left out.
  const reactions = [{ emoji: 'fire', user_ids: ['ben'], self: false }, { emoji: ' ' }]
  expect(normalizeReactionEvent({ conversation_id: '5', message_id: 6, reactions })).toEqual({
    conversation_id: 5,
    message_id: 6,
    reactions: [{ emoji: 'fire', count: 1, userIds: ['ben'], self: false }],
  })
  expect(normalizeReactionEvent({ conversation_id: 5, message_id: 6 })?.reactions).toEqual([])
  // An id of 0 is refused here, although message.deleted lets it through.
  for (const payload of [null, 'x', { message_id: 6 }, { conversation_id: 5, message_id: 0 }])
    expect(normalizeReactionEvent(payload)).toBeNull()
})
