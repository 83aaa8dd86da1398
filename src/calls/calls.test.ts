// What happens to a call, whatever is said about it, and what becomes of its microphone.
import { createPinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { isOnCall } from '@/core/onCall'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { fakeService } from '@/core/session/fakeService'
import { clearAuthState } from '@/core/session/signOut'
import { hiddenUserNameMarker } from '@/data/specialUsers'
import CallOverlay from './CallOverlay.vue'
import { useCallsStore, type CallState } from './callsStore'
import { state } from './fakeRooms'

/**
 * What was sent to the service, oldest first, as the method's name and its arguments. Hoisted,
 * because the mocks below are moved above the imports and need it there.
 */
const said = vi.hoisted(() => [] as unknown[][])
/**
 * What the history answers. A test that pushes a call here lets the store find out about an end
 * that it was never told of.
 */
const pastCalls = vi.hoisted(() => [] as object[])

vi.mock('livekit-client', () => import('./fakeRooms'))
vi.mock('./callHistoryStore', () => ({ fetchCallHistory: async () => ({ items: pastCalls }) }))
// The token is the name of the room, so the `token` of a fake room tells which one was joined.
vi.mock('./callToken', () => ({
  async fetchCallToken(room: string) {
    await state.pass('token')
    return { token: room, url: 'ws://rooms' }
  },
}))
// Whatever method is asked for, there is one that writes itself down, so a message need not be
// listed here to be seen in `said`.
vi.mock('@/data/realtime/client', () => ({
  messengerRealtime: new Proxy(
    {},
    {
      get:
        (_, name) =>
        (...args: unknown[]) =>
          void said.push([name, ...args]),
    },
  ),
}))

let calls: ReturnType<typeof useCallsStore>
/** As after a reload */
function startAnew() {
  beginUserSession('me')
  setActivePinia(createPinia())
  calls = useCallsStore()
}
// The objects stay the same and only their contents are replaced, since the mocks keep hold of
// them.
beforeEach(() => {
  Object.assign(state, { slow: null, tracks: [], rooms: [] })
  said.length = pastCalls.length = 0
  startAnew()
})
afterEach(() => calls.reset())

/**
 * Both have the same id and differ in who calls whom. The session belongs to "me", so `bens` is a
 * call that comes in.
 */
const mine = { call_id: 'call', caller_id: 'me', callee_id: 'ben', room_name: 'room', type: 'audio' }
const bens = { ...mine, caller_id: 'ben', callee_id: 'me' }
/**
 * It does not ask for the kind of a track: a camera that is on would count, too, so it suits calls
 * without one.
 */
const soundsOn = () => state.tracks.filter(({ isLive, isMuted }) => isLive && !isMuted).length
/**
 * One turn of the timers, by which time the promises that can go on have done so.
 */
const later = () => new Promise((resolve) => setTimeout(resolve))

/**
 * How to bring an idle store to a stage, by way of the stages before it. `startCall` knows no id
 * yet; the invitation that comes back to the caller brings it.
 */
const reach: Record<CallState, () => void> = {
  idle: () => {},
  dialing() {
    calls.startCall('ben')
    calls.onCallInvite(mine)
  },
  incoming: () => calls.onCallInvite(bens),
  active() {
    reach.dialing()
    calls.onCallAccepted(mine)
  },
  ended() {
    reach.active()
    calls.hangUp()
  },
}
const stages = Object.keys(reach) as CallState[]

type Event = 'Accepted' | 'Rejected' | 'HangUp' | 'Timeout' | 'Busy' | 'Error' | 'Ringing'
/**
 * What is left out changes nothing. The text is a stage or, for a call that has ended, the reason
 * for it.
 */
const outcomes: Record<Event, Partial<Record<CallState, string>>> = {
  Accepted: { dialing: 'active', incoming: 'idle' }, // another device has answered
  Rejected: { dialing: 'declined' },
  HangUp: { dialing: 'cancelled', incoming: 'cancelled', active: 'completed' },
  Timeout: { dialing: 'timeout' },
  Busy: { dialing: 'busy' },
  Error: { dialing: 'error', incoming: 'error', active: 'error' },
  Ringing: {},
}

it.each(Object.keys(outcomes) as Event[])('%s, in every stage, for this call and for another', (event) => {
  for (const stage of stages)
    for (const id of ['call', undefined, 'other']) {
      calls.reset()
      startAnew()
      reach[stage]()
      const before = calls.endedReason ?? calls.stage
      calls[`onCall${event}`]({ call_id: id })
      // For "Accepted" in the stage "incoming", the ids "call" and undefined give "idle", while
      // "other" gives "incoming", as before. In "active" there is no entry, so it stays "active"
      // for all three.
      const expected = id === 'other' ? before : (outcomes[event][stage] ?? before)
      expect([stage, id, calls.endedReason ?? calls.stage]).toEqual([stage, id, expected])
      expect(isOnCall.value).toBe(['dialing', 'incoming', 'active'].includes(calls.stage))
    }
})

it('answers a second caller that it is busy, and rings anew once the call is over', () => {
  const graces = { ...bens, call_id: 'second', caller_id: 'grace' }
  for (const stage of stages) {
    reach[stage]()
    // Getting to the stage has sent messages of its own, which must not count below.
    said.length = 0
    if (stage === 'incoming') calls.onCallInvite(bens) // said twice
    calls.onCallInvite(graces)
    // An ended call is only a notice on the screen, so a new one may ring over it.
    const isBusy = !['idle', 'ended'].includes(stage)
    expect([stage, calls.stage, said]).toEqual(
      isBusy ? [stage, stage, [['sendCallReject', 'second', 'busy']]] : [stage, 'incoming', []],
    )
    calls.reset()
    startAnew()
  }
})

it('neither calls nor rings while its user talks on another device', async () => {
  // The history has this id as the text "7". The two are equal only because `lookAgain` makes a
  // text of the number first.
  const onPhone = { ...bens, call_id: 7 as unknown as string } // as some services have it
  const graces = { ...bens, call_id: 'second', caller_id: 'grace' }
  // The order counts: the past call stays in `pastCalls`, and a round after it would find the same
  // call over from the start.
  const ends = {
    'is heard of': () => calls.onCallHangUp(onPhone),
    'was missed': () => void pastCalls.push({ call_id: '7', ended_at: '2026-05-01T10:00:00Z' }),
  }
  for (const [how, end] of Object.entries(ends)) {
    startAnew()
    calls.onCallInvite(onPhone)
    calls.onCallAccepted(onPhone)
    calls.startCall('grace')
    expect(calls.stage).toBe('idle')
    // It does not ring, but waits. It has to be hung up before the end below, or it would ring
    // then in place of the third.
    calls.onCallInvite(graces)
    await later()
    expect(calls.stage).toBe('idle')
    calls.onCallHangUp(graces)
    end()
    calls.onCallInvite({ ...graces, call_id: 'third' })
    // In the second case nobody tells of the end. The invitation makes the store look it up, which
    // takes a moment.
    await later()
    expect([how, calls.stage]).toEqual([how, 'incoming'])
  }
})

it('rings for a call that came while its user talked elsewhere, once that is over, and only if it still waits', async () => {
  const onPhone = { ...bens, call_id: 'on the phone' }
  const graces = { ...bens, call_id: 'second', caller_id: 'grace' }
  // Only the first leaves Grace's call waiting; after the others there is nothing to ring for.
  const meanwhile = {
    nothing: () => {},
    'an answer elsewhere': () => calls.onCallAccepted(graces),
    'an end': () => calls.onCallHangUp(graces),
    'too long a time': () => void vi.setSystemTime(Date.now() + 60_000),
  }
  // `later` needs the real `setTimeout`; with that faked as well, the test would hang. Moving the
  // clock therefore sets off no timer, and the age of an invitation has to be told from the time.
  vi.useFakeTimers({ toFake: ['Date'] })
  try {
    for (const [what, happens] of Object.entries(meanwhile)) {
      startAnew()
      // This device never rang for the call. The answer alone tells it that its user is talking
      // elsewhere.
      calls.onCallAccepted(onPhone)
      calls.onCallInvite(graces)
      await later()
      happens()
      await later()
      expect([what, calls.stage]).toEqual([what, 'idle'])
      calls.onCallHangUp(onPhone)
      await later()
      expect([what, calls.stage]).toEqual([what, what === 'nothing' ? 'incoming' : 'idle'])
      calls.reset()
    }
  } finally {
    vi.useRealTimers()
  }
})

it('rings in no window for what was answered or declined in another, and for the next call in both', async () => {
  for (const settle of ['acceptCall', 'rejectCall'] as const) {
    // The store made before this one plays the other window.
    const beside = calls
    startAnew()
    calls.onCallInvite(bens)
    calls[settle]()
    // Word from one window to the other needs a little time, and here it has to arrive before the
    // slower invitation does.
    await new Promise((resolve) => setTimeout(resolve, 20))
    beside.onCallInvite(bens) // its line is slower
    expect([settle, beside.stage]).toEqual([settle, 'idle'])
    calls.reset()
    for (const one of [calls, beside]) {
      // A new id for either round: what was settled is one call, and must not silence those after
      // it.
      one.onCallInvite({ ...bens, call_id: `after ${settle}` })
      expect([settle, one.stage]).toEqual([settle, 'incoming'])
      one.reset()
    }
  }
})

it('tells of a declined call in one window alone, also where another hears of its end first', async () => {
  const beside = calls
  beside.onCallInvite(bens)
  startAnew()
  calls.onCallInvite(bens)
  calls.rejectCall()
  // By itself, this would show here as a cancelled call. The word from the window that declined it
  // comes after, and takes the notice away.
  beside.onCallHangUp(bens)
  await vi.waitFor(() => expect(beside.stage).toBe('idle'))
  expect(calls.stage).toBe('ended')
})

it('names a caller as their profile does where the service hides the name', async () => {
  // The profile is the only place with a name for Ben when the service sends the marker instead.
  fakeService(() => ({ status: 200, body: { data: [{ id: 'ben', nickname: 'ben' }] } }))
  const app = createApp(CallOverlay)
  // The overlay has to share the Pinia of `calls`, or it would watch a store in which nothing
  // happens. Its `div` is never put into the document; `name` finds what the overlay itself
  // renders there.
  app.use(getActivePinia()!).mount(document.createElement('div'))
  const name = () => document.getElementById('call-peer')?.textContent
  calls.onCallInvite({ ...bens, caller_name: hiddenUserNameMarker })
  await vi.waitFor(() => expect(name()).toBe('@ben'))
  calls.reset()
  calls.onCallInvite({ ...bens, call_id: 'next', caller_name: 'Ben' })
  await vi.waitFor(() => expect(name()).toBe('Ben'))
  app.unmount()
})

it('takes no late word about an earlier call for one about the next', () => {
  // Two ways to be done with a call whose id was known. What the service had already sent about it
  // may still arrive.
  const earlier = {
    'hung up'() {
      reach.active()
      calls.hangUp()
      calls.onCallAccepted(mine)
      calls.dismissEnded()
    },
    'given up'() {
      reach.dialing()
      calls.cancelCall()
    },
  }
  for (const end of Object.values(earlier)) {
    startAnew()
    end()
    // The id is that of the finished call, so this neither rings nor, with the answer after it,
    // counts as a talk elsewhere.
    calls.onCallInvite(bens)
    calls.onCallAccepted(mine)
    expect([calls.stage, calls.isElsewhere]).toEqual(['idle', false])
    calls.startCall('ben')
    // The new call has no id of its own yet. Nothing but the memory of the old id keeps these from
    // being taken for it, though the other person is the same.
    for (const late of ['HangUp', 'Rejected', 'Accepted'] as const) calls[`onCall${late}`](mine)
    expect(calls.stage).toBe('dialing')
    calls.reset()
  }
  calls.startCall('grace')
  // An invitation to Ben cannot be the one for the call to Grace, so its id is not taken over, and
  // the answer to it starts nothing.
  calls.onCallInvite({ ...mine, call_id: 'never known' })
  calls.onCallAccepted({ ...mine, call_id: 'never known' })
  expect([calls.stage, calls.callId]).toEqual(['dialing', null])
})

it('leaves a call that only rings to the other devices, and rings for nobody after a sign-out', () => {
  reach.incoming()
  // Nothing is said to the service, unlike for a call in progress: the user may still answer on
  // another device. Nor does the call count as settled, so the same id rings again below.
  dispatchEvent(new Event('pagehide'))
  expect([calls.stage, said]).toEqual(['idle', []])
  calls.onCallInvite(bens) // the page was kept, and its user is back
  expect(calls.stage).toBe('incoming')
  calls.reset()
  endUserSession()
  calls.onCallInvite({ ...bens, call_id: 'next' })
  expect(calls.stage).toBe('idle')
})

/**
 * What joining waits for, in this order: the token, the line to the room, the device, and the
 * sending of its track.
 */
const moments = ['token', 'connect', 'permission', 'publish'] as const

it.each(moments)('muting while it waits for the %s leaves the microphone off', async (moment) => {
  state.slow = moment
  reach.active()
  await later()
  calls.toggleMic()
  // Before anything has settled: a track on its way into the room is muted by the wish itself, and
  // earlier than that there is none.
  expect(soundsOn()).toBe(0) // at once
  await state.settle()
  expect([calls.stage, calls.mediaState, soundsOn()]).toEqual(['active', 'connected', 0])
  // During the first two waits no device is asked for afterwards, and one that is permitted too
  // late is stopped unsent. Only at "publish" was the track already on its way; it stays there,
  // muted.
  expect(state.tracks.some(({ isSent }) => isSent)).toBe(moment === 'publish')
  state.slow = null
  calls.toggleMic()
  await later()
  expect(soundsOn()).toBe(1)
})

it('has one microphone, however often it is switched while it comes on, and none after the call', async () => {
  state.slow = 'permission'
  reach.active()
  await later()
  // Off and on again, while the first request is still open. The device has one loop at work at a
  // time, which finds the wish unchanged, so no second track is made.
  for (let time = 0; time < 2; time += 1) calls.toggleMic()
  await state.settle()
  expect(soundsOn()).toBe(1)
  for (let time = 0; time < 2; time += 1) calls.toggleMic()
  calls.hangUp()
  await state.settle()
  expect(state.tracks.filter(({ isLive }) => isLive)).toEqual([])
})

it.each(moments)(
  'whoever leaves while it waits for the %s is neither heard nor seen any more',
  async (moment) => {
    const leave = {
      'hangs up': () => calls.hangUp(),
      'signs out': () => clearAuthState(),
      'closes the page': () => dispatchEvent(new Event('pagehide')),
    }
    for (const how of Object.values(leave)) {
      startAnew()
      state.slow = moment
      // With video, so that a camera has to go off, too.
      calls.startCall('ben', 'video')
      calls.onCallAccepted(mine)
      await later()
      // Not awaited: the point is to leave in the middle, before what is slow has been settled.
      void how()
      await state.settle()
      // The lists keep the tracks and rooms of the rounds before, so those are checked once more.
      expect(state.tracks.filter(({ isLive }) => isLive)).toEqual([])
      expect(state.rooms.every(({ isLeft }) => isLeft)).toBe(true)
      expect(said.at(-1)).toEqual(['sendCallHangUp', 'call'])
    }
  },
)

it.each(moments)('a call whose %s fails late does not touch the next one', async (moment) => {
  state.slow = moment
  reach.active()
  await later()
  calls.hangUp()
  calls.onCallInvite({ ...bens, call_id: 'next', room_name: 'next room' })
  // Only now, so that the old call's wait is the one left to fail, while the next call joins
  // without any.
  state.slow = null
  calls.acceptCall()
  await state.settle('fail')
  // While waiting for the token, the old call had no room, and the first in the list is the next
  // call's. Otherwise it is the old one, whose end must no longer be heard.
  if (state.rooms.length > 1) state.rooms[0]!.tell('disconnected')
  expect([calls.stage, calls.mediaState, calls.mediaError]).toEqual(['active', 'connected', null])
  expect([state.rooms.at(-1)?.token, soundsOn()]).toEqual(['next room', 1])
})

it('ends when its room cannot be joined or the microphone is refused', async () => {
  for (const moment of moments) {
    state.slow = moment
    reach.active()
    await later()
    // At "publish" the room is not reconnecting, so the failure is not tried again: the track is
    // stopped and the call ends.
    await state.settle('fail')
    expect(calls.endedReason).toBe('error')
    expect(said.at(-1)).toEqual(['sendCallHangUp', 'call']) // or the other one would wait there
    expect(state.tracks.filter(({ isLive }) => isLive)).toEqual([])
    startAnew()
  }
})

it('says goodbye, too, when the room or the service ends it', async () => {
  // The room is looked up when the function runs, as a new one is joined in either round.
  const ends = [() => state.rooms.at(-1)!.tell('disconnected'), () => calls.onCallError({ call_id: 'call' })]
  for (const end of ends) {
    startAnew()
    reach.active()
    await later()
    end()
    expect([calls.endedReason, said.at(-1)]).toEqual(['error', ['sendCallHangUp', 'call']])
    // Otherwise the goodbye of the first round would pass for that of the second.
    said.length = 0
  }
})

it('starts with the next tap the voice that a browser holds back from somebody who is muted', async () => {
  reach.active()
  // Somebody who records may be allowed sound without a tap, so the microphone has to be off here.
  calls.toggleMic()
  await later()
  const room = state.rooms[0]!
  // Watched only after joining, because `connect` calls it once by itself.
  const startAudio = vi.spyOn(room, 'startAudio')
  room.canPlaybackAudio = false
  room.tell('audioPlaybackChanged')
  expect(startAudio).not.toHaveBeenCalled()
  document.body.click()
  expect(startAudio).toHaveBeenCalledOnce()
})

it('says that a microphone was refused', async () => {
  state.slow = 'permission'
  reach.active()
  await later()
  // The name of the error makes the difference: any other failure at this moment ends the call
  // with "error", as above.
  await state.settle(new DOMException('Permission denied', 'NotAllowedError'))
  expect(calls.endedReason).toBe('micDenied')
})

it('connects again after a lost line, and counts the time on', async () => {
  reach.active()
  await later()
  const { startedAt } = calls
  // The client has two events for a lost line, and either has to show.
  for (const lost of ['signalReconnecting', 'reconnecting']) {
    state.rooms[0]!.tell(lost)
    expect(calls.mediaState).toBe('connecting')
    await later()
    state.rooms[0]!.tell('reconnected')
    expect([calls.mediaState, calls.startedAt]).toEqual(['connected', startedAt])
  }
})

it('tells how long the talk lasts, though the clock of the device is set meanwhile', async () => {
  vi.useFakeTimers()
  const app = createApp(CallOverlay)
  try {
    app.use(getActivePinia()!).mount(document.createElement('div'))
    reach.active()
    await vi.advanceTimersByTimeAsync(5000)
    // An hour back. Taken from the clock, the talk would have lasted 10,000 - 3,600,000 ms, which
    // is less than nothing; it has to stay at 5 + 5 seconds.
    vi.setSystemTime(Date.now() - 3_600_000)
    await vi.advanceTimersByTimeAsync(5000)
    expect(document.querySelector('[role=timer]')?.textContent).toBe('0:10')
    calls.hangUp()
    expect(calls.endedDurationMs).toBe(10_000)
  } finally {
    app.unmount()
    vi.useRealTimers()
  }
})

it('is heard although the line was lost while the microphone was being published', async () => {
  state.slow = 'publish'
  reach.active()
  await later()
  // Set before the failure, because `publish` looks at it then: while the room is reconnecting, it
  // sends the same track a second time instead of giving up. That attempt must not be slow any
  // more.
  state.rooms[0]!.state = 'reconnecting'
  state.slow = null
  await state.settle('fail')
  expect([calls.stage, soundsOn()]).toEqual(['active', 1])
})

it('joins as soon as it hears of the room, if the invitation did not name it', async () => {
  calls.onCallInvite({ ...bens, room_name: undefined })
  calls.acceptCall()
  await later()
  // Accepted, but with no room to go to. The answer from the service, which otherwise changes
  // nothing in an active call, brings its name.
  expect(calls.mediaState).toBe('idle')
  calls.onCallAccepted(bens)
  await later()
  expect([calls.mediaState, state.rooms[0]?.token]).toEqual(['connected', 'room'])
})

it('becomes a video call when the other one turns the camera on, without showing oneself', async () => {
  reach.active()
  await later()
  const told = (event: string, ...args: unknown[]) => state.rooms[0]!.tell(event, ...args)
  const track = { kind: 'video' }
  const camera = { kind: 'video', source: 'camera', track }
  const ben = { identity: 'ben', isLocal: false }
  // A shared screen is no camera, so it leaves the call an audio call.
  told('trackSubscribed', track, { ...camera, source: 'screen_share' }, ben)
  expect(calls.mode).toBe('audio')
  told('trackSubscribed', track, camera, ben)
  expect([calls.mode, calls.cameraOn, calls.remoteVideoTrack]).toEqual(['video', false, track])
  told('trackMuted', camera, ben)
  expect(calls.remoteVideoTrack).toBeNull()
  // It comes back without its track. The picture is there all the same, since the one that was
  // hidden has been kept for its person.
  told('trackUnmuted', { ...camera, track: undefined }, ben)
  expect(calls.remoteVideoTrack).toBe(track)
  // The event comes while the microphone is still wanted, so nobody here turned it off. It does
  // not touch the fake track; the 0 below comes from the call switching the microphone off in
  // turn.
  told('trackMuted', { kind: 'audio' }, { identity: 'me', isLocal: true }) // unplugged
  expect([calls.micMuted, soundsOn()]).toEqual([true, 0])

  const voice = { kind: 'audio', attach: () => document.createElement('audio'), detach: () => {} }
  const voices = () => document.querySelectorAll('[data-livekit-audio]').length
  // The second voice of a person replaces the first, whose element is removed; otherwise Ben would
  // be heard twice.
  for (let time = 0; time < 2; time += 1) told('trackSubscribed', voice, { kind: 'audio' }, ben)
  expect(voices()).toBe(1)
  told('disconnected')
  expect([calls.endedReason, calls.remoteVideoTrack, voices()]).toEqual(['error', null, 0])
})

it('goes on without a camera that is in use or unplugged, says so, and turns it on when it is there again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The stage, whether the camera is on, whether it was lost, and whether there is a picture of
  // oneself.
  const shown = () => [calls.stage, calls.cameraOn, calls.isCameraLost, calls.localVideoTrack !== null]
  reach.active()
  await later()
  state.slow = 'permission'
  calls.enableVideo()
  // A camera that fails is only reported as lost. Unlike a microphone, it does not end the call.
  await state.settle(new DOMException('Could not start video source', 'NotReadableError'))
  expect(shown()).toEqual(['active', false, true, false])

  state.slow = null
  calls.toggleCamera()
  await later()
  expect(shown()).toEqual(['active', true, false, true])
  // As when the camera is taken away. The track is muted first, because the device reads from it
  // whether it is live, and the event alone would not change that.
  const goesOff = () => {
    state.tracks.at(-1)!.isMuted = true
    state.rooms[0]!.tell('trackMuted', { kind: 'video', source: 'camera' }, { identity: 'me', isLocal: true })
  }
  goesOff()
  expect(shown()).toEqual(['active', false, true, false])
  calls.toggleCamera()
  await later()
  expect(shown()).toEqual(['active', true, false, true])
  // The user's own wish comes first this time, so the same event no longer means that the camera
  // was lost.
  calls.toggleCamera()
  goesOff()
  await later()
  expect(shown()).toEqual(['active', false, false, false])
})

