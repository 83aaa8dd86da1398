// @vitest-environment node
import { beforeEach, describe, expect, it } from 'vitest'
import {
  sampleAttachment as attachment,
  sampleConversationRow,
  sampleMessage as message,
} from '../sampleRecords'
import { openTestDatabase } from '../sqlite/memory'
import { tempMessageIdBase, type Message } from '../types'
import { upsertCachedConversations } from './conversations'
import {
  clearCachedSenderNames,
  deleteCachedConversationMessages,
  deleteCachedMessage,
  deleteCachedSendingDuplicates,
  failInterruptedSends,
  getCachedMessage,
  getCachedMessagesAfter,
  getCachedMessagesBefore,
  getLatestCachedMessages,
  markCachedOtherMessagesRead,
  markCachedTextMessagesRead,
  replaceCachedReactions,
  setCachedMessageListened,
  setCachedMessagePinned,
  setCachedMessageStatus,
  setCachedMessageTranscript,
  updateCachedMessageContent,
  upsertCachedMessage,
  upsertCachedMessages,
} from './messages'

/**
 * Kept for the tests that look into tables, or write to them, past the functions under test.
 */
let database: Awaited<ReturnType<typeof openTestDatabase>>
beforeEach(async () => {
  database = await openTestDatabase()
  // Messages need their chat to be there: writing one for an unknown chat fails, as the test with
  // chat 99 relies on.
  await upsertCachedConversations([sampleConversationRow({ id: 1 }), sampleConversationRow({ id: 2 })])
})

/**
 * Looks in chat 1 only and expects to find the message, so a test that moved or lost it fails
 * here.
 */
const stored = async (id = 1) => (await getCachedMessage(1, id))!
const ids = (messages: Message[]) => messages.map(({ id }) => id)
const reaction = (emoji: string) => ({ emoji, count: 2, userIds: ['anna', 'ben'], self: true })
/**
 * Ids for messages that the service has not numbered yet, counted from `tempMessageIdBase`.
 */
const temp = (number: number) => tempMessageIdBase + number

it('gives a message back as it was', async () => {
  const whole = message({
    clientMessageId: 'c1',
    isEdited: true,
    isForwarded: true,
    forwardedFromId: 'ben',
    forwardedFromName: 'Ben',
    replyTo: {
      id: 9,
      senderId: 'ben',
      senderName: 'Ben',
      body: 'Look there',
      type: 'image',
      hasAttachments: true,
      attachmentType: 'image',
      attachmentThumbnail: 'small',
      quote: 'there',
      quoteStale: true,
      deleted: false,
    },
    attachments: [
      attachment({ id: 3, width: 4, height: 5, thumbnailMediaId: 'small', durationSeconds: 1.5 }),
      attachment({ id: 4, type: 'video', isVideoCircle: true, durationSeconds: null }),
    ],
    reactions: [reaction('a'), reaction('b')],
    linkPreview: { url: 'https://a.example', title: 'A', telegram: null },
    postShare: { postId: 'p' },
    mentions: [{ userId: 'ben', offset: 0, length: 2 }],
    waveformPeaks: 'abc',
    durationSeconds: 2.5,
    mediaSize: 10,
    transcript: 'words',
    pinnedAt: 'then',
    pinnedBy: 'ben',
    threadRootId: 7,
  })
  // Nearly every optional field is filled, so that a column forgotten in either direction of the
  // mapping shows up as a difference.
  await upsertCachedMessage(whole)
  expect(await stored()).toEqual(whole)
})

it('never loses what later copies of a message lack', async () => {
  await upsertCachedMessage(message({ transcript: 'words', isListened: true, threadRootId: 7 }))
  // The later copy names chat 2 and another time, yet `stored` still finds the message in chat 1
  // with its first `createdAt`. The content is taken over, while the transcript, the listened mark
  // and the thread stay because this copy lacks them.
  await upsertCachedMessage(message({ content: 'edited', createdAt: 'later', conversationId: 2 }))
  const kept = { content: 'edited', transcript: 'words', isListened: true, threadRootId: 7 }
  expect(await stored()).toMatchObject({ ...kept, createdAt: message().createdAt })

  // An upsert cannot take these values back, so the setters have to.
  await setCachedMessageListened(1, false)
  await setCachedMessageTranscript(1, null)
  expect(await stored()).toMatchObject({ isListened: false, transcript: null })
})

it('keeps attachments and reactions that a single message does not bring; a page says all there is', async () => {
  await upsertCachedMessage(message({ attachments: [attachment()], reactions: [reaction('a')] }))
  // A list of one counts as a single message, whose empty attachments and reactions mean "not
  // told" and change nothing. With two messages it is a page, and there the same empty lists
  // remove what is stored.
  await upsertCachedMessages([message()])
  expect(await stored()).toMatchObject({ attachments: [{ id: 1 }], reactions: [{ emoji: 'a' }] })
  await upsertCachedMessages([message(), message({ id: 2 })])
  expect(await stored()).toMatchObject({ attachments: [], reactions: [] })
})

