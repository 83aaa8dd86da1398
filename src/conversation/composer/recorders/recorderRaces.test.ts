// What is pressed, left or answered while the phone is still turning its microphone or camera on or off.
import { createApp, effectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isOnCall } from '@/core/onCall'
import { endUserSession } from '@/core/session/generation'
import { maxVoiceBytes } from '@/messages/messageRules'
import ComposerRecorder from './ComposerRecorder.vue'
import { useCircleRecorder } from './useCircleRecorder'
import { useVoiceRecorder } from './useVoiceRecorder'

/** Each device takes `ms` for whatever it is asked, and refuses to record twice at once. */
const phone = vi.hoisted(() => {
  // Runs on the fake clock, so a device step ends only when a test moves the time on.
  const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
  // One object for the whole run, shared by both fake devices. The fakes hold a reference to it,
  // so tests change its fields and never replace it.
  const state = {
    ms: 50,
    isRecording: false,
    hasPreview: false,
    starts: 0,
    durationMs: 2000,
    size: 100,
    tell: {} as Record<string, (event: object) => void>,
    setActive: (_isActive: boolean) => {},
  }
  const recorder = {
    requestPermissions: async () => ({ microphone: 'granted', camera: 'granted' }),
    async startRecording() {
      await wait(state.ms)
      // Makes overlapping use visible: a start before the last recording has ended fails here, as
      // does a stop with nothing to stop.
      if (state.isRecording) throw new Error('already recording')
      state.isRecording = true
      state.starts += 1
    },
    async stopRecording() {
      await wait(state.ms)
      if (!state.isRecording) throw new Error('not recording')
      state.isRecording = false
      return { filePath: 'file:///a', durationMs: state.durationMs, fileSize: state.size }
    },
    async cancelRecording() {
      await wait(state.ms)
      state.isRecording = false
    },
    async addListener(event: string, handler: (event: object) => void) {
      state.tell[event] = handler
      // A removed listener is gone from `tell`, so a test can only reach handlers that are still
      // registered.
      return { remove: async () => void delete state.tell[event] }
    },
  }
  // The copied methods still work on the same `state`, so `isRecording` means the same for both
  // devices. The camera adds a preview that has to be turned off separately.
  const camera = {
    ...recorder,
    discardRecording: recorder.cancelRecording,
    async startPreview() {
      await wait(state.ms)
      state.hasPreview = true
    },
    async stopPreview() {
      await wait(state.ms)
      state.hasPreview = false
    },
    updatePreviewPosition: async () => {},
  }
  return { state, recorder, camera }
})
const { state } = phone

vi.mock('@/core/haptics', () => ({ triggerHaptic: () => {} }))
vi.mock('@/core/keyboard/keyboard', () => ({ hideKeyboard: () => {} }))
vi.mock('@/core/platform/device', async (original) => ({
  ...(await original<object>()),
  platform: () => 'android',
}))
vi.mock('@/core/platform/voiceRecorder', () => ({
  hasNativeVoiceRecorder: () => true,
  NativeVoiceRecorder: phone.recorder,
}))
vi.mock('@/core/platform/cameraRecorder', () => ({ CameraRecorder: phone.camera }))
vi.mock('@/core/platform/files', () => ({
  nativeFileAddress: (path: string) => path,
  // The blob has as many bytes as `stopRecording` reported, so a limit gives the same answer for
  // either number.
  readNativeFile: async () => new Blob([new Uint8Array(phone.state.size)], { type: 'audio/mp4' }),
}))
vi.mock('@/core/platform/lifecycle', () => ({
  onActiveChange: (callback: (isActive: boolean) => void) => {
    phone.state.setActive = callback
    return () => {}
  },
}))

beforeEach(() => {
  // Must come before a test presses anything, or the hold's timer and the device's waits would run
  // on the real clock.
  vi.useFakeTimers()
  // Writes into the existing object, because the mocks above were built around it.
  Object.assign(state, {
    ms: 50,
    isRecording: false,
    hasPreview: false,
    starts: 0,
    durationMs: 2000,
    size: 100,
  })
})
afterEach(() => {
  vi.useRealTimers()
  isOnCall.value = false
})

