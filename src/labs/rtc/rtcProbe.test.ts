/*
 * Runs the probe against a faked getUserMedia and reads the outcome from the state that the probe
 * writes to. Streams are plain objects with just the methods that the probe calls, and their
 * tracks have spies for stop. Before each test the fake is reset and navigator is replaced, then
 * start() pairs a new state with a new probe. What the fake answers has to be set before the
 * action that asks.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createRtcProbe, newProbeState, probeReport } from './rtcProbe'

const track = (kind: string, settings: MediaTrackSettings = {}) => ({
  kind,
  stop: vi.fn(),
  getSettings: () => settings,
})
/**
 * Audio comes first, which is the order that the log line on tracks shows. No deviceId is given,
 * hence the 'id ?' further down.
 */
function camera(facingMode?: string) {
  const video = track('video', { width: 1280, height: 720, frameRate: 30, facingMode })
  const audio = track('audio')
  return {
    getTracks: () => [audio, video],
    getVideoTracks: () => [video],
    getAudioTracks: () => [audio],
  } as unknown as MediaStream
}
/**
 * The probe chooses its reaction by the name of an error, so the name is what matters here.
 */
const failure = (name: string) => Object.assign(new Error('no'), { name })

const getUserMedia = vi.fn<(wanted: MediaStreamConstraints) => Promise<MediaStream>>()
beforeEach(() => {
  // Resetting also drops queued answers that a test did not use up.
  getUserMedia.mockReset()
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, enumerateDevices: async () => [] } })
})

function start() {
  const state = newProbeState()
  return { state, probe: createRtcProbe(state), texts: () => state.log.map(({ text }) => text) }
}

it('asks for less when the camera cannot do what calls like best', async () => {
  const { probe, state, texts } = start()
  // One request uses up both answers: the detailed constraints fail, then the simple ones succeed.
  getUserMedia.mockRejectedValueOnce(failure('OverconstrainedError')).mockResolvedValueOnce(camera('user'))
  await probe.requestAccess()
  expect(getUserMedia).toHaveBeenLastCalledWith({ audio: true, video: { facingMode: { ideal: 'user' } } })
  expect(state).toMatchObject({ trackSummary: 'video 1280x720@30 · cam user · audio 1', isBusy: false })
  expect(texts()).toEqual([
    'getUserMedia… (передняя)',
    'не удалось с точными constraints (OverconstrainedError) — пробуем простые',
    'getUserMedia (audio/video)',
    'камера: передняя',
    'треки: audio, video',
  ])
})

it('keeps the camera that runs when another is refused, and stops it once the other is there', async () => {
  const { probe, state } = start()
  const [front, rear] = [camera('user'), camera('environment')]
  getUserMedia.mockResolvedValueOnce(front)
  await probe.requestAccess()

  getUserMedia.mockRejectedValueOnce(failure('NotAllowedError'))
  await probe.switchFacing('environment')
  expect(state).toMatchObject({
    localStream: front,
    facing: 'user',
    captureError: 'Доступ отклонён. Разрешите камеру и микрофон в настройках приложения.',
  })
  // The old camera may stop once the new one is granted, and here it was refused.
  expect(front.getTracks()[0]!.stop).not.toHaveBeenCalled()

  getUserMedia.mockResolvedValueOnce(rear)
  await probe.switchFacing('environment')
  expect(state).toMatchObject({ localStream: rear, facing: 'environment', captureError: null })
  for (const { stop } of front.getTracks()) expect(stop).toHaveBeenCalledOnce()
})

it('returns to the camera that ran before both were tried', async () => {
  const { probe, state, texts } = start()
  // Plays a device that gives whichever camera was asked for, so facing moves to the rear and a
  // third capture has to bring it back.
  getUserMedia.mockImplementation(async ({ video }) =>
    camera(((video as MediaTrackConstraints).facingMode as ConstrainDOMStringParameters).ideal as string),
  )
  await probe.testBothCameras()
  expect(state.facing).toBe('user')
  expect(texts()).toContain('задняя: 1280x720@30, facing environment, id ?')
})

it('reports also where a page may not record', async () => {
  vi.stubGlobal('navigator', {})
  const { probe, state } = start()
  await probe.requestAccess()
  const error = 'Error: navigator.mediaDevices.getUserMedia unavailable'
  expect(state.captureError).toBe(error)
  const lines = probeReport(state).split('\n')
  expect(lines[0]).toMatch(/^WebRTC Probe \d{4}-\d\d-\d\dT[\d:.]+Z$/)
  expect(lines[2]).toBe('navigator.mediaDevices: нет')
  expect(lines.slice(5, 8)).toEqual(['Кодеки: —', 'Устройства: —', '— лог —'])
  expect(lines.at(-1)).toMatch(/^\[\d\d:\d\d:\d\d\] ERROR /)
  expect(lines.at(-1)).toContain(`capture: ${error}`)
})
