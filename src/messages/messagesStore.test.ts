// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { send, service, signIn, startService, type Client } from '../../service/testing'
import { memorySqlite } from '@/data/sqlite/memory'
import { openClient, type TestClient } from '@/runtime/testClient'

startService()

let anna: Client
let ben: Client
/** The chat of the two, with nothing in it */
let chat: number
/**
 * Holds the clients that are still running, so that a failing test leaves none behind. A test that
 * calls openClient itself has to add its client here.
 */
const clients = new Set<TestClient>()

beforeEach(async () => {
  await send('POST /test/reset')
  anna = await signIn('anna')
  ben = await signIn('ben')
  chat = await anna.chatWith(ben)
  // Each of the two clears their own side. Tests compare the whole list of texts, so nothing may
  // be there beforehand.
  for (const person of [anna, ben]) await person.send(`POST /v1/chat/conversations/${chat}/clear`)
})
afterEach(async () => {
  await Promise.all([...clients].map(end))
})

/**
 * Passing the same sqlite again plays a restart on the same device. Without one, each call gets a
 * new memory database and so a device that knows nothing.
 */
async function start(person: Client, sqlite = memorySqlite()): Promise<TestClient> {
  const client = await openClient(service.address, person, sqlite)
  clients.add(client)
  await client.signIn()
  return client
}

async function end(client: TestClient): Promise<void> {
  clients.delete(client)
  // The writes have to be finished before the end, or the next client on this database would miss
  // messages for a reason the test is not about.
  await client.cacheWritten()
  client.end()
}

const write = async (person: Client, body: string): Promise<number> =>
  (await person.send(`POST /v1/chat/conversations/${chat}/messages`, { body })).body.id
async function writeMany(person: Client, word: string, times: number): Promise<string[]> {
  const texts = Array.from({ length: times }, (_, index) => `${word} ${index + 1}`)
  // One after the other, because the tests rely on the service having them in the order of their
  // numbers.
  for (const text of texts) await write(person, text)
  return texts
}

const edit = (person: Client, id: number, body: string) =>
  person.send(`PUT /v1/chat/conversations/${chat}/messages/${id}`, { body })
const remove = (person: Client, id: number) =>
  person.send(`DELETE /v1/chat/conversations/${chat}/messages/${id}`, { scope: 'for_everyone' })

/** Makes the service or the way to it misbehave for Anna. */
function trouble(kind: string, how: object = {}) {
  // The failures asked for here are expected, so what gets logged about them is kept out of the
  // test output.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  return send(`POST /test/${kind}`, { user: 'anna', ...how })
}
/**
 * The pattern ends after /messages, so that requests for a single message, whose path goes on with
 * an id, do not match.
 */
const posting = { method: 'POST', path: '/messages$' }

/**
 * Oldest first, as content and status, which is enough to tell a message that is there twice or
 * still marked as failed.
 */
const shown = (client: TestClient) =>
  client.messages.chronologicalList(chat).map(({ content, status }) => [content, status])

/** How many new messages the chat list tells of, and whether the last one looks read to its writer */
async function seen(client: TestClient) {
  // The pause gives a report of reading time to arrive. Without it a check that nothing was taken
  // for read could pass merely by being early.
  await new Promise((resolve) => setTimeout(resolve, 50))
  // Asked as Ben, since for his messages read_by_others tells whether Anna has read them.
  const { last_message: last } = (await ben.send(`GET /v1/chat/conversations/${chat}`)).body
  return { unread: client.conversations.byId.get(chat)?.unreadCount, isRead: last.read_by_others }
}