/**
 * Begins at (300, 800), and `up` counts pixels towards the top. The button is 0 and the pointer
 * type empty by default, so the press is not mistaken for a screen reader's mouse.
 */
const pointer = (type: string, up = 0) =>
  new PointerEvent(type, { clientX: 300, clientY: 800 - up, pointerId: 1 })

interface Options {
  conversationId: number
  onSend: (recording: { durationSec: number }) => void
  onError: (error: string) => void
  onQuickTap: () => void
}
interface Holdable {
  hold: ReturnType<typeof useVoiceRecorder>['hold']
}

let chats = 0
/**
 * Stands in for a chat that uses a recorder: `told` gathers what the recorder reports, in order,
 * as a duration, an error or 'tap'. Without an id each call gets the next number, so tests don't
 * pick up each other's notes by accident.
 */
function chatWith<Recorder extends Holdable>(
  use: (options: Options) => Recorder,
  conversationId = (chats += 1),
) {
  const told: (string | number)[] = []
  const scope = effectScope()
  const recorder = scope.run(() =>
    use({
      conversationId,
      onSend: ({ durationSec }) => told.push(durationSec),
      onError: (error) => told.push(error),
      onQuickTap: () => told.push('tap'),
    }),
  )!
  return {
    told,
    recorder,
    // Stopping the scope runs the recorder's dispose handlers, as unmounting its component would.
    leave: () => scope.stop(),
    async holds(ms: number) {
      recorder.hold.press(pointer('pointerdown'))
      await vi.advanceTimersByTimeAsync(ms)
    },
    letsGo: () => void dispatchEvent(pointer('pointerup')),
    // 60 px is past the 52 px needed to lock, so the move locks and the release that follows
    // decides nothing. It works only once the hold has started, 160 ms after the press.
    locks() {
      dispatchEvent(pointer('pointermove', 60))
      dispatchEvent(pointer('pointerup', 60))
    },
  }
}
/**
 * Long enough for the slowest case here: stopping the recording and then the preview at 400 ms
 * each takes 800 ms.
 */
const later = () => vi.advanceTimersByTimeAsync(2000)
/**
 * Both must be off: a camera that has stopped recording but still shows its preview counts as on.
 */
const isOff = () => !state.isRecording && !state.hasPreview

const kinds: [string, (options: Options) => Holdable][] = [
  ['voice note', useVoiceRecorder],
  ['round video', useCircleRecorder],
]

// Leaving disposes the scope and asks for the recording to be dropped, but the release came first
// and has already decided. The 2000 ms the device reports arrive as 2 seconds.
it.each(kinds)('%s: what was let go is sent, though its sender leaves the chat at once', async (_, use) => {
  const chat = chatWith(use)
  await chat.holds(1000)
  chat.letsGo()
  chat.leave()
  await later()
  expect([chat.told, isOff()]).toEqual([[2], true])
})

// The session ends after the release and before the file is there, so the recording is stopped as
// usual and then not handed over.
it.each(kinds)('%s: nothing goes out in the name of the next user', async (_, use) => {
  const chat = chatWith(use)
  await chat.holds(1000)
  chat.letsGo()
  endUserSession()
  await later()
  expect([chat.told, isOff()]).toEqual([[], true])
})

it.each(kinds)('%s: leaving while the device comes on turns it off', async (_, use) => {
  // The hold starts the device at 160 ms and the first step takes until 560 ms, so leaving at 300
  // ms falls in the middle of it.
  state.ms = 400
  const chat = chatWith(use)
  await chat.holds(300)
  chat.leave()
  await later()
  expect([chat.told, isOff()]).toEqual([[], true])
})