it('writes a page whole or not at all', async () => {
  // The first message could be stored, but chat 99 does not exist; the failure of the second must
  // undo the first as well.
  await expect(upsertCachedMessages([message(), message({ id: 2, conversationId: 99 })])).rejects.toThrow()
  expect(await getLatestCachedMessages(1, 9)).toEqual([])
})

describe('attachments whose ids meet', () => {
  const photo = message({ id: 5, type: 'image', attachments: [attachment({ id: 70 })] })
  // The attachment of this voice note has no media id and carries the id of its message, 70, which
  // is also the id of the photo's real attachment.
  const note = message({
    id: 70,
    type: 'voice',
    attachments: [attachment({ id: 70, mediaId: '', type: 'audio' })],
  })

  it.each([
    ['the photo first', [[photo], [note]]],
    ['the voice note first', [[note], [photo]]],
    ['one page', [[note, photo]]],
  ])('both stay, and the photo keeps its id: %s', async (_, pages) => {
    for (const page of pages) await upsertCachedMessages(page)
    // Writing the same messages again must neither double the attachments nor let the note take
    // the photo's id. No id is expected of the note's attachment, since it has to give way to the
    // photo.
    await upsertCachedMessages([photo, note]) // and again
    expect((await stored(5)).attachments).toMatchObject([{ id: 70, mediaId: 'photo' }])
    expect((await stored(70)).attachments).toMatchObject([{ mediaId: '', type: 'audio' }])
  })

  it('without ids get their own, in the order of the album', async () => {
    // Both albums use the same ids, -1 to -18, so these cannot serve as keys. Sorting by them
    // would also turn an album round, as -18 comes before -1. With 18 pictures an order by text
    // would show too, because "10" sorts before "2".
    const album = (id: number) =>
      message({
        id,
        attachments: Array.from({ length: 18 }, (_, index) =>
          attachment({ id: -1 - index, mediaId: `${index}` }),
        ),
      })
    await upsertCachedMessages([album(1), album(2)])
    for (const id of [1, 2])
      expect((await stored(id)).attachments.map(({ mediaId }) => Number(mediaId))).toEqual([
        ...Array(18).keys(),
      ])
  })
})

it('pages through a chat in both directions', async () => {
  const at = (second: number) => `2026-01-01T10:00:0${second}.000Z`
  await upsertCachedMessages([
    message({ id: 1, createdAt: at(1), reactions: [reaction('b'), reaction('a')] }),
    message({ id: 2, createdAt: at(2) }),
    message({ id: 3, createdAt: at(2) }),
    message({ id: 4, createdAt: at(4) }),
    message({ id: 5, createdAt: at(5), conversationId: 2 }),
  ])
  // Messages 2 and 3 share a second, so the id decides between them: 3 is the newer. Going back
  // from 3 therefore still finds 2. Going forward from 1, the limit of 2 keeps the nearest
  // messages, oldest first, whereas the other two reads give the newest first.
  expect(ids(await getLatestCachedMessages(1, 3))).toEqual([4, 3, 2])
  expect(ids(await getCachedMessagesBefore(1, 3, 9))).toEqual([2, 1])
  expect(ids(await getCachedMessagesAfter(1, 1, 2))).toEqual([2, 3])
  // Reactions come back sorted by emoji, not in the order they were written.
  expect((await stored(1)).reactions.map(({ emoji }) => emoji)).toEqual(['a', 'b'])
  // Message 5 exists, but in chat 2: an id is found only together with its own chat.
  expect(await getCachedMessage(1, 5)).toBeNull()
})

it('marks what one sender wrote read, up to a message, texts apart from all else', async () => {
  await upsertCachedMessages([
    message({ id: 100 }),
    message({ id: 110, type: 'image' }),
    message({ id: 115, senderId: 'ben' }),
    message({ id: 120 }),
    message({ id: 121 }),
    message({ id: 122, type: 'voice' }),
    message({ id: temp(1), status: 'sending' }),
  ])
  await markCachedTextMessagesRead(1, 'anna', 120)
  const read = async () =>
    ids((await getLatestCachedMessages(1, 9)).filter(({ status }) => status === 'read'))
  // Of the texts up to 120, those from anna are read: 100 and 120. The image 110 waits for the
  // second call, 115 is from ben, and 121 lies past the limit.
  expect(await read()).toEqual([120, 100])
  await markCachedOtherMessagesRead(1, 'anna', 120)
  // The second call adds only 110: the voice message 122 is past the limit, and the copy still
  // being sent keeps its status.
  expect(await read()).toEqual([120, 110, 100])
})