/**
 * Starts with the voice alone and adds the camera afterwards, so that the camera's track is the
 * last in the list.
 */
async function showsPicture() {
  reach.active()
  await later()
  calls.enableVideo()
  await later()
}

it('keeps its camera when the other one is in use, but not beyond the call', async () => {
  await showsPicture()
  state.slow = 'permission'
  const isLive = () => state.tracks.at(-1)!.isLive
  // The expectation is attached before anything fails, or the rejection would for a while have
  // nobody to handle it.
  const refused = expect(calls.switchCamera()).rejects.toThrow()
  // This one fails the other camera, the next one lets the old camera come on again. Only then
  // does `switchCamera` fail.
  await state.settle('fail')
  await state.settle()
  await refused
  expect([isLive(), calls.cameraFacing]).toEqual([true, 'user'])

  calls.switchCamera().catch(() => {})
  await state.settle('fail')
  // Between the two: the old camera is already being started again and comes on after the end, so
  // it has to be stopped once more.
  calls.hangUp()
  await state.settle()
  expect(isLive()).toBe(false)
})

it('leaves no camera on that is turned off while it is being flipped', async () => {
  await showsPicture()
  state.slow = 'permission'
  const flipped = calls.switchCamera()
  // Restarting brings the camera on whatever was wished meanwhile. Being muted is not enough then:
  // the track has to be stopped.
  calls.toggleCamera()
  await state.settle()
  await flipped
  expect(state.tracks.at(-1)!.isLive).toBe(false)
})