describe('a chat that is opened after a while', () => {
  // Opening a chat brings a page of 50, so 80 missed messages need a second page and 260 need
  // several.
  it.each([80, 260])('has all of %i missed messages, once and in order', async (missed) => {
    const sqlite = memorySqlite()
    const texts = await writeMany(ben, 'before', 60)
    const before = await start(anna, sqlite)
    await before.open(chat)
    await end(before)

    texts.push(...(await writeMany(ben, 'away', missed)))
    const after = await start(anna, sqlite)
    // A message that comes in before the chat is opened must not hide the gap before it.
    texts.push(...(await writeMany(ben, 'live', 2)))
    // Makes sure that both live messages have arrived before the chat is opened. Otherwise they
    // might simply come with the first page.
    await vi.waitFor(() => expect(after.conversations.byId.get(chat)?.lastMessagePreview).toBe('live 2'))
    await after.open(chat)
    // How far back the list reaches is left open, but what is there must be an unbroken run up to
    // the newest. An empty list fails, as slice(-0) gives all texts.
    expect(after.texts(chat)).toEqual(texts.slice(-after.texts(chat).length))
    // Going back page by page to the start must then give each message once, including those
    // around the former gap.
    while (after.messages.hasMore.get(chat)) await after.messages.loadOlder(chat, anna.id)
    expect(after.texts(chat)).toEqual(texts)
  })

  it('has no hole before a new message that its reader goes to at once', async () => {
    const sqlite = memorySqlite()
    const texts = await writeMany(ben, 'before', 60)
    const before = await start(anna, sqlite)
    await before.open(chat)
    await end(before)

    texts.push(...(await writeMany(ben, 'away', 260)))
    const newest = await write(ben, 'newest')
    const after = await start(anna, sqlite)
    // The chat is made active without open(), so the jump is the first thing that loads messages
    // into it.
    after.messages.setActiveConversation(chat)
    await after.messages.jumpToMessage(chat, newest, anna.id)
    await vi.waitFor(async () => expect(await seen(after)).toEqual({ unread: 0, isRead: true }))
    expect(after.texts(chat)).toEqual([...texts, 'newest'].slice(-after.texts(chat).length))
  })

  it('stays where its reader has scrolled back to when the connection comes late', async () => {
    const sqlite = memorySqlite()
    const texts = await writeMany(ben, 'before', 60)
    const before = await start(anna, sqlite)
    await before.open(chat)
    await end(before)

    texts.push(...(await writeMany(ben, 'away', 260)))
    const after = await start(anna, sqlite)
    // Without the live connection the chat is opened and read back to its start by requests alone,
    // all 320 messages of it.
    after.realtime.disconnect()
    await after.open(chat)
    while (after.messages.hasMore.get(chat)) await after.messages.loadOlder(chat, anna.id)
    expect(after.texts(chat)).toEqual(texts)
    void after.realtime.connect(anna.id)
    await vi.waitFor(async () => expect(await seen(after)).toEqual({ unread: 0, isRead: true }))
    // The connection has led to the chat being marked as read by now, and that must not have cut
    // the list down to its newest page.
    expect(after.texts(chat)).toEqual(texts)
  })

  it.each([
    ['leaves out what lies before a gap until that is filled, or the line breaks', 80, false],
    ['keeps what its reader has gone back to, however much has come since', 260, true],
  ])('%s', async (_, missed, isBack) => {
    const sqlite = memorySqlite()
    const texts = await writeMany(ben, 'before', 50)
    const before = await start(anna, sqlite)
    await before.open(chat)
    await end(before)

    texts.push(...(await writeMany(ben, 'away', missed)))
    const after = await start(anna, sqlite)
    // Holds back the newest page for 300 ms, which leaves time to see the stored messages and to
    // set the scroll position before the answer is there.
    await trouble('fault', { method: 'GET', path: '/messages$', delay: 300 })
    // The two requests after that fail: one while the chat opens and one in loadOlder below, so
    // the gap stays unfilled until refreshOpenThread.
    if (!isBack) await trouble('fault', { method: 'GET', path: '/messages$', status: 500, times: 2 })
    const opening = after.open(chat)
    await vi.waitFor(() => expect(after.texts(chat)).toEqual(texts.slice(0, 50)))
    // Has to happen before the page arrives, since the position decides whether the stored
    // messages stay in view next to it.
    after.messages.setScrolledBack(chat, isBack)
    await opening
    if (!isBack) {
      // Of 130 messages the newest 50 are "away 31" to "away 80". "away 1" to "away 30" are
      // missing, so the 50 stored ones before them are left out for now.
      expect(after.texts(chat)).toEqual(texts.slice(-50))
      await after.messages.loadOlder(chat, anna.id)
      // The request for the gap has failed, so the stored messages are shown after all, straight
      // before "away 31", until the refresh brings the 30 between.
      expect(after.texts(chat)).toEqual([...texts.slice(0, 50), ...texts.slice(-50)])
      await after.messages.refreshOpenThread(anna.id)
    }
    expect(after.texts(chat)).toEqual(texts)
  })

  it('shows what was edited, deleted, read and reacted to meanwhile, and keeps it', async () => {
    const sqlite = memorySqlite()
    // The entries of the array are awaited from left to right, which fixes the order of the three
    // messages in the chat.
    const [edited, deleted, own] = [
      await write(ben, 'edited'),
      await write(ben, 'deleted'),
      await write(anna, 'own'),
    ]
    const before = await start(anna, sqlite)
    await before.open(chat)
    await end(before)

    // All four changes happen while Anna has no client running, so she can learn of them only from
    // what the service answers later.
    await edit(ben, edited, 'edited later')
    await remove(ben, deleted)
    await ben.send(`POST /v1/chat/conversations/${chat}/messages/${own}/reactions`, { emoji: '👍' })
    await ben.send(`PUT /v1/chat/conversations/${chat}/read`)
    const after = await start(anna, sqlite)
    await after.open(chat)
    const expected = [
      ['edited later', 'sent'],
      ['own', 'read'],
    ]
    expect(shown(after)).toEqual(expected)
    expect(after.messages.message(own)?.reactions).toMatchObject([{ emoji: '👍', userIds: [ben.id] }])
    await end(after)

    await trouble('silent')
    // Started without signIn() and with a silent service, so the edit, the deletion, the read
    // state and the reaction must come from the database.
    const offline = await openClient(service.address, anna, sqlite)
    clients.add(offline)
    await offline.start()
    await offline.open(chat)
    expect(shown(offline)).toEqual(expected)
  })

  it('has no hole where the app ended before the older pages came', async () => {
    const sqlite = memorySqlite()
    const texts = await writeMany(ben, 'before', 60)
    const first = await start(anna, sqlite)
    await first.open(chat)
    await end(first)

    texts.push(...(await writeMany(ben, 'away', 300)))
    const second = await start(anna, sqlite)
    await trouble('fault', { method: 'GET', path: '/messages$', delay: 1 }) // the newest page
    // The first fault lets the newest page through almost at once, this one holds the next request
    // for five seconds. The app thus ends with the newest messages there and the older ones still
    // to come.
    await trouble('fault', { method: 'GET', path: '/messages$', delay: 5000 })
    void second.open(chat)
    await vi.waitFor(() => expect(second.texts(chat).at(-1)).toBe('away 300'))
    await end(second)

    const third = await start(anna, sqlite)
    await third.open(chat)
    // The second run may have stored its newest page apart from the 60 old messages. The third
    // must not show the two as if they were adjacent.
    expect(third.texts(chat)).toEqual(texts.slice(-third.texts(chat).length))
  })

  it('has what was missed, though the chat list is still on its way', async () => {
    const sqlite = memorySqlite()
    await writeMany(ben, 'before', 60)
    const before = await start(anna, sqlite)
    await before.open(chat)
    await end(before)
    await write(ben, 'missed')
    // Keeps the list of chats away for a second, twice, so that the chat is opened before its
    // entry in the list can say that something is new.
    await trouble('fault', { method: 'GET', path: '/conversations$', delay: 1000, times: 2 })
    const after = await openClient(service.address, anna, sqlite)
    clients.add(after)
    void after.conversations.load()
    await after.start()
    await after.connected()
    await after.open(chat)
    expect(after.texts(chat).at(-1)).toBe('missed')
  })

  it('has what found no room on the device when it came', async () => {
    const sqlite = memorySqlite()
    const { open } = sqlite
    let isFull = false
    // Wraps each database this device opens. While isFull is set its batches fail as on a full
    // disk, and all its other methods work as before.
    sqlite.open = async (name) => {
      const database = await open(name)
      const runBatch: typeof database.runBatch = async (...batch) => {
        if (isFull) throw new Error('database or disk is full')
        await database.runBatch(...batch)
      }
      return { ...database, runBatch }
    }
    const texts = await writeMany(ben, 'before', 60)
    const before = await start(anna, sqlite)
    before.setInForeground(false) // reading changes the chat, too
    await before.open(chat)
    // The first 60 have to be stored before the disk fills up, so that just the three lost ones
    // are missing later.
    await before.cacheWritten()
    vi.spyOn(console, 'warn').mockReturnValue()
    isFull = true
    texts.push(...(await writeMany(ben, 'lost', 3)))
    await vi.waitFor(() => expect(before.texts(chat).at(-1)).toBe('lost 3'))
    // Waits until the writes of the lost messages have been tried and have failed. If isFull were
    // reset earlier, they could still succeed.
    await before.cacheWritten()
    isFull = false
    texts.push(...(await writeMany(ben, 'kept', 2)))
    const { history_revision: revision } = (await ben.send(`GET /v1/chat/conversations/${chat}`)).body
    // The client now knows the latest revision of the chat. That number alone must not make the
    // next start believe that the device has everything.
    await vi.waitFor(() => expect(before.conversations.byId.get(chat)?.historyRevision).toBe(revision))
    await end(before)

    const after = await start(anna, sqlite)
    await after.open(chat)
    // The last ten are five from before, the three lost ones and the two kept ones, so a hole in
    // the middle would show.
    expect(after.texts(chat).slice(-10)).toEqual(texts.slice(-10))
  })

  it('keeps what its reader may have scrolled back to when it is read anew', async () => {
    const client = await start(anna)
    await client.open(chat)
    // These arrive live in an open chat and make more than three pages, so a refresh that kept
    // just the newest page would drop 110 of them.
    const texts = await writeMany(ben, 'text', 160)
    await vi.waitFor(() => expect(client.texts(chat)).toEqual(texts))
    await client.messages.refreshOpenThread(anna.id)
    expect(client.texts(chat)).toEqual(texts)
  })

  it('keeps going when an older page does not come', async () => {
    const texts = await writeMany(ben, 'text', 70)
    const client = await start(anna)
    await client.open(chat)
    // Fails one request: the first loadOlder leaves the 50 messages as they are and does not
    // throw, and the second brings the other 20.
    await trouble('fault', { method: 'GET', path: '/messages', status: 500 })
    await client.messages.loadOlder(chat, anna.id)
    expect(client.texts(chat)).toHaveLength(50)
    await client.messages.loadOlder(chat, anna.id)
    expect(client.texts(chat)).toEqual(texts)
    await client.open(chat)
    // Opening the chat again keeps all 70 and still knows that there is nothing older.
    expect([client.texts(chat), client.messages.hasMore.get(chat)]).toEqual([texts, false])
  })
})

