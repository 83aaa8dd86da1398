// What becomes of a voice room, its microphone and its screens, whenever somebody leaves, mutes or signs out.
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { isOnCall } from '@/core/onCall'
import { NativeScreenShare, type ScreenShareLabels } from '@/core/platform/nativeScreenShare'
import { VoiceCall, type VoiceCallControl } from '@/core/platform/voiceCall'
import { beginUserSession } from '@/core/session/generation'
import { clearAuthState } from '@/core/session/signOut'
import { resetUserData } from '@/core/userDataReset'
import type { RealtimeEvent } from '@/data/realtime/protocol'
import { useCallsStore } from '../callsStore'
import { Publication, state } from '../fakeRooms'
import { useCommunityVoiceStore } from './communityVoiceStore'
import { changeLocalVolume, localVolumeOf, muteLocally } from './voiceAudio'

/**
 * Hoisted because vitest lifts the `vi.mock` calls above the imports, and their factories need
 * these two objects by then. Calls on the realtime client are stored as name and arguments, such
 * as `['sendVoiceStatus', 'roof', true, false]`.
 */
const said = vi.hoisted(() => [] as unknown[][])
const hear = vi.hoisted(() => ({ event: (_: RealtimeEvent) => {} }))
vi.mock('livekit-client', () => import('../fakeRooms'))
vi.mock('../callToken', () => ({
  // The channel id comes back as the token, so `room().token` later tells which channel a room was
  // joined for.
  async fetchCallToken(token: string) {
    await state.pass('token')
    return { token, url: 'ws://rooms' }
  },
}))
vi.mock('@/data/realtime/client', () => ({
  messengerRealtime: new Proxy(
    { subscribe: (listener: typeof hear.event) => ((hear.event = listener), () => {}) },
    {
      // `subscribe` is found on the object itself and keeps its listener in `hear.event`; another
      // name yields a function that notes its call and returns undefined.
      get: (known, name) =>
        Reflect.get(known, name) ?? ((...args: unknown[]) => void said.push([name, ...args])),
    },
  ),
}))

let voice: ReturnType<typeof useCommunityVoiceStore>
let tapNotification: (control: VoiceCallControl) => void
/**
 * Makes a new session and a new store. The listener has to be replaced first, because the store
 * registers for the notification's buttons during its setup.
 */
function startAnew() {
  vi.spyOn(VoiceCall, 'addListener').mockImplementation(async (_event, listener) => {
    tapNotification = listener
    return { remove: async () => {} }
  })
  beginUserSession('me')
  setActivePinia(createPinia())
  voice = useCommunityVoiceStore()
}
beforeEach(() => {
  Object.assign(state, { slow: null, tracks: [], rooms: [] })
  // Emptied in place, as the mock holds the same array, and before `startAnew`: the new store's
  // `onConnectionOpen` call is noted during setup and looked up by a test.
  said.length = 0
  localStorage.clear()
  startAnew()
  // Vitest runs the returned function after the test. It reads `voice` then, so it ends the stay
  // of the latest store.
  return () => voice.disconnect()
})

/**
 * A timer comes after all waiting microtasks, among them the one in which the store looks around
 * the room.
 */
const later = () => new Promise((resolve) => setTimeout(resolve))
/**
 * Does not ask for the kind of a track, so a camera that is on counts as well. Tracks of earlier
 * rooms are in the same list: a microphone left open there would make it 2.
 */
const soundsOn = () => state.tracks.filter(({ isLive, isMuted }) => isLive && !isMuted).length
const room = () => state.rooms.at(-1)!
const join = (id = 'roof') => voice.connect(id, 'Roof', 'sky')
const people = (id = 'roof') => voice.participantsByChannel.get(id)?.map(({ userId }) => userId)

const moments = ['token', 'connect', 'permission', 'publish'] as const

