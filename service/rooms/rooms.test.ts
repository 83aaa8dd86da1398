// @vitest-environment node
import { AddTrackRequest, SignalRequest, TrackSource, TrackType } from '@livekit/protocol'
import { afterEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { signIn, startService, type Client } from '../testing'

// Plays clients against the service: chat sockets that hear events, and bare signalling sockets
// that enter rooms without media. Each test signs in to a world of its own, which keeps its rooms
// and calls apart. Where time matters, only some clock functions are faked, so network traffic
// goes on in real time.
startService()
afterEach(() => void vi.useRealTimers())

const channel = 'c-night-sky-roof'
const patiently = { timeout: 10_000 }

const online = async (nickname: string, world: string) => {
  const client = await signIn(nickname, world)
  await client.connect()
  return client
}
const says = (who: Client, frame: object) => who.socket!.send(JSON.stringify(frame))
const lastHeard = (who: Client, event: string) => who.heard(event).at(-1)

/** Joins as the room client does, without media. */
async function enters(who: Client, room: string, identity = who.id): Promise<WebSocket> {
  const answer = await who.send('POST /v1/chat/media-rooms/token', { room_name: room, identity })
  const { url, token } = answer.body as unknown as Record<string, string>
  const headers = { Cookie: `world=${who.world}` }
  const socket = new WebSocket(`${url}/rtc/v1?access_token=${token}`, { headers })
  // The first message is the join answer. The service puts the person into the room in the same
  // step, so they are present once this resolves.
  await new Promise((joined, failed) => socket.once('message', joined).once('error', failed))
  return socket
}
const sends = (socket: WebSocket, message: SignalRequest['message']) =>
  socket.send(new SignalRequest({ message }).toBinary())

it('tells those who look at a voice channel who is there, muted, or shows a screen', async () => {
  const [anna, ben, grace] = await Promise.all(['anna', 'ben', 'grace'].map((who) => online(who, 'channel')))
  for (const who of [anna!, grace!]) says(who, { action: 'subscribe_voice_channel', community_id: channel })
  await anna!.hears('voice.participants.update')

  const inside = await enters(ben!, channel)
  says(ben!, { action: 'voice_status', community_id: channel, payload: { muted: true, deafened: false } })
  await anna!.hears('voice.user.status')
  // The screen joins under an identity of its own, because the same one would put out the
  // connection in `inside`. Both belong to ben, so he is listed once.
  const screen = await enters(ben!, channel, `${ben!.id}-screen`)
  const value = new AddTrackRequest({ cid: 's', type: TrackType.VIDEO, source: TrackSource.SCREEN_SHARE })
  sends(screen, { case: 'addTrack', value })
  const withScreen = {
    channel_id: channel,
    users: [ben!.id],
    streamers: [ben!.id],
    statuses: { [ben!.id]: { muted: true, deafened: false } },
  }
  await expect.poll(() => lastHeard(anna!, 'voice.participants.update'), patiently).toEqual(withScreen)

  screen.close()
  inside.terminate()
  const nobody = { channel_id: channel, users: [], streamers: [], statuses: {} }
  await expect.poll(() => lastHeard(anna!, 'voice.participants.update'), patiently).toEqual(nobody)
  expect(grace!.heard('voice.participants.update')).toEqual([])
})

it('puts out who has left the community, and an older device of the same person', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  const ben = await signIn('ben', 'put out')
  const gone = (socket: WebSocket) => new Promise((closed) => socket.once('close', closed))
  const [phone, tablet] = [await enters(ben, channel), await enters(ben, channel)]
  await gone(phone)
  await ben.send('POST /v1/communities/c-night-sky/leave')
  // The room checks its people every 400 ms and puts out whoever has been unwelcome for more than
  // 3,000 ms: here at the eighth check, after 3,200. The 5,000 stay below the 15 seconds after
  // which silence alone would end the connection.
  vi.advanceTimersByTime(5_000)
  await gone(tablet)
})

it('lets somebody back in whose line is lost after an hour', async () => {
  const ben = await signIn('ben', 'long')
  const { url } = await enters(ben, channel)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 })
  // The address still carries the token from an hour ago; a refusal would arrive as an error and
  // fail the test.
  const socket = new WebSocket(url, { headers: { Cookie: `world=${ben.world}` } })
  await new Promise((joined, failed) => socket.once('message', joined).once('error', failed))
})

it('ends a call when somebody has left its room and does not come back', async () => {
  const [anna, ben] = [await online('anna', 'left'), await online('ben', 'left')]
  says(anna, { action: 'call_invite', payload: { callee_id: ben.id } })
  await ben.hears('call.invite')
  const call = ben.heard('call.invite')[0] as unknown as { call_id: number; room_name: string }
  says(ben, { action: 'call_accept', payload: { call_id: call.call_id } })
  await anna.hears('call.accept')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const comesBack = await enters(anna, call.room_name)
  comesBack.terminate()
  // One waiting timer shows that the service has noticed the lost line. It waits 12,000 ms, as the
  // client never said it was leaving; anna is back before it runs, so it finds her and spares the
  // call.
  await expect.poll(() => vi.getTimerCount(), patiently).toBe(1)
  const stays = await enters(anna, call.room_name)
  await enters(ben, call.room_name)
  vi.advanceTimersByTime(30_000)
  expect(ben.heard('call.hang_up')).toEqual([])
  stays.terminate()
  await expect.poll(() => vi.getTimerCount(), patiently).toBe(1)
  vi.advanceTimersByTime(30_000)
  await ben.hears('call.hang_up')
})
