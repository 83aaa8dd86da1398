// @vitest-environment node
import { beforeEach, expect, it } from 'vitest'
import { sampleConversationRow as row, sampleMessage } from '../sampleRecords'
import { openTestDatabase } from '../sqlite/memory'
import {
  clearCachedConversationNames,
  deleteCachedConversation,
  deleteCachedConversationsExcept,
  getCachedConversation,
  getMessagesSyncedRevision,
  listCachedConversations,
  setMessagesSyncedRevision,
  upsertCachedConversations,
} from './conversations'
import { getLatestCachedMessages, upsertCachedMessage } from './messages'

// The tests reuse the same ids and compare whole lists, so each needs a database of its own.
beforeEach(() => openTestDatabase())

it('keeps what only the device knows, and the messages, when the service sends a conversation again', async () => {
  await upsertCachedConversations([row({ messages_synced_revision: 4, created_at: 'first' })])
  await upsertCachedMessage(sampleMessage())
  const newer = row({ name: 'Anna B.', unread_count: 2, last_reaction_emoji: 'ok', created_at: 'later' })
  await upsertCachedConversations([newer])

  expect(await getCachedConversation(1)).toEqual({
    ...newer,
    messages_synced_revision: 4,
    created_at: 'first',
  })
  // The upsert has to change the row in place: removing a conversation takes its messages along,
  // as the next lines show.
  expect(await getLatestCachedMessages(1, 9)).toHaveLength(1)
  await deleteCachedConversation(1)
  expect(await getLatestCachedMessages(1, 9)).toEqual([])
})

it('lists pinned conversations in their order, then the latest', async () => {
  await upsertCachedConversations([
    row({ id: 1, last_message_at: '2026-01-02' }),
    row({ id: 2, last_message_at: '2026-01-03', pin_order: 7 }), // left from when it was pinned
    row({ id: 3, is_pinned: 1, last_message_at: '2026-01-09' }),
    row({ id: 4, is_pinned: 1, pin_order: 2 }),
    row({ id: 5, is_pinned: 1, pin_order: 1 }),
    row({ id: 6, last_message_at: '2026-01-02', updated_at: '2026-02-01' }),
  ])
  // Pins come first: 5 and 4 by their places, then 3, which has none and counts as 999 despite its
  // later message. Among the others the old place of 2 is ignored, and its message is the latest;
  // 6 and 1 tie on the message, so `updated_at` decides.
  expect((await listCachedConversations()).map(({ id }) => id)).toEqual([5, 4, 3, 2, 6, 1])
})

it('drops the conversations that the service no longer has', async () => {
  await upsertCachedConversations([row({ id: 1 }), row({ id: 2 }), row({ id: 3 })])
  // An id to keep that is not stored, like 4, does no harm.
  expect(await deleteCachedConversationsExcept([1, 2, 3, 4])).toEqual([])
  expect(await deleteCachedConversationsExcept([2])).toEqual([1, 3])
  expect((await listCachedConversations()).map(({ id }) => id)).toEqual([2])
})

it('forgets the names of some people, or all names, and then fetches their messages again', async () => {
  await upsertCachedConversations([
    row({ id: 1, peer_user_id: 'anna', messages_synced_revision: 3 }),
    row({ id: 2, peer_user_id: 'ben', name: 'Ben', messages_synced_revision: 3 }),
    row({ id: 3, type: 'group', peer_user_id: 'anna', name: 'Friends', messages_synced_revision: 3 }),
  ])
  // A chat counts as known only while it has both its name and revision 3, so losing either drops
  // it from the list.
  const known = async () =>
    (await listCachedConversations())
      .filter(({ name, messages_synced_revision: revision }) => name !== null && revision === 3)
      .map(({ id }) => id)
  await clearCachedConversationNames(['anna'])
  // Chat 3 names anna as its peer too, but it is a group, and only direct chats are matched by
  // person. In chat 1 the revision goes from 3 to MIN(3, 0) = 0 and then to null.
  expect((await known()).sort()).toEqual([2, 3])
  await clearCachedConversationNames()
  expect(await known()).toEqual([])
})

it('knows up to which revision the messages are here', async () => {
  await upsertCachedConversations([row()])
  await setMessagesSyncedRevision(1, 8)
  expect(await getMessagesSyncedRevision(1)).toBe(8)
  // A chat that is not stored answers the same as one whose messages must be fetched again.
  expect(await getMessagesSyncedRevision(2)).toBeNull()
})
