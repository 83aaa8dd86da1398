// @vitest-environment node
// The messenger as the session runs it, on a real database, against a running service.
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { watch } from 'vue'
import { send, service, signIn, startService, type Client } from '../../service/testing'
import { memoryFiles, type MemoryFiles } from '@/core/platform/memoryFiles'
import { databaseNameFor } from '@/data/database'
import type { CallSignal } from '@/data/realtime/protocol'
import { memorySqlite } from '@/data/sqlite/memory'
import type { Message } from '@/data/types'
import type { CallHandlers } from './callEvents'
import { openClient, type TestClient } from './testClient'

startService()

let anna: Client
let ben: Client
let chat: number
const apps = new Set<TestClient>()

beforeEach(async () => {
  await send('POST /test/reset')
  anna = await signIn('anna')
  ben = await signIn('ben')
  chat = await anna.chatWith(ben)
  // Both clear it, so that it starts empty for either of them: many tests below compare the whole
  // list of texts.
  for (const person of [anna, ben]) await person.send(`POST /v1/chat/conversations/${chat}/clear`)
})
afterEach(() => {
  // A test may have ended its app already, so ending one twice has to do no harm.
  apps.forEach((app) => app.end())
  apps.clear()
})

/** Anna's app, with nobody signed in yet */
async function startApp(sqlite = memorySqlite(), files: MemoryFiles | null = null): Promise<TestClient> {
  // A test that hands the same database and files to two starts gets an app that finds what the
  // one before it left.
  const app = await openClient(service.address, anna, sqlite, files)
  apps.add(app)
  return app
}

/**
 * Writes as Ben, straight to the service: Anna's app learns of it only by an event or by asking.
 */
const write = async (body: string): Promise<number> =>
  (await ben.send(`POST /v1/chat/conversations/${chat}/messages`, { body })).body.id

function trouble(kind: string, how: object = {}) {
  // The failures that are asked for here get logged by the app, which would only clutter the
  // output.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  return send(`POST /test/${kind}`, { user: 'anna', ...how })
}

describe('the start', () => {
  it('happens once, however many pages ask for it, and waits for no answer', async () => {
    const app = await startApp()
    const subscribe = vi.spyOn(app.realtime, 'subscribe')
    // Without a ticket no socket can open, so being ready while still "connecting" shows that the
    // start does not wait for the connection.
    await trouble('fault', { path: 'ws-ticket', status: 500 })
    await Promise.all([anna.id, anna.id].map(app.runtime.init))
    expect(app.runtime).toMatchObject({ isReady: true, userId: anna.id, wsConnectionState: 'connecting' })
    await app.runtime.init(anna.id)
    expect(subscribe).toHaveBeenCalledOnce()
  })

  it('leaves nothing connected when the user goes meanwhile, and the next one comes in', async () => {
    const app = await startApp()
    const connect = vi.spyOn(app.realtime, 'connect')
    // Not awaited, so that the user leaves while the start is still running.
    const started = app.runtime.init('somebody')
    await app.runtime.dispose()
    await started
    expect(app.runtime).toMatchObject({ isReady: false, userId: null, wsConnectionState: 'disconnected' })
    await app.runtime.init(anna.id)
    // The start for "somebody" was overtaken and must give up before it connects; only the one for
    // Anna may get that far.
    expect(connect).toHaveBeenCalledExactlyOnceWith(anna.id)
  })

  it('lets a text that the end of the app cut off be sent again, and sends files by itself', async () => {
    const [sqlite, files] = [memorySqlite(), memoryFiles()]
    const before = await startApp(sqlite, files)
    await before.signIn()
    await before.open(chat)
    // Holds two requests for 300 ms and then fails them, so that the text and the picture are both
    // under way when the app ends. After these two the service answers as usual, and the second
    // app can send.
    await trouble('fault', { method: 'POST', path: '/(upload|messages)$', delay: 300, status: 500, times: 2 })
    void before.messages.sendText(chat, anna.id, 'Anna', 'Hi')
    const file = new File(['a'], 'a.png', { type: 'image/png' })
    void before.messages.sendMediaAttachments(chat, anna.id, 'Anna', [{ file, previewUrl: 'blob:a' }])
    const database = await sqlite.open(databaseNameFor(anna.id))
    const unsent = () => database.query("SELECT 1 FROM media_outbox WHERE status = 'uploading'")
    // The app may end only once the picture is written down in the outbox, or the next one would
    // have nothing to take up.
    await vi.waitFor(async () => expect((await unsent()).values).toHaveLength(1))
    before.end()

    const after = await startApp(sqlite, files)
    await after.signIn()
    await after.open(chat)
    const shown = () =>
      after.messages.chronologicalList(chat).map(({ type, status }: Message) => `${type} ${status}`)
    // Sorted, because only the two outcomes matter here and not which of them stands first in the
    // chat.
    await vi.waitFor(() => expect(shown().sort()).toEqual(['image sent', 'text failed']))
  })
})

