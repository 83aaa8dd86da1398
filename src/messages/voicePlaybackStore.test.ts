/*
 * Drives the one shared player store with the phone's voice plugin, the loader and the calls to
 * the service replaced. Commands to the phone are read from the mocks in `phone`; what the phone
 * reports back is played by `tell`, which calls the handlers that the store has registered. Since
 * the store outlives each test, it is stopped before the next begins. Most tests turn on order:
 * what arrives late, what follows, and what may still sound.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import type { NativeVoiceEvents } from '@/core/platform/nativeVoice'
import { beginUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { sampleAttachment, sampleMessage } from '@/data/sampleRecords'
import type { Message } from '@/data/types'
import { markVoiceListened } from './repository/messages'
import { onRemoteMessageDeleted } from './store/deletion'
import { patchVoiceListenedLocal } from './store/remote'
import { addLocalCopy, settleSend } from './store/state'
import { loadVoiceMedia, type VoiceMediaSource } from './voiceLoader'
import { voicePlaybackStore as player } from './voicePlaybackStore'

/**
 * The mock factories are lifted above the imports, so the object they use has to be created that
 * early too.
 */
const phone = vi.hoisted(() => {
  const handlers = new Map<string, (event: unknown) => void>()
  const done = async () => {}
  return {
    handlers,
    playFile: vi.fn(done),
    play: vi.fn(done),
    pause: vi.fn(done),
    resume: vi.fn(done),
    stop: vi.fn(done),
    seek: vi.fn(done),
    // Kept as a plain function that fills a map: clearing the mocks between tests leaves the
    // store's handlers in place.
    addListener: async (name: string, handler: (event: unknown) => void) => void handlers.set(name, handler),
  }
})
vi.mock('@/core/platform/nativeVoice', () => ({ NativeVoice: phone, hasNativeVoice: () => true }))
vi.mock('./voiceLoader', () => ({ loadVoiceMedia: vi.fn() }))
vi.mock('./store/remote', () => ({ patchVoiceListenedLocal: vi.fn() }))
vi.mock('./repository/messages', () => ({ markVoiceListened: vi.fn(async () => {}) }))

/**
 * Throws if the store has not subscribed to that event, so a lost subscription cannot pass
 * unnoticed.
 */
const tell = <Name extends keyof NativeVoiceEvents>(name: Name, event?: NativeVoiceEvents[Name]) =>
  phone.handlers.get(name)!(event)
/**
 * The length of 10,000 ms matches the 10 seconds of `note`, so a share of 0.4 is the fourth
 * second.
 */
const tellPosition = (share: number) => tell('progress', { positionMs: share * 10_000, durationMs: 10_000 })
const settled = () => new Promise((resolve) => setTimeout(resolve))

const note = (id: number, fields: Partial<Message> = {}) =>
  sampleMessage({ id, type: 'voice', durationSeconds: 10, ...fields })
const file = (id: number): VoiceMediaSource => ({
  mimeType: 'audio/ogg',
  nativeFileUri: `file:${id}`,
  fromCache: true,
})
const played = () =>
  phone.playFile.mock.calls.map(([options]: unknown[]) => (options as { filePath: string }).filePath)

beforeEach(() => {
  // Stopping comes before the mocks are cleared, so the calls it causes are not counted in the
  // test. The session of "ben" decides whose notes are one's own.
  player.stop()
  beginUserSession('ben')
  vi.clearAllMocks()
  // Clearing removes the recorded calls only; the loader's normal answer is set again because some
  // tests replace it.
  vi.mocked(loadVoiceMedia).mockImplementation(async ({ id }) => file(id))
})

it('a second note stops the first, whose late recording changes nothing', async () => {
  let arrive = (_: VoiceMediaSource) => {}
  // Only the first load hangs; the second note gets the usual answer at once and overtakes it.
  vi.mocked(loadVoiceMedia).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  void player.play(note(1), 1)
  await player.play(note(2), 1)
  arrive(file(1))
  await settled()
  expect(played()).toEqual(['file:2'])
  expect(player.isActiveMessage(2)).toBe(true)
})

it('a recording in memory is let go when nobody plays it any more', async () => {
  const letGo = vi.spyOn(URL, 'revokeObjectURL')
  vi.mocked(loadVoiceMedia).mockImplementation(async ({ id }) => ({
    mimeType: 'audio/webm',
    webObjectUrl: `blob:${id}`,
    fromCache: false,
  }))
  // Two taps in a row share one recording.
  await Promise.all([player.play(note(1), 1), player.play(note(1), 1)])
  // Both taps hold the same address, and letting it go for the one would silence the other.
  expect(letGo).not.toHaveBeenCalled()
  // Note 3 takes over while note 2 is still starting, so the address of 2 has to be let go
  // although it never became the lasting one.
  await Promise.all([player.play(note(2), 1), player.play(note(3), 1)])
  player.stop()
  // Sorted because the order does not matter; an address let go twice would show up as an extra
  // entry.
  expect(letGo.mock.calls.flat().sort()).toEqual(['blob:1', 'blob:2', 'blob:3'])
})