it.each(moments)('whoever leaves while it waits for the %s is nowhere', async (moment) => {
  // These reach `leave` by different ways: directly, through the control listener, which compares
  // just the end of the action's name, through sign-out, through the page event, and through the
  // synchronous watcher on calls.
  const leave = {
    'hangs up': () => voice.disconnect(),
    'hangs up in the notification': () =>
      tapNotification({ action: 'x.HANGUP', muted: false, deafened: false }),
    'signs out': () => clearAuthState(),
    'closes the page': () => dispatchEvent(new Event('pagehide')),
    'calls somebody': () => useCallsStore().startCall('ben'),
    'answers on another device': () => useCallsStore().onCallAccepted({ call_id: 'on the phone' }),
  }
  for (const [how, act] of Object.entries(leave)) {
    startAnew()
    state.slow = moment
    const joining = join()
    await later()
    // Not awaited, because the join is still held at its step. When `settle` lets it go on,
    // `enter` has to notice that its stay is no longer the present one.
    void act()
    await state.settle()
    await joining
    expect([how, voice.activeChannelId, voice.connecting, voice.error]).toEqual([how, null, false, null])
    expect(state.tracks.filter(({ isLive }) => isLive)).toEqual([])
    expect(state.rooms.every(({ isLeft }) => isLeft)).toBe(true)
    // The channel becomes active after the microphone has joined, so there is nobody yet to say
    // goodbye to.
    expect(said.filter(([name]) => name === 'sendVoiceStatus')).toEqual([])
    useCallsStore().reset()
    expect(isOnCall.value).toBe(false)
  }
})

// `setMuted` tells nobody while no channel is active. The wish is kept in `muted` and in the
// device, and `enter` sends the status once the user is inside.
it.each(moments)('muting while it waits for the %s leaves the microphone off', async (moment) => {
  state.slow = moment
  const joining = join()
  await later()
  void voice.toggleMute()
  await state.settle()
  await joining
  expect([voice.activeChannelId, voice.muted, soundsOn()]).toEqual(['roof', true, 0])
  const status = ['sendVoiceStatus', 'roof', true, false]
  expect(said.at(-1)).toEqual(status)
  expect(voice.activeParticipants).toMatchObject([{ userId: 'me', isMuted: true }]) // which nobody tells this device
  // The store handed this callback over at its setup. It must be taken out before `said` is
  // emptied, so that the resent status is the sole entry afterwards.
  const onOpen = said.find(([name]) => name === 'onConnectionOpen')![1] as () => void
  said.length = 0
  onOpen() // the service may not have heard it
  expect(said).toEqual([status])
  state.slow = null
  await voice.toggleMute()
  expect(soundsOn()).toBe(1)
})

it.each(moments)('says so when its %s fails, unless another room was joined meanwhile', async (moment) => {
  state.slow = moment
  let joining = join()
  await later()
  await state.settle('fail')
  await joining
  expect([voice.activeChannelId, voice.connecting, voice.error]).toEqual([null, false, `no ${moment}`])
  expect(state.tracks.filter(({ isLive }) => isLive)).toEqual([])

  joining = join()
  await later()
  // Lets the second join run through while the first one still hangs. Its failure then belongs to
  // a stay that is over, so `connect` drops it and the kitchen keeps its microphone and shows no
  // error.
  state.slow = null
  await join('kitchen')
  await state.settle('fail')
  await joining
  expect([voice.activeChannelId, voice.error, soundsOn(), room().token]).toEqual([
    'kitchen',
    null,
    1,
    'kitchen',
  ])
})

it('carries a mute over into the next room, but no deafness, and speaks again only for who had spoken before', async () => {
  await voice.toggleMute()
  await join()
  await voice.toggleDeafen()
  // `connect` takes the present `muted` as a default argument before it leaves the old room, which
  // resets both flags. That is how true survives for the mute, while deafness ends as false.
  await join('kitchen')
  expect([voice.muted, voice.deafened, soundsOn()]).toEqual([true, false, 0])
  await voice.toggleDeafen()
  await voice.toggleDeafen()
  expect([voice.muted, soundsOn()]).toEqual([true, 0])
  // From here the user had been speaking: deafening mutes but keeps `isSilent` false, so hearing
  // again gives `muted` = false. In the round before, `isSilent` was true and the microphone
  // stayed off.
  await voice.toggleMute()
  await voice.toggleDeafen()
  expect([voice.muted, soundsOn()]).toEqual([true, 0])
  await voice.toggleDeafen()
  expect([voice.muted, soundsOn()]).toEqual([false, 1])
})