it.each(kinds)('%s: the end of one press leaves the next chat its recording', async (_, use) => {
  state.ms = 400
  const first = chatWith(use)
  // Let go 40 ms after the start, while the device is still coming on: nothing was recorded yet,
  // so the first chat sends nothing.
  await first.holds(200)
  first.letsGo()
  first.leave()
  const second = chatWith(use)
  // The second press overlaps the first one's unfinished start and its switching off, at 400 ms a
  // step. The long hold gives all of that time to end before the check that the second recording
  // still runs.
  await second.holds(5000)
  expect(state.isRecording).toBe(true)
  second.letsGo()
  await later()
  expect([first.told, second.told, isOff()]).toEqual([[], [2], true])
})

it('sends a note whose pause is not over yet, once', async () => {
  const chat = chatWith(useVoiceRecorder)
  await chat.holds(1000)
  chat.locks()
  // Not awaited on purpose: `send` has to come while the device is still working on the pause.
  void chat.recorder.pause()
  chat.recorder.send()
  await later()
  expect([chat.told, chat.recorder.isShown.value]).toEqual([[2], false])
})

it.each([
  ['the app goes to the background', () => (state.setActive(false), state.setActive(false))],
  ['a call comes', () => (isOnCall.value = true)],
])('keeps what was said when %s, and does not send it by itself', async (_, interrupt) => {
  const chat = chatWith(useVoiceRecorder)
  await chat.holds(1000)
  interrupt()
  // The finger lifts only after the interruption, and this release must no longer send.
  chat.letsGo()
  await later()
  expect([chat.told, isOff(), chat.recorder.preview.value?.durationSec]).toEqual([[], true, 2])
  chat.recorder.send()
  await later()
  expect(chat.told).toEqual([2])
})

it('keeps a note for its own chat, paused, until its sender decides or signs out', async () => {
  const open = (id = 7) => chatWith(useVoiceRecorder, id)
  const chat = open()
  await chat.holds(1000)
  chat.leave()
  const other = open(8)
  // Opens the note's chat and leaves it again before the device has finished stopping. That short
  // visit must neither take the note nor throw it away.
  open().leave()
  await later()
  expect([other.recorder.isShown.value, isOff()]).toEqual([false, true])
  const again = open()
  await later()
  // The note turns up in a new recorder for the same chat id, so it outlives the one that made it.
  // Whoever sends it then is told, not the first.
  expect([chat.told, again.recorder.preview.value?.durationSec]).toEqual([[], 2])
  again.recorder.send()
  await later()
  expect(again.told).toEqual([2])

  await again.holds(1000)
  // Signing out before leaving means there is nobody to keep the note for, so opening the chat
  // again shows none.
  endUserSession()
  again.leave()
  expect(open().recorder.isShown.value).toBe(false)
  await later()
  expect(isOff()).toBe(true)
})

it.each(kinds)('%s: nobody records over a call', async (_, use) => {
  isOnCall.value = true
  await chatWith(use).holds(1000)
  await later()
  // `starts` counts recordings that really began, so 0 rules out a device that came on briefly and
  // went off again.
  expect([state.starts, isOff()]).toEqual([0, true])
})

/**
 * The given listeners come last and replace the empty ones. The component is put into the document
 * because focus and lookups by selector need it there.
 */
function showRecorder(listeners: object) {
  const app = createApp(ComposerRecorder, {
    conversationId: 0,
    onSendVoice() {},
    onSendCircle() {},
    ...listeners,
  })
  const place = document.body.appendChild(document.createElement('div'))
  app.mount(place)
  return { app, button: place.querySelector('button')! }
}