describe('a message whose answer was lost', () => {
  it.each(['before', 'after'])('is there once when its echo comes %s the failure', async (order) => {
    const client = await start(anna)
    await client.open(chat)
    // In the first case the echo comes twice, ahead of the failure. In the second it is 100 ms
    // late, when the message has already been marked as failed.
    await trouble('echo', order === 'before' ? { before: true, copies: 2 } : { delay: 100 })
    await trouble('fault', { ...posting, lose: true })
    const isSent = await client.messages.sendText(chat, anna.id, 'Anna', 'Hi')
    // With the echo there first, the send counts as done despite the lost answer. Otherwise it
    // reports a failure, which the late echo then corrects in the list.
    expect(isSent).toBe(order === 'before')
    await vi.waitFor(() => expect(shown(client)).toEqual([['Hi', 'sent']]))
  })

  it('is there once after the connection is back, and after a restart', async () => {
    const sqlite = memorySqlite()
    const client = await start(anna, sqlite)
    await client.open(chat)
    await trouble('echo', { delay: 100 })
    await trouble('fault', { ...posting, lose: true })
    // Not awaited, because the sockets have to close while the send is under way, so that the echo
    // cannot arrive either.
    const sent = client.messages.sendText(chat, anna.id, 'Anna', 'Hi')
    await trouble('close-sockets')
    await sent
    expect(shown(client)).toEqual([['Hi', 'failed']])
    await end(client)
    const later = await start(anna, sqlite)
    await later.open(chat)
    // The service did take the message. What it sends after the restart must replace the stored
    // failed copy and not stand beside it.
    expect(shown(later)).toEqual([['Hi', 'sent']])
  })
})

