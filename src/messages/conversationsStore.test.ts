// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { resetUserData } from '@/core/userDataReset'
import { unbindDatabase } from '@/data/database'
import {
  getCachedConversation,
  listCachedConversations,
  upsertCachedConversations,
} from '@/data/messageDao/conversations'
import { getLatestCachedMessages, upsertCachedMessage } from '@/data/messageDao/messages'
import { sampleConversationRow as row, sampleMessage } from '@/data/sampleRecords'
import { openTestDatabase } from '@/data/sqlite/memory'
import { tempMessageIdBase } from '@/data/types'
import { useConversationsStore } from './conversationsStore'
import { cacheWritten } from './repository/cacheQueue'
import { addLocalCopy, receive } from './store/state'

/**
 * Keys in `answers` are a method and this path, such as `GET /v1/chat/conversations`.
 */
const path = '/v1/chat/conversations'
let store: ReturnType<typeof useConversationsStore>
/** What the service answers, by request; profiles and everything else get an empty answer. */
let answers: Record<string, Reply | Promise<Reply>>
/**
 * The requests made so far; its length shows whether a step asked the service at all.
 */
let asked: ReturnType<typeof fakeService>

// The store is created last, on an emptied state and a new Pinia, so nothing of the test before is
// in it.
beforeEach(async () => {
  await openTestDatabase()
  await resetUserData()
  setActivePinia(createPinia())
  store = useConversationsStore()
  answers = {}
  // Looked up at each request, so a test can change an answer between two questions.
  asked = fakeService(({ call }) => answers[call] ?? { status: 200, body: {} })
})

const lists = (...conversations: object[]): Reply => ({ status: 200, body: { data: conversations } })
/**
 * The least the service says of a chat. `fields` come last and win over the defaults.
 */
const wire = (id: number, fields: object = {}) => ({ id, type: 'group', name: `Chat ${id}`, ...fields })
const ids = () => store.items.map(({ id }) => id)