it('goes on with the microphone of before when the chosen one is in use', async () => {
  await join()
  state.slow = 'permission'
  const chosen = voice.selectAudioInput('headset')
  // The first call refuses the headset; the second lets through what waits after that, so that the
  // earlier microphone can be on again.
  await state.settle('fail')
  await state.settle()
  await chosen
  expect([soundsOn(), voice.muted, room().getActiveDevice()]).toEqual([1, false, 'default'])
  expect(voice.error).not.toBeNull()
})

it('leaves for the other device of the same person without a word, and says when a room is lost', async () => {
  await join()
  said.length = 0
  // With reason 2 the person is still in the channel through the other device, so a goodbye would
  // wrongly take them out of it for the others.
  room().tell('disconnected', 2)
  expect([voice.activeChannelId, voice.error, said]).toEqual([null, null, []])
  await join()
  // Whatever is neither 1 nor 2 counts as a lost room: the store leaves and then sets the error,
  // in that order.
  room().tell('disconnected', 3)
  expect([voice.activeChannelId, voice.error !== null]).toEqual([null, true])
})

it('tells while a lost line is looked for; nobody speaks meanwhile', async () => {
  await join()
  room().tell('activeSpeakersChanged', [{ identity: 'ben' }])
  room().tell('reconnecting')
  expect([voice.reconnecting, voice.speakingUserIds.size]).toEqual([true, 0])
  room().tell('reconnected')
  expect(voice.reconnecting).toBe(false)
  room().tell('reconnecting')
  // Leaving removes the room's listeners, so no `reconnected` could clear the flag later; `leave`
  // has to do it.
  void voice.disconnect()
  expect(voice.reconnecting).toBe(false)
})

it('knows who is in a channel, who is muted there and who shows a screen', async () => {
  voice.subscribeChannel('roof')
  const flags = {
    muted: true,
    deafened: false,
    serverMuted: false,
    serverDeafened: false,
    speakGranted: false,
  }
  const update = (users: string[], streamers: string[] = []) =>
    hear.event({
      type: 'voice.participants.update',
      payload: { channelId: 'roof', users, streamers, statuses: { ben: flags } },
    })
  const status = (userId: string, muted: boolean) =>
    hear.event({ type: 'voice.user.status', payload: { ...flags, channelId: 'roof', userId, muted } })
  // Ben is named twice and once more by his screen, yet makes one entry. The status of grace, who
  // is not in the list, adds none.
  update(['ben', 'ben-screen', 'ben'], ['ben'])
  status('grace', true)
  const ben = { userId: 'ben', isMuted: true, isDeafened: false, isStreaming: true }
  expect(voice.participantsByChannel.get('roof')).toEqual([ben])
  status('ben', false)
  expect(voice.participantsByChannel.get('roof')).toEqual([{ ...ben, isMuted: false }])
  update(['ben'])
  expect(voice.participantsByChannel.get('roof')?.[0]?.isStreaming).toBe(false)

  await join()
  await room().shows('grace')
  // Once inside, the room decides who is present: ben, known from the service alone, is gone, and
  // the own id comes first.
  expect(people()).toEqual(['me', 'grace'])
  void voice.disconnect()
  expect(people()).toEqual(['grace'])
  await resetUserData()
  expect(people()).toBeUndefined() // for the next user
})

it('neither shows nor hears anybody after the room, and joins none during a call', async () => {
  await join()
  await voice.toggleCamera()
  room().tell('trackMuted', { source: 'microphone' }, { isLocal: true }) // unplugged
  // The one track still counted is the camera's. A microphone that goes off by itself becomes a
  // mute without an error, whereas a camera that was wanted reports one.
  expect([voice.cameraEnabled, voice.muted, soundsOn(), voice.error]).toEqual([true, true, 1, null])
  state.tracks.at(-1)!.isMuted = true
  room().tell('trackMuted', { source: 'camera' }, { isLocal: true })
  expect([voice.cameraEnabled, voice.error !== null]).toEqual([false, true])
  useCallsStore().startCall('ben')
  await join()
  expect([voice.activeChannelId, state.rooms.length]).toEqual([null, 1])
  expect(state.tracks.filter(({ isLive }) => isLive)).toEqual([])
  useCallsStore().reset()
})