it('a recording that is still being read when the next note starts stays silent', async () => {
  let read = (_: Response) => {}
  vi.stubGlobal('fetch', () => new Promise((resolve) => (read = resolve)))
  const inMemory = { mimeType: 'audio/webm', webObjectUrl: 'blob:1', fromCache: false }
  vi.mocked(loadVoiceMedia).mockResolvedValueOnce(inMemory)
  const first = player.play(note(1), 1)
  // Gives the first note time to reach its `fetch`. Without it the second could take over before
  // there is any reading to interrupt.
  await settled()
  await player.play(note(2), 1)
  // The bytes arrive when note 2 is already playing; passing them to `phone.play` now would bring
  // back the note that was left.
  read(new Response('hello'))
  await first
  expect(phone.play).not.toHaveBeenCalled()
  expect(played()).toEqual(['file:2'])
})

it('a jump before the first sound waits for it', async () => {
  // A start beyond the end is accepted, and the later jump to 0.4 takes its place: a single seek
  // to 4000 ms is sent in the end.
  await player.play(note(1), 1, { startAtRatio: 1.7 })
  player.seek(0.4, false)
  expect(phone.seek).not.toHaveBeenCalled()
  // The label shows the wanted place at once, although the phone has not been told yet.
  expect(player.elapsedLabel).toBe('0:04')
  tell('stateChanged', { state: 'playing' })
  expect(phone.seek).toHaveBeenCalledExactlyOnceWith({ positionMs: 4000, playAfter: false })
})

it('the list goes on in the order of writing, and ends in silence', async () => {
  const at = (second: number) => ({ createdAt: `2026-01-01T10:00:0${second}Z` })
  // The list is handed over newest first. Note 7 is the oldest, and 8 and 9 share a second, so
  // their ids decide that 8 comes before 9.
  await player.play(note(7, at(1)), 1, { playlist: [note(9, at(2)), note(8, at(2)), note(7, at(1))] })
  for (const next of [8, 9]) {
    tell('ended')
    await settled()
    expect(player.message?.id).toBe(next)
  }
  tell('ended')
  expect(player.message).toBeNull()
})

it('a circle that follows a note sounds also where only a tap starts a sound', async () => {
  // Imitates the browser's autoplay rule: an element may play if it was loaded during a tap, and
  // is refused with `NotAllowedError` otherwise.
  const touched = new WeakSet<HTMLMediaElement>()
  let isTap = true
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockImplementation(function (this: HTMLMediaElement) {
    if (isTap) touched.add(this)
  })
  const start = vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (
    this: HTMLMediaElement,
  ) {
    if (!touched.has(this)) throw new DOMException('', 'NotAllowedError')
  })
  player.setCircleSourceResolver(async () => 'blob:circle')
  // Not awaited on purpose. Only what `play` does before it first waits still belongs to the tap,
  // so the element for the circle has to be prepared in that stretch, while the note itself is
  // only starting.
  const started = player.play(note(1), 1, { playlist: [note(1), note(2, { type: 'video_circle' })] })
  isTap = false
  await started
  tell('ended')
  await settled()
  // One start without an error shows that the circle used the prepared element and was not first
  // refused and then tried again.
  expect(start).toHaveBeenCalledOnce()
  expect([player.message?.id, player.playbackError]).toEqual([2, null])
  // The spies sit on the prototype of all media elements and would reach into the later tests.
  vi.restoreAllMocks()
})

it('a note that is sent while it plays goes on, and so does the list', async () => {
  // The last digit of the id becomes the fraction of the second, .1 and .2, which fixes the order
  // of the two copies.
  const copies = [8_000_000_000_000_001, 8_000_000_000_000_002].map((id) =>
    note(id, { clientMessageId: `note ${id}`, createdAt: `2026-01-01T10:00:00.${id % 10}Z` }),
  )
  copies.forEach(addLocalCopy)
  await player.play(copies[0]!, 1, { playlist: copies })
  // Starting a note may itself stop the phone; only calls from here on tell whether the change of
  // id interrupted the sound.
  phone.stop.mockClear()
  // Sending swaps the temporary ids for 5 and 6 while the client id stays the same. Both the
  // playing note and the one waiting in the list must follow, or the end of 5 would lead nowhere.
  copies.forEach((copy, index) => settleSend(1, copy.id, { ...copy, id: 5 + index }))
  await settled()
  expect(player.isActiveMessage(5)).toBe(true)
  expect(phone.stop).not.toHaveBeenCalled()
  tell('ended')
  expect(player.isActiveMessage(6)).toBe(true)
})

