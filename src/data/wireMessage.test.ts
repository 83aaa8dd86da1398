/*
 * Feeds malformed and well-formed service messages through the normalizer and checks the typed
 * record that comes out. The cases start from one acceptable message and vary a few fields, so
 * each row shows which value is repaired, which is dropped and which sinks the whole message. The
 * last two tests carry the normalized record one step further, into the reply reference and the
 * read status that the app works with.
 */
import { describe, expect, it } from 'vitest'
import { deriveWireMessageStatus, normalizeWireMessage, replyToFromWire } from './wireMessage'

/**
 * The two ids are what a message cannot do without. The sender is there because the user fields
 * fall back to it and the status cases depend on it.
 */
const base = { id: 42, conversation_id: 7, sender_id: 'anna', body: 'Hi' }
/**
 * Fields are spread last, so a case can overwrite any part of the base. The result may be null,
 * which is why callers write ?. or an exclamation mark.
 */
const normalized = (fields: object) => normalizeWireMessage({ ...base, ...fields })

describe('a message of the service', () => {
  it.each([null, 'text', [], { ...base, id: 0 }, { ...base, id: 1.5 }, { ...base, conversation_id: null }])(
    'is refused as a whole: %j',
    (value) => expect(normalizeWireMessage(value)).toBeNull(),
  )

  it.each([
    ['an id spelled as text', { id: '42' }, { id: 42 }],
    ['a kind with blanks', { type: ' voice ' }, { type: 'voice' }],
    ['an unknown kind', { type: 'poll' }, { type: 'text' }],
    ['texts that are none', { body: 5, sender_id: {}, created_at: 1 }, { body: '', sender_id: '' }],
    ['lists that are none', { attachments: {}, reactions: 'x' }, { attachments: [], reactions: [] }],
    ['a thread as text', { thread_root_id: '5' }, { thread_root_id: undefined, pinned_at: null }],
    ['no user', { user: 'anna' }, { user: { id: 'anna', name: '' }, user_id: 'anna' }],
    [
      'mentions, one of them empty',
      {
        mentions: [
          { user_id: 'b', offset: 0, length: 0 },
          { user_id: 'b', offset: '1', length: 2 },
        ],
      },
      { mentions: [{ user_id: 'b', offset: 1, length: 2 }] },
    ],
    ['only unusable mentions', { mentions: [{ user_id: 'b' }, null] }, { mentions: undefined }],
    [
      'a reaction that is not counted',
      { reactions: [{ emoji: ' ok ', user_ids: [7, 'a', ''] }, { emoji: ' ' }, null] },
      { reactions: [{ emoji: 'ok', count: 2, userIds: ['7', 'a'], self: false }] },
    ],
    ['a reaction that nobody could take back', { reactions: [{ emoji: '..' }] }, { reactions: [] }],
    [
      'a program that looks like a picture',
      { attachments: [{ file_name: 'photo\u202egnp.exe' }] },
      { attachments: [{ fileName: 'photognp.exe' }] },
    ],
    ['a preview without an address', { link_preview: { url: ' ', title: 'x' } }, { link_preview: null }],
    [
      'a title as long as a book',
      { link_preview: { url: 'https://a.example', title: 'book '.repeat(50_000) } },
      { link_preview: { title: 'book '.repeat(51) } },
    ],
    [
      'a channel post without a number',
      { link_preview: { url: 'https://a.example', telegram: { channel: 'news', post_id: 0 } } },
      { link_preview: { url: 'https://a.example', telegram: null } },
    ],
    ['a post under its old name', { post_share: { post_id: 'p1' } }, { post_share: { postId: 'p1' } }],
  ])('with %s', (_, fields, expected) => expect(normalized(fields)).toMatchObject(expected))

  // The third row shows that a MIME type from the service wins over the default, while the file
  // name stays image.jpg.
  it.each([
    [{ type: 'voice', media_size: 900 }, 'audio', 'voice.webm', 'audio/webm', 900],
    [{ type: 'video_circle', is_video_circle: true }, 'audio', 'circle.webm', 'video/webm', 0],
    [{ type: 'image', mime_type: 'image/png' }, 'image', 'image.jpg', 'image/png', 0],
  ])('has its one file as an attachment: %j', (fields, type, fileName, mimeType, fileSize) => {
    // The list holds one element that is not a record, so it ends up empty and the single file of
    // the message takes its place.
    const attachments = normalized({ ...fields, has_media: true, attachments: ['none'] })?.attachments
    // Matching against an array also compares its length, so exactly one attachment must come out,
    // with the id of the message.
    expect(attachments).toMatchObject([{ id: 42, mediaId: '', type, fileName, mimeType, fileSize }])
  })

  it('refers to the message it answers, with a quote only where something is quoted', () => {
    const reply = normalized({
      reply_to: { id: 3, quote: '  ', quote_stale: true, attachment_type: 'image' },
    })
    expect(replyToFromWire(reply!.reply_to)).toMatchObject({
      id: 3,
      senderId: null,
      type: 'image',
      quote: null,
      quoteStale: true,
    })
    expect(normalized({ reply_to: { id: 0 } })?.reply_to).toBeNull()
  })

  // Anna wrote the message. Each viewer gets one row with the flag that counts for them and one
  // with the flag that must be ignored.
  it.each([
    ['anna', { is_read: true }, 'sent'],
    ['anna', { read_by_others: true }, 'read'],
    ['ben', { is_read: true }, 'read'],
    ['ben', { read_by_others: true }, 'sent'],
  ])('is for %s with %j: %s', (viewer, fields, status) =>
    expect(deriveWireMessageStatus(normalized(fields)!, viewer)).toBe(status),
  )
})