it('sends texts in the order in which they were written', async () => {
  const [from, to] = [await start(anna), await start(ben)]
  await Promise.all([from.open(chat), to.open(chat)])
  // Delays the first post only. If the three were posted side by side, "two" and "three" would
  // overtake "one".
  await trouble('fault', { ...posting, delay: 100 })
  await Promise.all(
    ['one', 'two', 'three'].map((text) => from.messages.sendText(chat, anna.id, 'Anna', text)),
  )
  await vi.waitFor(() => expect(to.texts(chat)).toEqual(['one', 'two', 'three']))
  expect(from.texts(chat)).toEqual(to.texts(chat))
})

it('has them in this order, too, when the app ends before all are sent', async () => {
  const sqlite = memorySqlite()
  const before = await start(anna, sqlite)
  await before.open(chat)
  await trouble('fault', { ...posting, delay: 100 })
  await trouble('fault', { ...posting, delay: 100, status: 500 })
  // Both sends are started, but only the first is awaited. The app then ends while the second is
  // still held up by its delay.
  const [first] = ['one', 'two'].map((text) => before.messages.sendText(chat, anna.id, 'Anna', text))
  await first
  await end(before)
  const after = await start(anna, sqlite)
  await after.open(chat)
  // "two" was written before the service took "one" and so may carry the earlier time. It still
  // has to come second.
  expect(shown(after)).toEqual([
    ['one', 'sent'],
    ['two', 'failed'],
  ])
})