it('a database that opens late gets what was written and what came in without it', async () => {
  const sqlite = memorySqlite()
  const { open } = sqlite
  // While every opening fails, what is written and what comes in can live in memory only.
  sqlite.open = () => Promise.reject(new Error('locked by another tab'))
  const before = await startApp(sqlite)
  await trouble('fault', { method: 'POST', path: '/messages$', status: 500 })
  await before.signIn()
  await write('First')
  await before.open(chat)
  await before.messages.sendText(chat, anna.id, 'Anna', 'Not sent')
  sqlite.open = open
  const database = await import('@/data/database')
  database.useSqlite(sqlite) // as when somebody comes back to the page
  // The same object, handed in again with its real way to open, has to be tried afresh although it
  // refused before.
  expect(await database.hasCache()).toBe(true)
  await write('Second')
  await vi.waitFor(() => expect(before.texts(chat)).toEqual(['First', 'Not sent', 'Second']))
  const { cacheWritten } = await import('@/messages/repository/cacheQueue')
  const cached = async () => {
    // Writes to the cache wait in a queue. Without letting it run empty first, the query could
    // look too early.
    await cacheWritten()
    const { values } = await (await database.getDatabase()).query('SELECT content FROM messages')
    return values.map(({ content }) => content).sort()
  }
  await vi.waitFor(async () => expect(await cached()).toEqual(['First', 'Not sent', 'Second']))
})

it('brings what others do to the stores', async () => {
  const app = await startApp()
  const { provideCallHandlers } = await import('./callEvents')
  const { usePresenceStore } = await import('@/data/stores/presence')
  const { usePinnedMessagesStore } = await import('@/messages/pinnedMessagesStore')
  const calls: unknown[] = []
  // Plays the whole call store without naming its ten methods: whatever starts with "on" becomes a
  // recorder of its own name and the caller. Other names, such as the "then" that a promise would
  // look for, stay undefined.
  const get = (_: CallHandlers, name: string) =>
    name.startsWith('on') ? (signal: CallSignal) => calls.push([name, signal.caller_id]) : undefined
  // Has to come before the sign-in, because onCallEvent drops what arrives while no store is
  // there.
  provideCallHandlers(new Proxy({} as CallHandlers, { get }))
  await app.signIn()
  const own = (await anna.send(`POST /v1/chat/conversations/${chat}/messages`, { body: 'Hi' })).body.id
  await app.open(chat)
  // Loaded before Ben pins anything, so the pin found below cannot stem from this first reading.
  await usePinnedMessagesStore().ensure(chat)

  await ben.connect()
  const path = `/v1/chat/conversations/${chat}`
  await ben.send(`PUT ${path}/read`)
  await ben.send(`POST ${path}/messages/${own}/reactions`, { emoji: '👍' })
  await ben.send(`PUT ${path}/messages/${own}/pin`, { notify: false })
  ben.socket?.send(JSON.stringify({ action: 'call_invite', payload: { callee_id: anna.id, type: 'video' } }))
  // The events of Ben's five steps arrive in their own time, so everything is looked at again
  // until all of it is true at once. The list of calls is compared whole: a second signal would
  // fail the test.
  await vi.waitFor(() => {
    expect(usePresenceStore().isUserOnline(ben.id)).toBe(true)
    expect(app.messages.message(own)).toMatchObject({
      status: 'read',
      reactions: [{ emoji: '👍' }],
      pinnedBy: ben.id,
    })
    expect(usePinnedMessagesStore().listFor(chat)).toMatchObject([{ id: own }])
    expect(calls).toEqual([['onCallInvite', ben.id]])
  })
  await ben.send(`DELETE ${path}`, { scope: 'for_everyone' })
  await vi.waitFor(() => expect(app.conversations.byId.has(chat)).toBe(false))
  // Needs no waiting: route clears the thread before it takes the chat off the list.
  expect(app.texts(chat)).toEqual([])
})

