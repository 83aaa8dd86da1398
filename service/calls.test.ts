// @vitest-environment node
import { expect, it, vi } from 'vitest'
import { signIn, startService, type Client } from './testing'

startService()

/**
 * Describes frames and rows of the call history alike, and neither fills all of it: `room_name`
 * comes with frames, `call_type` and `accepted_at` with the history.
 */
interface Signal {
  call_id: number
  room_name: string
  caller_id: string
  call_type: string
  accepted_at?: string
  reason: string
}
const heard = (who: Client, event: string) => who.heard(event) as unknown as Signal[]
/**
 * Needs a connected client, and gets no reply of its own. Tests therefore wait with `hears` for
 * what the frame brings about.
 */
const says = (who: Client, action: string, payload?: object) =>
  who.socket!.send(JSON.stringify({ action, payload }))
const online = async (nickname: string, world: string) => {
  const client = await signIn(nickname, world)
  await client.connect()
  return client
}

/** Anna has dialled, and Ben's phone and tablet ring. */
async function ringing(world: string) {
  // Signing in as Ben twice gives two clients of one person, each with its own socket.
  const [anna, ben, tablet] = await Promise.all(['anna', 'ben', 'ben'].map((who) => online(who, world)))
  says(anna!, 'call_invite', { callee_id: ben!.id, type: 'video' })
  for (const device of [anna!, ben!, tablet!]) await device.hears('call.invite')
  return { anna: anna!, ben: ben!, tablet: tablet!, call: heard(ben!, 'call.invite')[0]! }
}
/**
 * The newest call comes first, so a limit of 1 gives the latest.
 */
const history = async (who: Client) =>
  (await who.send('GET /v1/chat/call-history?limit=1')).body.data as unknown as Signal[]

it('rings on all devices until one answers, and ends for the other side', async () => {
  const { anna, ben, tablet, call } = await ringing('answered')
  expect(heard(anna, 'call.invite')).toEqual([call])
  says(ben, 'call_accept', { call_id: call.call_id })
  await anna.hears('call.accept')
  await tablet.hears('call.accept')
  const late = { call_id: call.call_id }
  // The call no longer rings, so the late tablet alone is told to hang up. Anna's empty list below
  // shows that the call itself goes on.
  says(tablet, 'call_accept', late)
  await tablet.hears('call.hang_up')

  expect(anna.heard('call.hang_up')).toEqual([])
  says(anna, 'call_hang_up', late)
  await ben.hears('call.hang_up')
  // The device that acts is left out of the news, so Anna doesn't hear of her own hanging up.
  expect(anna.heard('call.hang_up')).toEqual([])
  expect(await history(ben)).toMatchObject([{ ...late, call_type: 'video', accepted_at: expect.any(String) }])
})

it.each([
  ['declined', 'call.reject'],
  ['busy', 'call.busy'],
])('tells the caller: %s', async (reason, event) => {
  // The reason names the world too, so the two cases share no calls. Only `busy` has an event of
  // its own; another reason becomes `call.reject`.
  const { anna, ben, tablet, call } = await ringing(reason)
  says(ben, 'call_reject', { call_id: call.call_id, reason })
  await anna.hears(event)
  await tablet.hears('call.hang_up')
  expect(ben.heard('call.hang_up')).toEqual([])
})

it('falls silent when the caller gives up, even before knowing the id, or when nobody answers', async () => {
  const { anna, ben } = await ringing('given up')
  // Without an id the service takes the caller's last call that has not ended.
  says(anna, 'call_cancel')
  await ben.hears('call.hang_up')

  // Must precede the invitation, which sets the timer for giving up. Only `setTimeout` is
  // replaced, so `Date` goes on as usual; 60 seconds are well past the 45 that a phone rings.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  says(anna, 'call_invite', { callee_id: ben.id, type: 'audio' })
  await ben.hears('call.invite', 2)
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await anna.hears('call.timeout')
  await ben.hears('call.hang_up', 2)
})