it('takes back a message that was deleted while it was on its way', async () => {
  const [from, to] = [await start(anna), await start(ben)]
  await Promise.all([from.open(chat), to.open(chat)])
  await trouble('fault', { ...posting, delay: 100 })
  const sent = from.messages.sendText(chat, anna.id, 'Anna', 'Oops')
  // Waits for its turn behind the delayed first one, so the two cover both cases: a message on its
  // way and one not yet posted.
  const waiting = from.messages.sendText(chat, anna.id, 'Anna', 'Never posted')
  for (const { id } of from.messages.list(chat)) await from.messages.deleteMessage(chat, id)
  // Both sends resolve to false and do not reject, though the first may well reach the service
  // before it is deleted there.
  expect(await Promise.all([sent, waiting])).toEqual([false, false])
  await vi.waitFor(async () =>
    expect((await ben.send(`GET /v1/chat/conversations/${chat}/messages`)).body.data).toEqual([]),
  )
  await vi.waitFor(() => expect(to.texts(chat)).toEqual([]))
  expect(from.texts(chat)).toEqual([])
})

it('has nothing against deleting what is gone already', async () => {
  const client = await start(anna)
  const id = await write(anna, 'Twice')
  await remove(anna, id)
  // The service has dropped the message already, and deleting it again still has to end as a
  // success.
  await expect(client.messages.deleteMessage(chat, id, 'for_everyone')).resolves.toBeUndefined()
})

it('follows its user among the chats, too, also when the answers are lost', async () => {
  await write(ben, 'First')
  const client = await start(anna)
  await client.open(chat)
  const last = () => client.conversations.byId.get(chat)?.lastMessagePreview
  await client.messages.sendText(chat, anna.id, 'Anna', 'Second')
  // The list has the newest message first, so this is "Second", by now with the id of the service,
  // which the paths of the faults need.
  const { id } = client.messages.list(chat)[0]!
  for (const method of ['PUT', 'DELETE'])
    await trouble('fault', { method, path: `/messages/${id}$`, lose: true })
  // The edit is carried out and only its answer gets lost, so it has to count as done. The same
  // goes for the deletion below.
  expect(await client.messages.editText(chat, id, 'Last')).toBe(true)
  expect(last()).toBe('Last')
  await client.messages.deleteMessage(chat, id, 'for_everyone')
  // With the newest message gone the chat list falls back to the one before it. After the history
  // is cleared the preview is empty.
  expect(last()).toBe('First')
  await client.messages.clearHistory(chat)
  expect(last()).toBe('')
})