it('what is deleted falls silent, and its turn does not come', async () => {
  // Handling a deletion reaches into stores that need an active Pinia, and no app is there to
  // provide one.
  setActivePinia(createPinia())
  const at = (second: number) => ({ createdAt: `2026-01-01T10:00:0${second}Z` })
  await player.play(note(1, at(1)), 1, { playlist: [note(1, at(1)), note(2, at(2)), note(3, at(3))] })
  // Note 2 is only waiting: note 1 goes on undisturbed, and at its end the turn passes straight to
  // 3.
  onRemoteMessageDeleted(1, 2)
  tell('ended')
  expect(player.message?.id).toBe(3)
  onRemoteMessageDeleted(1, 3)
  expect(player.message).toBeNull()

  await player.play(note(4), 1)
  const wholeHistory = 0
  // Message id 0 stands for all messages of a conversation. Conversation 2 is not the one being
  // played, so note 4 goes on until conversation 1 is cleared.
  onRemoteMessageDeleted(2, wholeHistory)
  expect(player.message?.id).toBe(4)
  onRemoteMessageDeleted(1, wholeHistory)
  expect(player.message).toBeNull()
})

it('tells once that a note of somebody else was heard', async () => {
  // One's own note, one already heard and one not sent yet: each is played to 0.9, far enough to
  // count, and still nothing is reported.
  for (const unheard of [{ senderId: 'ben' }, { isListened: true }, { id: 8_000_000_000_000_001 }]) {
    await player.play(note(1, unheard), 1)
    tellPosition(0.9)
  }
  expect(markVoiceListened).not.toHaveBeenCalled()

  await player.play(note(2, { conversationId: 5 }), 5)
  // The limit of three quarters is included: 7,400 ms of 10,000 is too little and 7,500 is enough.
  // The report at 0.8 must not tell it a second time.
  tellPosition(0.74)
  expect(markVoiceListened).not.toHaveBeenCalled()
  tellPosition(0.75)
  tellPosition(0.8)
  await settled()
  expect(markVoiceListened).toHaveBeenCalledExactlyOnceWith(5, 2)
  expect(patchVoiceListenedLocal).toHaveBeenCalledExactlyOnceWith(5, 2)
})

it('a drag over the bars pauses; given up, it plays on from where it was', async () => {
  await player.play(note(1), 1)
  tell('stateChanged', { state: 'playing' })
  tellPosition(0.5)
  player.beginScrub()
  player.updateScrubPreview(0.1)
  tellPosition(0.51) // on its way when the phone was told to pause
  expect(player.progress).toBeCloseTo(0.1)
  player.cancelScrub()
  // Back to 0.5, where the drag began. The late report of 0.51 must not move that place either,
  // and the comparison is fine enough to notice.
  expect(player.progress).toBeCloseTo(0.5)
  // The note was playing before the drag, so giving up the drag starts it again.
  expect(phone.resume).toHaveBeenCalledOnce()
})

it('is paused when somebody comes back to a page that the browser has kept', async () => {
  await player.play(note(1), 1)
  tell('stateChanged', { state: 'playing' })
  dispatchEvent(new Event('pagehide'))
  // The note stays chosen, so that it can be taken up again where it was paused.
  expect([player.playing, player.message?.id]).toEqual([false, 1])
})

it('falls silent and forgets the note when its user leaves', async () => {
  await player.play(note(1), 1)
  // Leaves only the stop that the reset causes to be counted.
  phone.stop.mockClear()
  await resetUserData()
  expect(phone.stop).toHaveBeenCalledOnce()
  expect(player.message).toBeNull()
})

it('a circle moves between its bubble and the floating player', async () => {
  vi.useFakeTimers()
  const host = () => document.body.appendChild(document.createElement('div'))
  const [bubble, floating] = [host(), host()]
  // 0 is the bubble, 1 the floating player and -1 neither of them.
  const place = () => [bubble, floating].findIndex((element) => element.querySelector('video'))
  player.setCirclePipHost(floating)
  player.setCircleSourceResolver(async () => 'blob:circle')
  const circle = note(3, { type: 'video_circle', attachments: [sampleAttachment({ isVideoCircle: true })] })
  await player.play(circle, 4)
  expect(player.scrollRequest).toMatchObject({ conversationId: 4, messageId: 3 })

  // A bubble of another message must not attract the circle: message 3 is playing, this host
  // belongs to 9.
  player.registerCircleBubbleHost(9, bubble, true)
  expect(place()).toBe(1)
  player.registerCircleBubbleHost(3, bubble, true)
  // The move is not checked at once but after 250 ms on the fake clock, which leaves room for a
  // delayed change of place.
  vi.advanceTimersByTime(250)
  expect([place(), player.circleInBubbleFor, player.circlePipActive]).toEqual([0, 3, false])

  // The bubble stays registered and is merely out of sight, which is enough to send the circle
  // back to the floating player.
  player.setCircleBubbleVisible(3, false)
  vi.advanceTimersByTime(250)
  expect([place(), player.circleInBubbleFor, player.circlePipActive]).toEqual([1, null, true])

  // Without a host it sounds on: outside the page it would stop.
  player.setCirclePipHost(null)
  expect(document.querySelector('video')?.paused).toBe(false)
  player.stop()
  // Stopping, unlike losing the host, takes the element out of the page.
  expect(document.querySelector('video')).toBeNull()
  vi.useRealTimers()
})