describe('the list of the service', () => {
  // Chats 1, 2 and 4 are cached and the service lists 1 and 3. Chat 4 was created in the far
  // future by its own date and must go all the same, so that date cannot decide what is gone.
  it('keeps what only the device knows, and drops chats that are gone with their messages', async () => {
    await upsertCachedConversations([
      row({
        id: 1,
        is_muted: 1,
        messages_synced_revision: 7,
        last_message_preview: 'Hi',
        last_message_id: 5,
      }),
      row({ id: 2 }),
      row({ id: 4, created_at: '9999-01-01T10:00:00.000Z' }), // when the clock was ahead
    ])
    await upsertCachedMessage(sampleMessage({ conversationId: 2 }))
    const at = '2026-02-01T10:00:00.000Z'
    // The revision comes as text with a fraction and is cached as 12. The preview and the id of
    // the last message are not sent, so the cached ones stay.
    answers[`GET ${path}`] = lists(wire(1, { last_message_at: at, history_revision: '12.9' }), wire(3))
    await store.load()
    expect(ids()).toEqual([1, 3])
    expect(store.byId.get(1)).toMatchObject({ lastMessagePreview: 'Hi', lastMessageAt: at, lastMessageId: 5 })
    expect(await getCachedConversation(1)).toMatchObject({
      is_muted: 1,
      messages_synced_revision: 7,
      history_revision: 12,
    })
    expect(await getLatestCachedMessages(2, 1)).toEqual([])

    // Now the time of the last message is missing as well, which means that there is none:
    // preview, time and id are cleared.
    answers[`GET ${path}`] = lists(wire(1), wire(3))
    await store.refresh()
    expect(store.byId.get(1)).toMatchObject({
      lastMessagePreview: '',
      lastMessageAt: null,
      lastMessageId: null,
    })
  })

  it('is older than what comes in or is changed meanwhile', async () => {
    store.applyRemoteConversation(wire(3))
    // `held` gives a promise that the test settles itself with `give`, so that things can happen
    // while the question is open.
    const answer = held<Reply>()
    answers[`GET ${path}`] = answer.promise
    const refreshing = store.refresh()
    store.applyRemoteConversation(wire(2, { history_revision: 1 }))
    // Revision 5 is newer than the 4 in the answer, so the name 'Chat 1' that comes with it must
    // not win.
    store.applyRemoteConversation(wire(1, { name: 'New name', history_revision: 5 }))
    await store.togglePin(3)
    answer.give(lists(wire(1, { history_revision: 4 }), wire(3)))
    await refreshing
    expect(store.byId.get(1)?.name).toBe('New name')
    expect(store.byId.get(3)?.isPinned).toBe(true)
    // Writes to the cache are queued; reading before they are done would find old rows.
    await cacheWritten()
    const cached = (await listCachedConversations()).map(({ name, is_pinned }) => [name, is_pinned])
    // Chat 2 is not in the answer but came in after the question, so it stays in the cache, too.
    expect(cached.sort()).toEqual([
      ['Chat 2', 0],
      ['Chat 3', 1],
      ['New name', 0],
    ])
  })

  it('has no say about a chat that is made meanwhile, also when the clock was set back', async () => {
    const answer = held<Reply>()
    answers[`GET ${path}`] = answer.promise
    const refreshing = store.refresh()
    // Written to the database alone, with a date long before the question. Comparing dates would
    // take it for a chat that is gone and delete its message.
    await upsertCachedConversations([row({ id: 2, created_at: '2020-01-01T10:00:00.000Z' })])
    await upsertCachedMessage(sampleMessage({ conversationId: 2 }))
    answer.give(lists(wire(1)))
    await refreshing
    expect(ids().sort()).toEqual([1, 2])
    expect(await getLatestCachedMessages(2, 1)).toHaveLength(1)
  })

  it('keeps a chat that is made while two questions get one answer', async () => {
    unbindDatabase()
    const answer = held<Reply>()
    answers[`GET ${path}`] = answer.promise
    // Both wait for the same held reply, which does not know chat 2. Neither may drop it.
    const refreshing = Promise.all([store.refresh(), store.refresh()])
    store.applyRemoteConversation(wire(2))
    answer.give(lists(wire(1)))
    await refreshing
    expect(ids().sort()).toEqual([1, 2])
    // Lets the queue run out, so that no write of this test is left over for the next one.
    await cacheWritten()
  })

  it('leaves a chat where its failed message has put it, in its community, too', async () => {
    const chats = [5, 4].map((id) =>
      wire(id, { type: 'community', community_id: 'c', last_message_at: `2026-02-0${id}T10:00:00Z` }),
    )
    answers[`GET ${path}`] = lists(...chats)
    const createdAt = '2026-02-06T10:00:00Z'
    // Only the device knows this message. It is from 6 February, later than the 5 February of chat
    // 5, so chat 4 must move ahead although the service dates it the 4th.
    addLocalCopy(sampleMessage({ id: tempMessageIdBase, conversationId: 4, status: 'failed', createdAt }))
    await store.refresh()
    expect(store.inOrder.map(({ id }) => id)).toEqual([4, 5])
    expect(store.byCommunityId.get('c')?.[0]?.lastMessageAt).toBe(createdAt)
  })

  it('keeps a pin that was set between two answers', async () => {
    answers[`GET ${path}`] = lists(wire(1))
    const first = store.refresh()
    // Asks the database again and again until the first answer is written there, which is before
    // the store shows it. The second question has to fall into that gap.
    while (!(await listCachedConversations()).length);
    const answer = held<Reply>()
    answers[`GET ${path}`] = answer.promise
    expect(ids()).toEqual([]) // the second question is asked before the first answer is on screen
    const second = store.refresh()
    await first
    // The second question is already out, and its answer says nothing of a pin; the pin set here
    // must outlast it.
    await store.togglePin(1)
    answer.give(lists(wire(1)))
    await second
    expect(store.byId.get(1)?.isPinned).toBe(true)
  })

  it('is newer than the one before, which had yet to come when it was asked for', async () => {
    store.applyRemoteConversation(wire(1))
    answers[`GET ${path}`] = lists(wire(1, { name: 'Old name' }))
    const first = store.refresh()
    // Waits for the moment when the old name is cached but 'Chat 1' is still on screen. When the
    // first answer then reaches the screen, that must not count as a change made after the second
    // question, or 'New name' would be thrown away.
    while ((await listCachedConversations())[0]?.name !== 'Old name');
    answers[`GET ${path}`] = lists(wire(1, { name: 'New name' }))
    expect(store.byId.get(1)?.name).toBe('Chat 1')
    await Promise.all([first, store.refresh()])
    expect(store.byId.get(1)?.name).toBe('New name')
  })

  // The late reply is once a list with an old name and a chat 3, and once a failure. Neither the
  // list nor the error may get through.
  it.each([lists(wire(1), wire(3)), { status: 500 }])(
    'is the one that was asked for last, whatever an earlier question brings',
    async (late) => {
      const answer = held<Reply>()
      answers[`GET ${path}`] = answer.promise
      const early = store.refresh()
      store.applyRemoteConversation(wire(1, { name: 'New name' }))
      answers[`GET ${path}`] = lists(wire(1, { name: 'New name' }), wire(2))
      await store.refresh()
      answer.give(late)
      await early
      expect([ids().sort(), store.byId.get(1)?.name, store.error]).toEqual([[1, 2], 'New name', null])
      // The cache must not take the late list either, or chat 3 would be back at the next start.
      expect((await listCachedConversations()).map(({ id }) => id).sort()).toEqual([1, 2])
    },
  )

  it('is shown where no database is to be had', async () => {
    unbindDatabase()
    answers[`GET ${path}`] = lists(wire(1), wire(2))
    await store.load()
    // Neither chat has a time; the one with the higher id comes first.
    expect(ids()).toEqual([2, 1])
  })

  it.each([
    ['an error only without a cached list', { status: 500 }],
    ['an answer that is no list', { status: 200, body: { data: null } }],
  ])('fails with %s', async (_, reply) => {
    answers[`GET ${path}`] = reply
    await store.load()
    expect(store.error).toBeTruthy()
    // The reply stays bad, but now there is a cached chat to show, so the same failure is no
    // longer reported.
    await upsertCachedConversations([row({ id: 1 })])
    await store.load()
    expect([ids(), store.error, store.isSyncing]).toEqual([[1], null, false])
  })
})