it('takes it back also when the app ends before the answer', async () => {
  const storage = new Map<string, string>()
  const getItem = (key: string) => storage.get(key) ?? null
  const setItem = (key: string, value: string) => storage.set(key, value)
  vi.stubGlobal('localStorage', { getItem, setItem }) // the end of the app removes nothing
  const sqlite = memorySqlite()
  const client = await start(anna, sqlite)
  await client.open(chat)
  await trouble('fault', { ...posting, delay: 500 })
  void client.messages.sendText(chat, anna.id, 'Anna', 'Oops')
  await client.cacheWritten() // by now it is on its way
  // The post is held for 500 ms, so the message is deleted before the service has told its id.
  await client.messages.deleteMessage(chat, client.messages.list(chat)[0]!.id)
  const kept = async () => (await ben.send(`GET /v1/chat/conversations/${chat}/messages`)).body.data
  await end(client)
  // The first client has ended, yet its post still gets through. The deletion must therefore have
  // been noted on the device for the next start.
  await vi.waitFor(async () => expect(await kept()).toHaveLength(1))
  const later = await start(anna, sqlite)
  await later.open(chat)
  expect(later.texts(chat)).toEqual([])
  // The later client never shows the message and also has it deleted at the service, where Ben
  // would otherwise go on seeing it.
  await vi.waitFor(async () => expect(await kept()).toEqual([]))
})

it('leaves nothing of an unfinished message to the next user', async () => {
  const client = await start(anna)
  await client.open(chat)
  await trouble('fault', { ...posting, delay: 100 })
  const sends = ['one', 'two'].map((text) => client.messages.sendText(chat, anna.id, 'Anna', text))
  await client.cacheWritten() // by now the first is on its way
  await client.signOut()
  // The first is on its way and the second still waits when the user signs out. Both must settle,
  // or this line would never finish.
  expect(await Promise.all(sends)).toEqual([false, false])
  expect(client.texts(chat)).toEqual([])
  // An error of the former user's send must not show up for whoever signs in next.
  expect(client.messages.sendError).toBeNull()
})

it('counts what is new, except in the chat that is being read', async () => {
  const client = await start(anna)
  const unread = () => client.conversations.byId.get(chat)?.unreadCount
  await write(ben, 'one')
  await vi.waitFor(() => expect(unread()).toBe(1))
  // An open chat counts as being read only while the app is in the foreground, so "two" raises the
  // count to 2 here.
  client.setInForeground(false)
  await client.open(chat)
  await write(ben, 'two')
  await vi.waitFor(() => expect(unread()).toBe(2))
  client.setInForeground(true)
  const own = await write(ben, 'three')
  // Back in the foreground, the third message clears the count of the two before it as well, and
  // the service is told up to the newest.
  await vi.waitFor(() => expect(unread()).toBe(0))
  await vi.waitFor(async () =>
    expect((await ben.send(`GET /v1/chat/conversations/${chat}`)).body.last_message).toMatchObject({
      id: own,
      read_by_others: true,
    }),
  )
})

it('takes nothing for read while what came before it is missing', async () => {
  await write(ben, 'missing')
  const client = await start(anna)
  await trouble('fault', { method: 'GET', path: '/messages', status: 500 })
  // The first page fails, so open() returns false and "missing" is not known to the client except
  // as part of the unread count.
  expect(await client.open(chat)).toBe(false)
  await write(ben, 'live')
  await vi.waitFor(() => expect(client.texts(chat)).toEqual(['live']))
  // "live" is on the screen, but marking it as read would include "missing", which nobody has
  // seen. Both stay unread until the refresh.
  await expect(seen(client)).resolves.toEqual({ unread: 2, isRead: false })
  await client.messages.refreshOpenThread(anna.id)
  await vi.waitFor(async () => expect(await seen(client)).toEqual({ unread: 0, isRead: true }))
})