it('gives the text field its place back when the chat is closed to its user meanwhile', async () => {
  const isRecording = vi.fn()
  const { app, button } = showRecorder({ onRecording: isRecording })
  button.dispatchEvent(pointer('pointerdown'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(isRecording).toHaveBeenLastCalledWith(true)
  app.unmount()
  // Checked without moving the clock: the text field must come back at once and not wait for the
  // microphone to go off.
  expect(isRecording).toHaveBeenLastCalledWith(false)
  await later()
  expect(isOff()).toBe(true)
})

const press = { pointerId: 1, button: 0 }
// A finger's tap ends in a click too, so the click alone doesn't tell who pressed. The screen
// reader's pointer is a mouse without pressure, which `press` ignores, leaving the click to start
// the recording. A key sends nothing but a click.
it.each<[string, [string, PointerEventInit][], boolean]>([
  [
    'a finger that taps records nothing',
    [
      ['pointerdown', { ...press, pointerType: 'touch' }],
      ['pointerup', { ...press, pointerType: 'touch' }],
      ['click', { detail: 1 }],
    ],
    false,
  ],
  [
    'a screen reader records until Send is pressed in its place',
    [
      ['pointerdown', { ...press, pointerType: 'mouse', buttons: 1 }],
      ['pointerup', { ...press, pointerType: 'mouse' }],
      ['click', { detail: 1, buttons: 1 }],
    ],
    true,
  ],
  ['a key does, too', [['click', {}]], true],
])('%s', async (_, events, records) => {
  const onSendVoice = vi.fn()
  const { app, button } = showRecorder({ onSendVoice })
  button.focus()
  for (const [type, init] of events) button.dispatchEvent(new PointerEvent(type, { bubbles: true, ...init }))
  await vi.advanceTimersByTimeAsync(1000)
  expect(state.isRecording).toBe(records)
  // Clicks whatever has the focus, which proves that Send took it over from the button.
  if (records) (document.activeElement as HTMLElement).click()
  await later()
  expect([onSendVoice.mock.calls.length, isOff()]).toEqual([records ? 1 : 0, true])
  app.unmount()
})

it('changes to video by a tap, not by the second one on Send, however late the phone hears of it', async () => {
  const { app, button } = showRecorder({})
  button.click()
  await vi.advanceTimersByTimeAsync(1000)
  document.querySelector<HTMLElement>('.send')!.click()
  const sentAt = performance.now()
  await vi.advanceTimersByTimeAsync(1000)
  const label = button.getAttribute('aria-label')
  // Compares with the label from before the first tap, so a second change reads as false again.
  const changesBy = async (after: number) => {
    for (const type of ['pointerdown', 'pointerup']) {
      const event = pointer(type)
      // The events arrive a second after Send, but claim to have happened earlier. Only their own
      // time can tell a late second tap on Send from a new one.
      Object.defineProperty(event, 'timeStamp', { value: sentAt + after })
      button.dispatchEvent(event)
    }
    await vi.advanceTimersByTimeAsync(0)
    return button.getAttribute('aria-label') !== label
  }
  // 300 ms after Send the tap is ignored, at 900 ms it changes to video, and at 950 ms the next
  // one changes back, which shows that a change itself blocks nothing.
  expect([await changesBy(300), await changesBy(900), await changesBy(950)]).toEqual([false, true, false])
  app.unmount()
})

// Exactly the limit still passes and one byte more is an error. Notes that are too short or empty
// vanish without a message.
it.each([
  ['at the limit', 2000, maxVoiceBytes, [2]],
  ['over the limit', 2000, maxVoiceBytes + 1, ['too_large']],
  ['too short', 699, 100, []],
  ['empty', 2000, 0, []],
])('a voice note %s', async (_, durationMs, size, expected) => {
  Object.assign(state, { durationMs, size })
  const chat = chatWith(useVoiceRecorder)
  await chat.holds(1000)
  chat.letsGo()
  await later()
  expect(chat.told).toEqual(expected)
})

it('keeps the overlay until the camera is off, and sends a locked video after a minute', async () => {
  const chat = chatWith(useCircleRecorder)
  await chat.holds(1000)
  chat.locks()
  // Calls the handler the recorder registered with the camera. 59 changes nothing, 60 ends the
  // recording and sends it.
  state.tell.timerTick!({ seconds: 59 })
  expect(chat.recorder.isRecording.value).toBe(true)
  state.tell.timerTick!({ seconds: 60 })
  // Read before the clock moves: the device still has to stop, so the overlay must still be there.
  expect([chat.recorder.isOpen.value, isOff()]).toEqual([true, false])
  await later()
  expect([chat.told, chat.recorder.isOpen.value, isOff()]).toEqual([[2], false, true])
})