it('does not ring for ever when the line is gone and nothing more is heard', () => {
  vi.useFakeTimers()
  try {
    for (const [stage, reason] of [
      ['dialing', 'timeout'],
      ['incoming', 'missed'],
    ] as const) {
      startAnew()
      reach[stage]()
      said.length = 0
      vi.advanceTimersByTime(60_000)
      // The one who calls has to say that they gave up, or the other side would ring on. The one
      // who is called just stops ringing.
      expect([calls.endedReason, said]).toEqual([
        reason,
        stage === 'dialing' ? [['sendCallHangUp', 'call']] : [],
      ])
    }
    startAnew()
    // It was dialing on the way here, so this also shows that the limit for ringing ends with the
    // answer.
    reach.active()
    vi.advanceTimersByTime(60_000)
    expect(calls.stage).toBe('active')
  } finally {
    vi.useRealTimers()
  }
})

it('shows for six seconds how it ended', () => {
  vi.useFakeTimers()
  try {
    reach.dialing()
    // It names no call, only who was called. There was no talk, so there is no duration either.
    calls.onCallError({ callee_id: 'ben', reason: 'not_allowed' })
    expect([calls.endedReason, calls.endedDurationMs]).toEqual(['notAllowed', null])
    vi.advanceTimersByTime(5999)
    // A call of one's own has to wait until the notice is gone at 5999 + 1 ms, whereas one that
    // comes in may ring over it.
    calls.startCall('grace') // not yet
    expect(calls.stage).toBe('ended')
    vi.advanceTimersByTime(1)
    expect(calls.stage).toBe('idle')
  } finally {
    vi.useRealTimers()
  }
})