it('takes what is new for read before the older messages have been read again', async () => {
  await writeMany(ben, 'text', 40)
  const client = await start(anna)
  await client.open(chat)
  await writeMany(ben, 'live', 40)
  await vi.waitFor(() => expect(client.texts(chat)).toHaveLength(80))
  client.realtime.disconnect()
  await write(ben, 'new')
  await trouble('fault', { method: 'GET', path: '/messages$', delay: 1 })
  // The first request of the refresh gets its answer and the next one fails, so only the newest
  // page of 50 is renewed.
  await trouble('fault', { method: 'GET', path: '/messages$', status: 500 })
  await client.messages.refreshOpenThread(anna.id)
  expect(client.texts(chat).at(-1)).toBe('new')
  // That page holds "new", the 40 live messages and 9 older ones. It joins up with the 80 already
  // held, so nothing unseen lies before "new".
  await expect(seen(client)).resolves.toEqual({ unread: 0, isRead: true })
})

it.each([
  ['down at the newest message', false],
  ['a little further up', true],
])('keeps no reaction for the chat list that the viewer has seen at once, %s', async (_, isBack) => {
  const client = await start(anna)
  await client.open(chat)
  const id = await write(anna, 'one')
  await vi.waitFor(() => expect(client.texts(chat)).toEqual(['one']))
  // Both positions must give the same result: the reacted message is the only one in the chat and
  // in view either way.
  client.messages.setScrolledBack(chat, isBack)
  await ben.send(`POST /v1/chat/conversations/${chat}/messages/${id}/reactions`, { emoji: 'heart' })
  await vi.waitFor(() => expect(client.messages.chronologicalList(chat)[0]?.reactions).toHaveLength(1))
  // The service has to forget the reaction for Anna as well, or it would come back with the next
  // list of chats.
  await vi.waitFor(async () =>
    expect((await anna.send(`GET /v1/chat/conversations/${chat}`)).body.last_reaction).toBeNull(),
  )
  expect(client.conversations.byId.get(chat)?.lastReaction).toBeNull()
})

it('shows the first message of a new chat, also after a restart', async () => {
  const sqlite = memorySqlite()
  const client = await start(anna, sqlite)
  const { id } = (
    await ben.send('POST /v1/chat/conversations', { type: 'group', name: 'New', participant_ids: [anna.id] })
  ).body
  await ben.send(`POST /v1/chat/conversations/${id}/messages`, { body: 'Welcome' })
  // The client never opens this chat. Its first message has to be stored from the live event
  // alone, as the later client gets nothing from the service.
  await vi.waitFor(() => expect(client.conversations.byId.get(id)?.lastMessagePreview).toBe('Welcome'))
  await end(client)
  await trouble('silent')
  const offline = await openClient(service.address, anna, sqlite)
  clients.add(offline)
  await offline.start()
  await offline.open(id)
  expect(offline.texts(id).at(-1)).toBe('Welcome')
})

it('keeps a chat that was opened before the list of chats came, and what was written in it', async () => {
  const sqlite = memorySqlite()
  await write(ben, 'Hello')
  await trouble('fault', { method: 'GET', path: '/conversations$', delay: 2000 })
  const client = await openClient(service.address, anna, sqlite)
  clients.add(client)
  await client.start()
  await client.connected()
  await trouble('fault', { ...posting, status: 500 })
  // The send starts while the chat is still opening and the list of chats is held back. Its post
  // fails, so "Not sent" exists on this device only.
  await Promise.all([client.open(chat), client.messages.sendText(chat, anna.id, 'Anna', 'Not sent')])
  await end(client)

  await trouble('silent')
  const offline = await openClient(service.address, anna, sqlite)
  clients.add(offline)
  await offline.start()
  await offline.open(chat)
  expect(offline.texts(chat)).toEqual(['Hello', 'Not sent'])
})

