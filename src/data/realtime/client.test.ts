/*
 * Runs the realtime client against a scripted socket and ticket service, with fake timers, so that
 * delays can be checked to the millisecond. The client is one object shared by all tests:
 * disconnecting after each one clears what it follows and the call commands that wait, while
 * subscribers stay until their own stop function is called. A typical test asks for a connection,
 * lets the ticket arrive, opens the newest socket by hand and then reads its URL, what it was sent
 * or the last state reported.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { messengerRealtime as realtime } from './client'
import { onContactsBookInvalidated, onIncomingContactRequest } from './contacts'
import { tryAgainWhileConnected } from './tryAgain'

class FakeSocket {
  static readonly OPEN = 1
  static all: FakeSocket[] = []
  readyState = 0
  sent: unknown[] = []
  onopen = () => {}
  onclose = () => {}
  onmessage = (_: { data: string }) => {}
  constructor(readonly url: string) {
    // Sockets are kept in the order of their creation, so the length of this list counts the
    // attempts that got as far as a socket, and replaced ones stay within reach.
    FakeSocket.all.push(this)
  }
  send = (text: string) => this.sent.push(JSON.parse(text))
  /** As in a browser, the event comes later. */
  close = () => void (this.readyState = 2)

  open() {
    this.readyState = 1
    this.onopen()
  }
  /**
   * Only this tells the client that the line is gone; `close` alone changes nothing but the state.
   */
  drop() {
    this.readyState = 3
    this.onclose()
  }
  says = (event: string, data?: unknown) => this.onmessage({ data: JSON.stringify({ event, data }) })
}

let state = ''
let tickets: unknown[]
let answer: () => Reply | Promise<Reply>
const last = () => FakeSocket.all.at(-1)!
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

async function connected() {
  await realtime.connect('anna')
  last().open()
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  FakeSocket.all = []
  let count = 0
  // The spaces around the ticket must be gone from the URL: " t1 " arrives there as t1.
  answer = () => ({ status: 200, body: { ticket: ` t${++count} ` } })
  // `answer` is looked up at each request, so a test can replace it halfway and change only the
  // tickets asked for later.
  tickets = fakeService(() => answer())
  realtime.onConnectionStateChange((now) => (state = now))
})
afterEach(() => {
  realtime.disconnect()
  vi.useRealTimers()
})

it('opens with a ticket and comes back two seconds after every drop', async () => {
  await connected()
  expect(last().url).toMatch(/^ws:.*\/api\/v1\/chat\/ws\?user_id=anna&ws_ticket=t1$/)
  // The delay does not grow: after each drop there is no new socket at 1999 ms and one at 2000 ms.
  // The first connection and three returns use four tickets, hence t4 at the end.
  for (let drop = 1; drop <= 3; drop++) {
    last().drop()
    expect(state).toBe('reconnecting')
    await wait(1999)
    expect(FakeSocket.all).toHaveLength(drop)
    await wait(1)
    last().open()
    expect(state).toBe('connected')
  }
  expect(last().url).toContain('ws_ticket=t4')
})

it.each<[string, () => Reply]>([
  ['is refused', () => ({ status: 503 })],
  ['is blank', () => ({ status: 200, body: { data: { ticket: ' ' } } })],
])('asks for another ticket after five seconds when it %s', async (_, reply) => {
  // A blank ticket is trimmed to nothing and fails like a refused request, so both cases end in
  // the same wait and no socket is made.
  answer = reply
  await realtime.connect('anna')
  expect(state).toBe('reconnecting')
  await wait(4999)
  expect(tickets).toHaveLength(1)
  await wait(1)
  expect(tickets).toHaveLength(2)
  expect(FakeSocket.all).toHaveLength(0)
})

it('opens nothing with a ticket that comes after the end, or after a newer start', async () => {
  const first = held<Reply>()
  answer = () => first.promise
  const started = realtime.connect('anna')
  // Lets the request go out, so that it is the ticket already on its way that the disconnect
  // overtakes.
  await wait(0)
  realtime.disconnect()
  first.give({ status: 200, body: { ticket: 'late' } })
  await started
  expect(FakeSocket.all).toHaveLength(0)
  expect(state).toBe('disconnected')

  const second = held<Reply>()
  answer = () => second.promise
  const slow = realtime.connect('anna')
  await wait(0)
  // The first request already holds its pending promise; only the one for ben gets this answer,
  // and it overtakes the other.
  answer = () => ({ status: 200, body: { ticket: 'newer' } })
  await realtime.connect('ben')
  second.give({ status: 200, body: { ticket: 'late' } })
  await slow
  expect(FakeSocket.all.map(({ url }) => url)).toEqual([
    expect.stringContaining('user_id=ben&ws_ticket=newer'),
  ])
})

it('does not hear a socket that another one has replaced', async () => {
  await connected()
  const old = last()
  const heard = vi.fn()
  const stop = realtime.subscribe(heard)
  realtime.notifyNetworkOffline()
  expect(state).toBe('reconnecting')
  realtime.reconnect()
  await wait(0)
  last().open()
  old.says('chat.user.online', { user_id: 'ben' })
  old.drop()
  expect(heard).not.toHaveBeenCalled()
  expect(state).toBe('connected')
  realtime.reconnect() // open already
  // Long enough for a return after two seconds, had the old socket's drop or the needless
  // reconnect started one; the count stays at two.
  await wait(10_000)
  expect(FakeSocket.all).toHaveLength(2)
  stop()
})