it('changes and deletes single messages', async () => {
  const preview = { url: 'https://a.example', telegram: null }
  const mentions = [{ userId: 'ben', offset: 0, length: 3, label: 'Ben' }]
  const replyTo = { id: 1, senderId: 'anna', hasAttachments: true, quoteStale: false, deleted: false }
  await upsertCachedMessages([
    message({ linkPreview: preview, mentions, reactions: [reaction('a')] }),
    message({ id: 2, replyTo: { ...replyTo, body: 'old', quote: 'old' } }),
  ])
  // Leaving `linkPreview` out keeps the stored preview, while null, further down, removes it.
  // Mentions work differently: undefined clears them.
  await updateCachedMessageContent(1, 1, { content: 'new', isEdited: true, mentions: undefined })
  // Message 2 holds its own copy of what it answers, so the edit has to reach it too. The body
  // follows, but the quote keeps its old words and is marked stale.
  expect((await stored(2)).replyTo).toMatchObject({ body: 'new', quote: 'old', quoteStale: true })
  await setCachedMessagePinned(1, 'now', 'ben')
  await setCachedMessageStatus(1, 'read')
  await replaceCachedReactions(1, [reaction('b')])
  expect(await stored()).toMatchObject({
    content: 'new',
    isEdited: true,
    linkPreview: preview,
    mentions: undefined,
    pinnedAt: 'now',
    pinnedBy: 'ben',
    status: 'read',
    reactions: [{ emoji: 'b' }],
  })
  await updateCachedMessageContent(1, 1, {
    content: 'new',
    isEdited: true,
    mentions: undefined,
    linkPreview: null,
  })
  expect((await stored()).linkPreview).toBeNull()

  await deleteCachedMessage(1, 1)
  // The reply outlives the message it answers: its body and attachment mark are emptied, and it is
  // flagged as deleted.
  expect((await stored(2)).replyTo).toMatchObject({ body: null, hasAttachments: false, deleted: true })
  // Asked of the table itself, because reactions left behind by a deleted message would not show
  // up in any message that is read.
  expect((await database.query('SELECT * FROM message_reactions')).values).toEqual([])
  await deleteCachedConversationMessages(1)
  expect(await getLatestCachedMessages(1, 9)).toEqual([])
})

describe('a message on its way', () => {
  // The local copy and the message from the service have different ids; the shared
  // `clientMessageId` is what tells that they are one.
  const copy = message({ id: temp(1), status: 'sending', clientMessageId: 'c1' })
  const confirmed = message({ id: 8, clientMessageId: 'c1' })

  // Whichever is written last, the service's message 8 must be the one that stays, even when the
  // local copy arrives afterwards marked as failed.
  it.each([
    ['the echo comes later', [copy, confirmed]],
    ['the failed copy is written after the echo', [confirmed, { ...copy, status: 'failed' as const }]],
  ])('is there once when %s', async (_, writes) => {
    for (const written of writes) await upsertCachedMessage(written)
    expect(ids(await getLatestCachedMessages(1, 9))).toEqual([8])
  })

  it('is not taken for the same words of somebody else, or for its own repetition', async () => {
    await upsertCachedMessages([copy, message({ id: temp(2), status: 'sending', clientMessageId: 'c2' })])
    // Neither call may remove anything: the first message has another sender, the second a client
    // id that matches no copy.
    await deleteCachedSendingDuplicates(message({ id: 9, senderId: 'ben' }))
    await deleteCachedSendingDuplicates(message({ id: 9, clientMessageId: 'c9' }))
    expect(await getLatestCachedMessages(1, 9)).toHaveLength(2)
    // With no client id, the message is matched by its sender and words, which fit both copies.
    // Only one may go, since the other is a second message of the same words.
    await deleteCachedSendingDuplicates(message({ id: 9 }))
    expect(ids(await getLatestCachedMessages(1, 9))).toEqual([temp(2)])
  })

  it('shows as failed after a restart, unless the outbox sends it', async () => {
    await upsertCachedMessages([copy, message({ id: temp(2), status: 'sending', type: 'image' })])
    // The outbox row points to the second message through `message_temp_id`; that link is what
    // keeps its status at `sending`.
    await database.run(`INSERT INTO media_outbox (client_message_id, message_temp_id, conversation_id, sender_id,
      message_type, files_json, created_at) VALUES ('c2', ${temp(2)}, 1, 'anna', 'image', '[]', 'now')`)
    await failInterruptedSends()
    expect((await stored(temp(1))).status).toBe('failed')
    expect((await stored(temp(2))).status).toBe('sending')
  })
})

it('forgets the names of some people, or all names', async () => {
  const reply = { id: 9, senderId: 'ben', senderName: 'Ben', body: 'x', hasAttachments: false }
  const replyTo = { ...reply, type: null, quote: null, quoteStale: false, deleted: false }
  await upsertCachedMessages([message({ replyTo }), message({ id: 2, senderId: 'ben', senderName: 'Ben' })])
  // Newest first, two entries for each message: its sender's name, then the name in its reply. A
  // forgotten name reads as an empty string.
  const names = async () =>
    (await getLatestCachedMessages(1, 9)).flatMap((one) => [one.senderName, one.replyTo?.senderName ?? ''])
  // Ben's name goes from his own message 2 and from the reply inside Anna's message 1, while her
  // name stays.
  await clearCachedSenderNames(['ben'])
  expect(await names()).toEqual(['', '', 'Anna', ''])
  // An empty list stands for everybody, not for nobody.
  await clearCachedSenderNames([])
  expect(await names()).toEqual(['', '', '', ''])
})