describe('far back in a chat', () => {
  let client: TestClient
  let texts: string[]
  let ids: number[]
  beforeEach(async () => {
    texts = await writeMany(ben, 'text', 170)
    // The limit of 200 covers all 170 at once. They come newest first and are turned round, so
    // ids[20] belongs to "text 21".
    const { data } = (await anna.send(`GET /v1/chat/conversations/${chat}/messages?limit=200`)).body
    ids = data.map(({ id }) => id).reverse()
    client = await start(anna)
    await client.open(chat)
  })

  it('goes on in both directions to all messages', async () => {
    // The open chat holds the newest 50, from "text 121" on, so "text 21" has to be fetched and
    // leaves a gap up to the latest.
    expect(await client.messages.jumpToMessage(chat, ids[20]!, anna.id)).toBe('loaded')
    expect(client.messages.isDetachedFromLatest(chat)).toBe(true)
    texts.push(...(await writeMany(ben, 'live', 2)))
    const { unread = 0, isRead } = await seen(client)
    // Whatever arrives while the list is detached from the latest messages stays unread. The exact
    // count is left open.
    expect([unread > 0, isRead]).toEqual([true, false])
    while (client.messages.hasMore.get(chat)) await client.messages.loadOlder(chat, anna.id)
    // Only when loadNewer has reached the end does the list follow the latest again, which is why
    // the chat turns read and "last" arrives live.
    while (client.messages.hasMoreNewer.get(chat)) await client.messages.loadNewer(chat, anna.id)
    await vi.waitFor(async () => expect(await seen(client)).toEqual({ unread: 0, isRead: true }))
    texts.push(...(await writeMany(ben, 'last', 1)))
    await vi.waitFor(() => expect(client.texts(chat)).toEqual(texts))
  })

  it('shows what was deleted and changed there while nobody could say so', async () => {
    // Brings all 170 onto the device, so that the jump below finds stored states of the two
    // messages that are out of date.
    while (client.messages.hasMore.get(chat)) await client.messages.loadOlder(chat, anna.id)
    await client.cacheWritten()
    // With the sockets closed no event tells of the deletion and the edit. The jump itself has to
    // find out.
    await trouble('close-sockets')
    client.messages.clearThread(chat)
    await remove(ben, ids[60]!)
    await edit(ben, ids[61]!, 'changed')
    expect(await client.messages.jumpToMessage(chat, ids[62]!, anna.id)).toBe('loaded')
    // "text 61" is left out and "text 62" has become "changed", at index 60. The filter below
    // starts at index 41, which is "text 42", as the list may reach back to different points.
    const expected = [...texts.slice(0, 60), 'changed', ...texts.slice(62)]
    const around = () => client.texts(chat).filter((text) => expected.indexOf(text ?? '') > 40)
    await vi.waitFor(() => expect(around()).toEqual(expected.slice(41, 41 + around().length)))
    // And neither comes back with the next jump there.
    client.messages.clearThread(chat)
    await client.messages.jumpToMessage(chat, ids[62]!, anna.id)
    expect(client.texts(chat)).not.toContain('text 61')
  })

  it('keeps nothing of a history that was cleared during an outage, once its end is reached', async () => {
    await client.messages.jumpToMessage(chat, ids[20]!, anna.id)
    client.realtime.disconnect()
    await anna.send(`POST /v1/chat/conversations/${chat}/clear`)
    void client.realtime.connect(anna.id)
    await client.connected()
    // The list still holds messages around "text 21" from before the clearing. Reaching the end is
    // what shows that none of them exist any more.
    await client.messages.loadNewer(chat, anna.id)
    await vi.waitFor(() => expect(client.texts(chat)).toEqual([]))
  })

  it('only the last jump counts, and a message that is gone is not found', async () => {
    await trouble('fault', { method: 'GET', path: '/context', delay: 100 })
    // Held up by 100 ms and not awaited, so the second jump is asked for and answered first. The
    // late answer must not move the list again.
    const overtaken = client.messages.jumpToMessage(chat, ids[20]!, anna.id)
    expect(await client.messages.jumpToMessage(chat, ids[90]!, anna.id)).toBe('loaded')
    expect(await overtaken).toBe('cancelled')
    // The target is in the list already, so the same jump now reports "present" instead of
    // "loaded".
    expect(await client.messages.jumpToMessage(chat, ids[90]!, anna.id)).toBe('present')
    expect(await client.messages.jumpToMessage(chat, 1_000_000, anna.id)).toBe('not_found')
    await client.messages.returnToLatest(chat, anna.id)
    // After the return the list must be an unbroken run up to the newest, with nothing left in it
    // from around "text 91" unless all between is there, too.
    expect(client.texts(chat)).toEqual(texts.slice(-client.texts(chat).length))
    expect(client.messages.isDetachedFromLatest(chat)).toBe(false)
  })
})