it('watches the screen that was asked for, and tells when the last one has ended', async () => {
  await join()
  const [bens, graces] = [new Publication('screen_share'), new Publication('screen_share')]
  await room().shows('ben-screen', bens)
  await room().shows('grace', graces)
  await room().shows('me-screen', new Publication('screen_share'))
  expect([voice.remoteScreenShare, bens.isDesired, graces.isDesired]).toEqual([null, false, false])
  // Looks around at once, without waiting for a room event, so the result can be read on the next
  // line.
  voice.setStreamWatching(true, 'grace')
  expect([voice.remoteScreenShare?.userId, bens.isDesired, graces.isDesired]).toEqual(['grace', false, true])

  // Shown again without a publication, her screen has ended. Ben's takes its place, so the count
  // of endings stays 0 until his is gone too.
  await room().shows('grace')
  expect([voice.remoteScreenShare?.userId, voice.screenShareEndedRevision]).toEqual(['ben', 0])
  // `lookAround` returns early unless the state is `connected`, so a screen missing during the
  // search does not count as ended. The look after `reconnected` catches up, in a microtask, hence
  // the wait.
  room().state = 'reconnecting' // looks empty
  await room().shows('ben-screen')
  expect(voice.screenShareEndedRevision).toBe(0)
  room().state = 'connected'
  room().tell('reconnected')
  await later()
  expect([voice.remoteScreenShare, voice.screenShareEndedRevision]).toEqual([null, 1])
})

it('shows the own screen no longer than the room lasts, however late the phone begins', async () => {
  localStorage.setItem('auth_user_id', 'me')
  const stop = vi.spyOn(NativeScreenShare, 'stop').mockResolvedValue()
  const start = vi.spyOn(NativeScreenShare, 'start').mockResolvedValue()
  const share = () => voice.toggleScreenShare({} as ScreenShareLabels)
  await join()
  await share()
  expect(voice.screenShareEnabled).toBe(true)
  await voice.disconnect()
  expect([voice.screenShareEnabled, stop.mock.calls.length]).toEqual([false, 1])

  let begin = () => {}
  start.mockReturnValueOnce(new Promise<void>((resolve) => (begin = resolve)))
  await join()
  const sharing = share()
  // The room may be left only after the second start has really been asked for; otherwise the late
  // beginning would not be tested.
  await vi.waitFor(() => expect(start).toHaveBeenCalledTimes(2))
  await voice.disconnect()
  // Leaving may have called `stop` itself. Cleared here, the count of 1 below stands for the stop
  // that follows the late start.
  stop.mockClear()
  begin()
  await sharing
  expect([voice.screenShareEnabled, stop.mock.calls.length]).toEqual([false, 1])
})

it('plays everybody as loud as this listener wants', async () => {
  // Set before the new store is made, so it has to outlast the old one. 250 is played as 2, the
  // upper limit, and 40 as 0.4.
  changeLocalVolume('ben', 250)
  startAnew()
  await join()
  const ben = { kind: 'audio', attach: vi.fn(), detach: vi.fn(), setVolume: vi.fn() }
  room().tell('trackSubscribed', ben, { source: 'microphone' }, { identity: 'ben' })
  const volume = () => ben.setVolume.mock.lastCall?.[0] as number
  expect(volume()).toBe(2)
  changeLocalVolume('ben', 40)
  expect([volume(), localVolumeOf('ben')]).toEqual([0.4, 40])
  muteLocally('ben', true)
  // Deafening and hearing again settles the volumes anew, which must not lift the mute of a single
  // person. Lifting that one brings back 0.4, not full volume.
  await voice.toggleDeafen()
  await voice.toggleDeafen()
  expect(volume()).toBe(0)
  muteLocally('ben', false)
  expect(volume()).toBe(0.4)
  // Not awaited: `leave` stops the sounds before its first await, so the elements are already gone
  // on the next line.
  void voice.disconnect()
  expect(document.querySelector('[data-community-voice]')).toBeNull()
})
