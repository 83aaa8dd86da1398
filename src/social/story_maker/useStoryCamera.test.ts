// A finger that is faster than the phone's camera, and a screen that is left while the camera is at work.
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useStoryCamera } from './useStoryCamera'

/** Takes `ms` for whatever it is asked. */
const phone = vi.hoisted(() => {
  const state = { ms: 100, isRecording: false, hasPreview: false, asked: [] as string[] }
  // The call is noted at once, but state changes only after the wait, as with a real device that
  // answers late. The delay is read when the call is made, so a test that changes ms does not
  // hurry a call already waiting.
  const answer = (name: string, result: object, change: () => void) => async () => {
    state.asked.push(name)
    await new Promise((resolve) => setTimeout(resolve, state.ms))
    change()
    return result
  }
  const camera = {
    addListener: async () => ({ remove: async () => {} }),
    startPreview: answer('startPreview', {}, () => (state.hasPreview = true)),
    stopPreview: answer('stopPreview', {}, () => (state.hasPreview = false)),
    startRecording: answer('startRecording', {}, () => (state.isRecording = true)),
    stopRecording: answer('stopRecording', { filePath: '/video.mp4' }, () => (state.isRecording = false)),
    discardRecording: answer('discardRecording', {}, () => (state.isRecording = false)),
    capturePhoto: answer('capturePhoto', { base64: '' }, () => {}),
  }
  return { state, camera }
})
const { state } = phone

vi.mock('@/core/haptics', () => ({ triggerHaptic: () => {} }))
// vi.mock is moved above the imports, so this factory runs before ordinary constants exist. It can
// reach phone only because vi.hoisted moves that up as well.
vi.mock('@/core/platform/cameraRecorder', () => ({ CameraRecorder: phone.camera }))
vi.mock('@/core/platform/base64', () => ({ blobOf: async () => new Blob(['x']) }))
vi.mock('@/core/platform/recordedVideo', () => ({
  readRecordedVideo: async () => new Blob(['x'], { type: 'video/mp4' }),
}))

let scope: ReturnType<typeof effectScope>
let taken: string[]
let camera: ReturnType<typeof useStoryCamera>
/**
 * The async variant lets promises settle between timers; without it a chain of awaited camera
 * calls would stop at its first step.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(async () => {
  vi.useFakeTimers()
  // The fake camera holds on to this very object, so it is refilled, not replaced.
  Object.assign(state, { ms: 100, isRecording: false, hasPreview: false, asked: [] })
  taken = []
  // Stopping the scope runs the composable's onScopeDispose, which stands for leaving the screen.
  scope = effectScope()
  camera = scope.run(() =>
    useStoryCamera({
      onPhoto: ({ type }) => taken.push(type),
      onVideo: ({ type }) => taken.push(type),
      onFail: () => taken.push('fail'),
    }),
  )!
  // The preview needs 100 ms, so it is on before a test begins.
  await pass(200)
})
afterEach(async () => {
  scope.stop()
  // Discarding and stopping take 100 ms one after the other, and both need the fake clock, so real
  // timers return only after the check.
  await pass(1000)
  expect(state).toMatchObject({ isRecording: false, hasPreview: false })
  vi.useRealTimers()
})

// The hold begins at 350 ms, so 349 is still a tap. At 400 the recording has been asked for but
// starts only at 450: release finds neither a timer nor a recording, and record() stops by itself
// once it sees that isHolding is false.
it.each([
  ['a photo for a tap', 349, 'image/jpeg'],
  ['a video for a hold', 2000, 'video/mp4'],
  ['a video for a hold that ends before the camera records', 400, 'video/mp4'],
])('takes %s', async (_, heldMs, type) => {
  camera.press()
  await pass(heldMs)
  camera.release(true)
  await pass(1000)
  expect(taken).toEqual([type])
  expect(state.isRecording).toBe(false)
})

it('takes nothing when the finger slides off before the hold begins', async () => {
  camera.press()
  await pass(100)
  camera.release(false)
  await pass(1000)
  expect(taken).toEqual([])
  expect(camera.isHolding.value).toBe(false)
})

it('stops by itself after a minute', async () => {
  camera.press()
  // 350 ms of hold, 100 to start, 60,000 of film, then 100 each for stopping and the poster: done
  // at about 60,650.
  await pass(62_000)
  expect(taken).toEqual(['video/mp4'])
  // The late release finds no timer and no recording, so it must not add a photo or a second
  // video.
  camera.release(true)
  await pass(1000)
  expect(taken).toEqual(['video/mp4'])
})

it.each([
  ['is being turned on to record', 400],
  ['records', 3000],
])('turns the camera off when the screen is left while it %s', async (_, heldMs) => {
  camera.press()
  await pass(heldMs)
  scope.stop()
  await pass(1000)
  expect(taken).toEqual([])
  expect(state).toMatchObject({ isRecording: false, hasPreview: false })
})

it('turns off a camera that comes on after its screen is gone', async () => {
  scope.stop()
  await pass(1000)
  state.ms = 20_000 // longer than anybody waits for it
  const slow = effectScope()
  slow.run(() => useStoryCamera({ onPhoto: () => {}, onVideo: () => {}, onFail: () => {} }))
  await pass(100)
  slow.stop()
  await pass(5000)
  // Only calls made from now on take 10 ms. The pending start still switches the preview on 20,000
  // ms after it was asked, later than the stop could help, so start() itself has to turn it off
  // then.
  state.ms = 10
  await pass(60_000)
  expect(state.hasPreview).toBe(false)
})