it('shows the first message of a new chat as unread, and its writer as online', async () => {
  const yanka = await signIn('yanka')
  // She is online before Anna's app exists, so the app was not there to hear of it when she came.
  await yanka.connect()
  const app = await startApp()
  const { usePresenceStore } = await import('@/data/stores/presence')
  await app.signIn()
  // The new chat has no known number, so it is recognized as the one that was not in the list
  // before.
  const known = new Set(app.conversations.byId.keys())
  await send('POST /test/write', { user: 'yanka', to: 'anna', body: 'Hello' })
  const added = () => app.conversations.items.filter(({ id }) => !known.has(id))
  await vi.waitFor(() => expect(added()).toMatchObject([{ lastMessagePreview: 'Hello', unreadCount: 1 }]))
  await vi.waitFor(() => expect(usePresenceStore().isUserOnline(yanka.id)).toBe(true))
})

describe('after a time without a connection', () => {
  // What happens in between falls into a time when the app has no connection, so it can get into
  // the stores only by the catching up after the return. The order matters: the service speaks
  // again before the network comes back, and the test goes on only once the connection stands.
  async function miss(app: TestClient, what: () => Promise<unknown>) {
    await trouble('silent')
    app.changeNetwork(false)
    expect(app.runtime.wsConnectionState).toBe('reconnecting')
    await what()
    await trouble('silent', { on: false })
    app.changeNetwork(true)
    await app.connected()
  }
  async function missMessage(app: TestClient, body: string) {
    await miss(app, () => write(body))
    // The line in the list shows that the chat list has caught up. The open thread is read by a
    // request of its own, so tests wait for it separately.
    await vi.waitFor(() => expect(app.conversations.byId.get(chat)?.lastMessagePreview).toBe(body))
  }

  it('the open chat has what was written meanwhile, and its writer sees it read', async () => {
    const app = await startApp()
    await app.signIn()
    await write('before')
    await app.open(chat)
    await missMessage(app, 'meanwhile')
    await vi.waitFor(() => expect(app.texts(chat)).toEqual(['before', 'meanwhile']))
    // Asked as Ben, since it is the writer who is told whether others have read it.
    const lastMessage = async () => (await ben.send(`GET /v1/chat/conversations/${chat}`)).body.last_message
    await vi.waitFor(async () => expect((await lastMessage()).read_by_others).toBe(true))
  })

  it('a chat that was deleted for everyone is gone, with what was written in it', async () => {
    const app = await startApp()
    await app.signIn()
    await write('secret')
    await app.open(chat)
    expect(app.texts(chat)).toContain('secret')
    await miss(app, () => ben.send(`DELETE /v1/chat/conversations/${chat}`, { scope: 'for_everyone' }))
    // Nobody announces the deletion. The list comes back without the open chat, asking for that
    // chat says that it is gone, and only then are its messages and its entry removed.
    await vi.waitFor(() => expect([app.conversations.byId.has(chat), app.texts(chat)]).toEqual([false, []]))
  })

  it('the list says nothing of a message that was deleted', async () => {
    const app = await startApp()
    await app.signIn()
    const id = await write('secret')
    const line = () => app.conversations.byId.get(chat)?.lastMessagePreview
    await vi.waitFor(() => expect(line()).toBe('secret'))
    await miss(app, () =>
      ben.send(`DELETE /v1/chat/conversations/${chat}/messages/${id}`, { scope: 'for_everyone' }),
    )
    // An empty line, not a missing one: the chat itself has to stay in the list.
    await vi.waitFor(() => expect(line()).toBe(''))
  })

  it('somebody who reads far back in the history stays there', async () => {
    const first = await write('first')
    // Enough messages to keep the first one far from the newest, so that the jump shows an old
    // stretch of the history.
    for (let count = 0; count < 80; count += 1) await write('more')
    const app = await startApp()
    await app.signIn()
    await app.open(chat)
    await app.messages.jumpToMessage(chat, first, anna.id)
    const shown = app.texts(chat)
    await missMessage(app, 'meanwhile')
    // Nothing is supposed to change, so there is nothing to wait for. The pause gives a wrong
    // refresh the time to show itself.
    await new Promise((resolve) => setTimeout(resolve, 100))
    expect(app.texts(chat)).toEqual(shown)
  })

  it('does not trust a socket that outlives its line', async () => {
    const app = await startApp()
    await app.signIn()
    const opened = vi.fn()
    // Added after the sign-in, so the opening that belongs to it is not counted.
    app.realtime.onConnectionOpen(opened)
    app.findOut('service_down') // the socket has noticed nothing
    await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce())
  })

  it('a phone that was woken up looks for what it slept through', async () => {
    const app = await startApp()
    await app.signIn()
    await anna.send(`DELETE /v1/chat/conversations/${chat}`, { scope: 'for_me' }) // on another device
    // Still listed, so no event has told the app; what removes the chat below is the look that
    // follows the waking.
    expect(app.conversations.byId.has(chat)).toBe(true)
    app.wakeUp()
    await vi.waitFor(() => expect(app.conversations.byId.has(chat)).toBe(false))
  })

  it('a chat that is open here goes empty when its reader deletes it in another window', async () => {
    const app = await startApp()
    await write('Hi')
    await app.signIn()
    await app.open(chat)
    expect(app.texts(chat)).toEqual(['Hi'])
    await anna.send(`DELETE /v1/chat/conversations/${chat}`, { scope: 'for_me' })
    // A channel never hears its own messages, so it takes a second one of the same name to play
    // the other window.
    const other = new BroadcastChannel('parlivo-changes')
    other.postMessage(null)
    // The chat is still known to the service, unlike one deleted for everyone, so its thread is
    // not dropped but read again, and comes back empty.
    await vi.waitFor(() => expect(app.texts(chat)).toEqual([]), 10_000)
    other.close()
  })
})