it('takes the newest message for the last one, and no other', async () => {
  // A moment on one fixed minute, so that the seconds alone decide the order.
  const at = (second: number) => new Date(Date.UTC(2026, 0, 1, 10, 0, second)).toISOString()
  store.applyRemoteConversation(wire(1, { last_message_at: at(5), last_message: { id: 5, body: 'Last' } }))
  store.applyRemoteConversation(wire(2, { last_message_at: at(9) }))
  const tell = (content: string, second: number) =>
    store.applyLastMessageToConversation(sampleMessage({ content, createdAt: at(second) }))
  // Second 3 is before the 5 of the chat's last message, so neither the preview nor the order
  // changes.
  tell('Old, but edited', 3)
  expect([ids(), store.byId.get(1)?.lastMessagePreview]).toEqual([[2, 1], 'Last'])
  // Second 10 is past the 9 of chat 2, so chat 1 moves to the top.
  tell('New', 10)
  expect([ids(), store.byId.get(1)?.lastMessagePreview]).toEqual([[1, 2], 'New'])
  // The clock of this device is ahead: the service's copy is older than the one it replaces.
  const timedHere = sampleMessage({ createdAt: at(10) })
  // The second argument is the message being replaced. As it is the chat's last one, its successor
  // is taken despite the earlier time, and with second 8 chat 1 falls behind chat 2 again.
  store.applyLastMessageToConversation(sampleMessage({ content: 'New', createdAt: at(8) }), timedHere)
  expect([ids(), store.byId.get(1)?.lastMessageAt]).toEqual([[2, 1], at(8)])
  await cacheWritten()
  expect((await getCachedConversation(1))?.last_message_preview).toBe('New')
})

// Compared as text, '.79Z' would come after '.790Z', though they are the same moment. In the other
// row the chat's time is 3 ms past that of its last message, which must still be recognised as the
// last.
it.each([
  ['at the same moment, written differently', '2026-01-01T10:00:00.79Z', '2026-01-01T10:00:00.790Z'],
  ['some milliseconds later', '2026-01-01T10:00:00.793Z', '2026-01-01T10:00:00.790Z'],
])('follows its last message where the service times the chat %s', (_, last_message_at, createdAt) => {
  const id = 5
  const shown = () => store.byId.get(1)?.lastMessagePreview
  const last = sampleMessage({ id, createdAt })
  // Sets the chat back to its first state, so that each step starts with message 5 as the last.
  const begin = () =>
    store.applyRemoteConversation(wire(1, { last_message_at, last_message: { id, body: 'Hi' } }))
  begin()
  store.applyLastMessageToConversation({ ...last, content: 'Edited' })
  expect(shown()).toBe('Edited')
  begin()
  const before = sampleMessage({ id: 4, content: 'Before', createdAt: '2026-01-01T09:00:00Z' })
  // The second argument is the message that becomes the last one; without it, as further down, the
  // preview is emptied.
  store.dropLastMessage(last, before)
  expect(shown()).toBe('Before')
  begin()
  store.dropLastMessage(last)
  expect(shown()).toBe('')
})

it('leaves the last message in its place when the one right before it is edited', () => {
  // The two are 100 ms apart, at .5 and .6 of a second. Whatever leeway is given for times that
  // differ slightly must not let the earlier one pass for the last.
  const [first, last] = [5, 6].map((id) => sampleMessage({ id, createdAt: `2026-01-01T10:00:00.${id}Z` }))
  store.applyRemoteConversation(wire(1, { last_message_at: first!.createdAt, last_message: { id: 5 } }))
  receive(1, [first!, last!])
  store.applyLastMessageToConversation({ ...last!, content: 'Last' })
  store.applyLastMessageToConversation({ ...first!, content: 'Edited' })
  expect(store.byId.get(1)?.lastMessagePreview).toBe('Last')
})