it('says first what it follows, then what was said to a call while the line was down', async () => {
  await connected()
  // Ids must be greater than 0, so this one is never followed and is absent from the list below.
  realtime.subscribeConversation(0)
  realtime.subscribeConversation(5)
  realtime.subscribeVoiceChannel('v')
  last().readyState = 2 // closing, and nobody has been told yet
  realtime.sendCallInvite('ben', 'video')
  last().drop()
  realtime.sendCallReject('c')
  realtime.sendVoiceStatus('v', true, false) // lost
  realtime.subscribeConversation(6)
  await wait(2000)
  last().open()
  // By now the waiting invite has gone out, so there is nothing left to withdraw and the cancel is
  // sent itself, last of all.
  realtime.sendCallCancel()
  expect(last().sent).toEqual([
    { action: 'subscribe', conversation_id: 5 },
    { action: 'subscribe', conversation_id: 6 },
    { action: 'subscribe_voice_channel', community_id: 'v' },
    { action: 'call_invite', payload: { callee_id: 'ben', type: 'video' } },
    { action: 'call_reject', payload: { call_id: 'c' } },
    { action: 'call_cancel' },
  ])
})

it('makes no call that was given up before the line was back', async () => {
  await connected()
  last().drop()
  realtime.sendCallInvite('ben', 'audio')
  // The first cancel takes the waiting invite out of the queue and sends nothing. The second finds
  // no invite, so it waits in the queue and is the only command sent on opening.
  realtime.sendCallCancel()
  realtime.sendCallCancel() // of a call that had gone out
  await wait(2000)
  last().open()
  expect(last().sent).toEqual([{ action: 'call_cancel' }])
})

it('says nothing for the next user that the one before meant to say', async () => {
  await connected()
  realtime.subscribeConversation(5)
  last().drop()
  realtime.sendCallInvite('ben', 'audio')
  // Ending the session empties both the followed conversations and the waiting calls; otherwise
  // eve's socket would open with anna's subscription and invite.
  realtime.disconnect()
  await realtime.connect('eve')
  last().open()
  expect(last().sent).toEqual([])
})

it('tells the contacts pages first, then every subscriber, whoever fails', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const heard: unknown[] = []
  const failing = () => {
    throw new Error('page is gone')
  }
  const stops = [
    realtime.subscribe(failing),
    realtime.subscribe(({ type }) => heard.push(type)),
    onContactsBookInvalidated(failing),
    onContactsBookInvalidated(() => heard.push('book')),
    onIncomingContactRequest((id) => heard.push(id)),
  ]
  await connected()
  last().says('contacts.book.invalidate')
  last().says('contacts.request.incoming', { request_id: 3 })
  last().onmessage({ data: 'no JSON' })
  expect(heard).toEqual(['book', 'contacts.book.invalidate', 3, 'contacts.request.incoming'])
  // Two failures come from the first event, one from its contacts listener and one from its
  // subscriber, and the third from the subscriber at the second event. The text that is no JSON
  // adds none.
  expect(error).toHaveBeenCalledTimes(3)
  stops.forEach((stop) => stop())
  last().says('contacts.book.invalidate')
  expect(heard).toHaveLength(4)
})

it('reads again, once for each function, what failed while the line stood', async () => {
  const [list, book] = [vi.fn(), vi.fn()]
  tryAgainWhileConnected(list) // without a connection nothing is to be done
  await connected()
  // Three requests with the same function become one call, while another function gets its own.
  for (let returns = 1; returns <= 3; returns++) tryAgainWhileConnected(list)
  tryAgainWhileConnected(book)
  await wait(3000)
  expect([list, book].map(({ mock }) => mock.calls.length)).toEqual([1, 1])

  tryAgainWhileConnected(list)
  last().drop()
  await wait(2000)
  last().open()
  tryAgainWhileConnected(list) // over the new connection; the other try is over
  await wait(3000)
  // One call from the first part and one over the new connection. The try that was pending at the
  // drop must not add a third.
  expect(list).toHaveBeenCalledTimes(2)
})

it('replaces a socket that may be dead, and hears it until the other one is open', async () => {
  await connected()
  const heard = vi.fn()
  const stop = realtime.subscribe(heard)
  // Though 80 seconds pass in all, a message comes just before each reconnect, so the socket
  // counts as alive and is kept.
  for (const step of [1, 2]) {
    await wait(40_000)
    last().says('chat.user.online', { user_id: 'ben' })
    realtime.reconnect()
    expect(FakeSocket.all, `step ${step}`).toHaveLength(1)
  }
  await wait(45_000)
  const [silent] = FakeSocket.all
  realtime.reconnect()
  await wait(0)
  expect(state).toBe('connecting')
  silent!.says('chat.user.online', { user_id: 'ben' })
  // Two messages from the loop and one from the doubted socket while its replacement is still
  // connecting.
  expect(heard).toHaveBeenCalledTimes(3)
  await wait(15_000) // the next one hangs, too
  expect(FakeSocket.all).toHaveLength(3)
  // The old socket is left open through both attempts and is closed only once a replacement has
  // opened.
  expect(silent!.readyState).toBe(1)
  last().open()
  expect(silent!.readyState).toBe(2)
  // With `true` even a socket that has only just opened is replaced.
  realtime.reconnect(true)
  await wait(0)
  expect(FakeSocket.all).toHaveLength(4)
  stop()
})

it('answers a call over a doubted socket that brings it, though no other one can be had', async () => {
  await connected()
  // No ticket means no second socket, so `last()` stays the doubted one to the end.
  answer = () => ({ status: 503 })
  expect(realtime.reconnect(true)).toBe(true)
  await wait(6000)
  realtime.sendCallCancel()
  expect(last().sent).toEqual([]) // nobody knows yet whether it lives
  last().says('call.ringing', { call_id: 'c' })
  realtime.sendCallAccept('c')
  // The event proved that the old line lives, so the answer goes out at once instead of waiting
  // for a new connection.
  expect(last().sent).toEqual([{ action: 'call_accept', payload: { call_id: 'c' } }])
})