it('has the names of a group again after a change of who sees what', async () => {
  const sqlite = memorySqlite()
  const group = { type: 'group', name: 'Trip', participant_ids: [anna.id] }
  chat = (await ben.send('POST /v1/chat/conversations', group)).body.id
  // More than is loaded at first, so that the older messages fetched below are part of what has to
  // be renewed.
  for (let count = 0; count < 60; count += 1) await write('text')
  const app = await startApp(sqlite)
  await app.signIn()
  await app.open(chat)
  await app.messages.loadOlder(chat, anna.id)
  const names = () => new Set(app.messages.list(chat).map(({ senderName }) => senderName))
  expect(names()).toEqual(new Set(['Ben Carter']))
  // Whoever has scrolled back would lose their place with the messages.
  let fewest = Infinity
  const count = (shown: number) => (fewest = Math.min(fewest, shown))
  // Runs at every single change. With the usual delayed flush, a thread that is emptied and filled
  // again in one go would pass unnoticed.
  watch(() => app.texts(chat).length, count, { flush: 'sync', immediate: true })

  await ben.send('PATCH /v1/users/me', { first_name: 'Benjamin', name_visibility: 'friends' })
  await vi.waitFor(() => expect(names()).toEqual(new Set(['Benjamin Carter'])))
  const database = await sqlite.open(databaseNameFor(anna.id))
  const kept = () =>
    database.query('SELECT DISTINCT sender_name FROM messages WHERE conversation_id = ?', [chat])
  // The names in the database have to change too, or the old one would be back at the next start.
  await vi.waitFor(async () => expect((await kept()).values).toEqual([{ sender_name: 'Benjamin Carter' }]))
  expect(app.conversations.byId.get(chat)?.name).toBe('Trip')
  // The count never fell below what was loaded at the start, so the names were exchanged without
  // the list ever getting shorter.
  expect(fewest).toBe(61)
})

it('keeps nothing of a user who has left', async () => {
  const app = await startApp()
  await write('private')
  await app.signIn()
  await app.open(chat)
  await app.messenger.dispose()
  // A message, a waking and a returning network: the hooks stay bound for the life of the process,
  // so each of these must find nobody signed in and leave the connection closed.
  await write('later')
  app.wakeUp()
  app.changeNetwork(true)
  await vi.waitFor(async () => {
    // The service itself is asked, through Ben, whether it still sees Anna. The app's own state
    // could say "disconnected" while a socket lives on.
    const { data } = (await ben.send('POST /v1/chat/users/presence', { user_ids: [anna.id] })).body
    expect(data).toMatchObject([{ is_online: false }])
  })
  expect(app.runtime).toMatchObject({ isReady: false, userId: null, wsConnectionState: 'disconnected' })
  expect([app.texts(chat), app.conversations.items]).toEqual([[], []])
})