it('brings two together who call each other at the same moment', async () => {
  const [anna, ben] = await Promise.all(['anna', 'ben'].map((who) => online(who, 'both')))
  says(anna!, 'call_invite', { callee_id: ben!.id, type: 'audio' })
  await anna!.hears('call.invite')
  // Makes no second call: the service finds Anna's still ringing and accepts it. No device is left
  // out this time, so both hear `call.accept`.
  says(ben!, 'call_invite', { callee_id: anna!.id, type: 'audio' })
  const { call_id } = heard(anna!, 'call.invite')[0]!
  // Has no effect, as the call has been accepted by now and only a ringing one can be rejected.
  says(ben!, 'call_reject', { call_id, reason: 'busy' }) // what a client says that is dialling itself
  for (const who of [anna!, ben!]) await who.hears('call.accept')
  expect(heard(ben!, 'call.accept')[0]!.room_name).toBe(heard(anna!, 'call.accept')[0]!.room_name)
  says(anna!, 'call_hang_up', { call_id })
  await ben!.hears('call.hang_up')
  expect(anna!.heard('call.busy')).toEqual([])
})

it('rings on a device that comes later, and stops ringing on one that was away as the caller gave up', async () => {
  const [anna, ben] = [await online('anna', 'away'), await signIn('ben', 'away')]
  says(anna, 'call_invite', { callee_id: ben.id, type: 'audio' })
  await anna.hears('call.invite')
  await ben.connect()
  await ben.hears('call.invite')
  ben.socket!.close()
  // Shows that the service has noticed the closed socket. Cancelling earlier could still reach Ben
  // on it, and nothing would be left to catch up on.
  await anna.hears('chat.user.offline')
  says(anna, 'call_cancel')
  await expect
    .poll(async () => (await history(anna))[0]!.call_id)
    .toBe(heard(anna, 'call.invite')[0]!.call_id)
  await ben.connect()
  // On connecting, a device is told of calls that ended after its owner was last seen, going back
  // 45 seconds at most.
  await ben.hears('call.hang_up')
})

it('tells devices that were away when somebody answered', async () => {
  const { anna, ben, tablet, call } = await ringing('answered meanwhile')
  for (const device of [anna, tablet]) device.socket!.close()
  // This is about Anna; Ben himself stays online with his phone. He has to answer within 5 seconds
  // of her leaving, or the service gives up the ringing call.
  await ben.hears('chat.user.offline')
  says(ben, 'call_accept', { call_id: call.call_id })
  for (const device of [anna, tablet]) {
    await device.connect()
    await device.hears('call.accept')
    expect(heard(device, 'call.accept')[0]!.room_name).toBe(call.room_name)
  }
})

it('lets people into the rooms of their calls and communities only, and only as themselves', async () => {
  const { anna, ben, call } = await ringing('tokens')
  const grace = await signIn('grace', 'tokens')
  const asks = async (who: Client, room_name: string, identity?: string) =>
    (await who.send('POST /v1/chat/media-rooms/token', { room_name, identity })).status
  expect(await asks(anna, call.room_name)).toBe(200)
  // One's own id with `-screen` after it passes as oneself, another person's id does not.
  expect(await asks(ben, call.room_name, `${ben.id}-screen`)).toBe(200)
  expect(await asks(ben, call.room_name, anna.id)).toBe(403)
  expect(await asks(grace, call.room_name)).toBe(403)
  const { data } = (await anna.send('GET /v1/communities/c-night-sky/channels')).body as unknown as {
    data: { channels: { id: string; type: string }[] }
  }
  const channel = (type: string) => data.channels.find((one) => one.type === type)!.id
  expect(await asks(anna, channel('voice'))).toBe(200)
  // Anna may enter the community's voice channel, so this refusal is due to the kind of channel,
  // while Grace is refused even the voice one.
  expect(await asks(anna, channel('text'))).toBe(403)
  expect(await asks(grace, channel('voice'))).toBe(403)
  says(anna, 'call_cancel')
  // Frames and requests travel separately, so this waits until the call has ended. From then on
  // its room is closed even to those who were in the call.
  await ben.hears('call.hang_up')
  expect(await asks(anna, call.room_name)).toBe(403)
})