it('knows what kind of chat it is, though an event does not say', async () => {
  store.applyRemoteConversation(wire(1, { type: 'direct', peer_user_id: 'ben' }))
  // Fields that an event leaves out keep their value.
  store.applyRemoteConversation({ id: 1, unread_count: 2 })
  expect(store.byId.get(1)).toMatchObject({ type: 'direct', unreadCount: 2 })
})

it('pins five conversations, in an order', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  for (const id of [1, 2, 3, 4, 5, 6]) store.applyRemoteConversation(wire(id))
  // The service refuses, so the pin must be taken back and the reason kept in `pinError`.
  answers[`PUT ${path}/2/pin`] = { status: 409 }
  await store.togglePin(2)
  expect([store.pinError, store.byId.get(2)?.isPinned]).toEqual(['pin_limit', false])
  answers = {}
  for (const id of [1, 2, 3, 4, 5]) await store.togglePin(id)
  const requests = asked.length
  // The sixth pin is refused on the device: the number of requests stays the same.
  await store.togglePin(6)
  expect([store.pinError, asked.length]).toEqual(['pin_limit', requests])
  // Pinned chats stand in the order in which they were pinned, before chat 6, which is not.
  expect(ids()).toEqual([1, 2, 3, 4, 5, 6])
  await store.reorderPinned([5, 4, 3, 2, 1])
  expect(ids()).toEqual([5, 4, 3, 2, 1, 6])
})

// A 200 with an empty body counts as failed, too: the status alone does not prove that the user
// has joined.
it.each([
  [403, 'closed'],
  [404, 'not_found'],
  [500, 'failed'],
  [200, 'failed'],
])('says why a group cannot be joined: %i is %s', async (status, reason) => {
  answers[`POST ${path}/1/join`] = { status, body: {} }
  await expect(store.joinPublicConversation(1)).rejects.toMatchObject({
    reason,
    message: `join_conversation_${reason}`,
  })
})

it('does not take the chat of two people for a new one when it is there', async () => {
  store.applyRemoteConversation(wire(1, { last_message_at: '2026-01-01T10:00:00.000Z' }))
  // The service answers with the chat that exists. Its creation date must not replace the later
  // time of the last message, nor may the type turn into 'direct'.
  answers[`POST ${path}`] = { status: 200, body: { id: 1, created_at: '2020-01-01T10:00:00.000Z' } }
  expect(await store.createDirectConversation('ben')).toBe(1)
  expect(store.byId.get(1)).toMatchObject({ type: 'group', lastMessageAt: '2026-01-01T10:00:00.000Z' })
})

it.each([
  ['', 'Grandma'],
  ['Granny', 'Granny'],
])("waits for no name to begin a chat, and keeps the newer one: '%s'", async (newer, name) => {
  const whole = held<Reply>()
  answers[`POST ${path}`] = { status: 200, body: { id: 8, created_at: '2026-01-01' } }
  // The whole chat is asked for separately and held back, so the id must be returned before the
  // name is known.
  answers[`GET ${path}/8`] = whole.promise
  expect(await store.createDirectConversation('raisa')).toBe(8)
  expect(store.byId.get(8)).toMatchObject({ type: 'direct', peerUserId: 'raisa', name: '' })
  // Setting the empty name again changes nothing, so the answer is still taken, with `peerBlocked`
  // true. After 'Granny' it is out of date as a whole, and `peerBlocked` stays false.
  store.change(8, { name: newer })
  whole.give({ status: 200, body: wire(8, { name: 'Grandma', peer_blocked: true }) })
  // Nothing hands out a promise for that second request; a turn of the event loop lets its answer
  // be worked in.
  await new Promise((resolve) => setTimeout(resolve))
  expect(store.byId.get(8)).toMatchObject({ name, peerBlocked: !newer, lastMessageAt: '2026-01-01' })
})

it('makes no second group when only the answer was lost', async () => {
  answers[`POST ${path}`] = null
  answers[`GET ${path}`] = lists()
  await expect(store.createGroupConversation('Picnic', [], false)).rejects.toThrow()
  // The POST brings no id this time either, so the 7 can only come from finding the new 'Picnic'
  // in the list.
  answers[`GET ${path}`] = lists(wire(7, { name: 'Picnic' }))
  expect(await store.createGroupConversation('Picnic', [], false)).toBe(7)
})
