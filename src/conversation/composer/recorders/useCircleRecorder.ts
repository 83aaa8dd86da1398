// Round videos. The camera is on only while its overlay is open: whoever lets go or leaves while it is still being turned
// on turns it off again.
import { computed, nextTick, onScopeDispose, ref, shallowRef } from 'vue'
import { waitAtMost } from '@/core/async'
import { triggerHaptic } from '@/core/haptics'
import { hideKeyboard } from '@/core/keyboard/keyboard'
import { isRefusedForCall, whenInterrupted } from '@/core/onCall'
import { CameraRecorder, type CameraArea, type CameraFacing } from '@/core/platform/cameraRecorder'
import { inTurn } from '@/core/platform/deviceTurns'
import { nativeFileAddress } from '@/core/platform/files'
import { listenTo } from '@/core/platform/listener'
import { readRecordedVideo } from '@/core/platform/recordedVideo'
import { holdSession } from '@/core/session/generation'
import { voicePlaybackStore } from '@/messages/voicePlaybackStore'
import { formatPlaybackTime } from '@/messages/waveform'
import { useCircleZoom } from './useCircleZoom'
import { useHoldToRecord } from './useHoldToRecord'

export interface CircleRecording {
  blob: Blob
  /**
   * Whole seconds and at least 1: 700 ms gives 1, 2400 ms gives 2.
   */
  durationSec: number
  localUrl: string
}

export type CircleRecorderError = 'permission_denied' | 'circle_failed'

interface Options {
  /** May come after the calling component is gone: whoever lets go has sent it. */
  onSend: (recording: CircleRecording) => void
  onError: (error: CircleRecorderError) => void
  onQuickTap: (press: Event) => void
}

export const longestSec = 60
/**
 * Anything shorter is dropped without an error: 699 ms goes, 700 ms is sent.
 */
const shortestMs = 700
/**
 * The side in pixels while the circle can't be measured. On a screen 360 wide it then starts at x
 * = (360 - 252) / 2 = 54.
 */
const usualSize = 252
/** An overlay that waits longer for its camera to go off would lock its user in. */
const longestClosingMs = 3000

type CircleFile = Awaited<ReturnType<typeof CameraRecorder.stopRecording>>

/**
 * Lets the catch in `start` tell a refusal, which is reported as such and not logged, from a real
 * failure.
 */
class CameraDenied extends Error {}
const ignore = () => {}

export function useCircleRecorder({ onSend, onError, onQuickTap }: Options) {
  const hold = useHoldToRecord({
    // An open overlay blocks new presses, also while the camera is going off. `isOpen` is declared
    // further down, which works because this runs only on a press.
    isDisabled: () => isOpen.value || isRefusedForCall(),
    start: () => void start(),
    finish: (send) => void finish(send),
    quickTap: onQuickTap,
  })
  const isOpen = ref(false)
  const isRecording = ref(false)
  /** The camera is going off; nothing can be decided any more. */
  const isClosing = ref(false)
  const elapsedSec = ref(0)
  const facing = ref<CameraFacing>('user')
  const circle = shallowRef<HTMLElement | null>(null)
  const zoom = useCircleZoom(() => isRecording.value)

  /** Changes with everything that ends a recording. */
  let turn = Symbol()
  let stopListening: (() => void)[] = []

  /** Nothing that was begun counts any more; the overlay stays until the camera is off. */
  function end(): void {
    turn = Symbol()
    for (const stop of stopListening) stop()
    stopListening = []
    zoom.forget()
    isRecording.value = false
    hold.reset()
  }

  async function closeAfter(off: Promise<unknown>): Promise<void> {
    isClosing.value = true
    await waitAtMost(longestClosingMs, off)
    isClosing.value = isOpen.value = false
    elapsedSec.value = 0
  }

  function area(): CameraArea {
    // There is no box before the overlay is rendered, and no width while it isn't laid out; both
    // use the middle of the screen.
    const box = circle.value?.getBoundingClientRect()
    if (!box?.width)
      return {
        x: Math.round((innerWidth - usualSize) / 2),
        y: Math.round((innerHeight - usualSize) / 2),
        size: usualSize,
      }
    return { x: Math.round(box.left), y: Math.round(box.top), size: Math.round(box.width) }
  }
  const follow = () => void CameraRecorder.updatePreviewPosition(area()).catch(ignore)

  function listen(): void {
    // Called before the preview starts, so nothing the camera says is missed. `end` removes all of
    // it together.
    addEventListener('resize', follow)
    stopListening = [
      () => removeEventListener('resize', follow),
      listenTo(() =>
        CameraRecorder.addListener('timerTick', ({ seconds }) => {
          elapsedSec.value = seconds
          // The camera may also report `maxDurationReached`. Whichever comes second finds
          // `isClosing` set and does nothing, so the video is sent once.
          if (seconds >= longestSec) void finish(true)
        }),
      ),
      listenTo(() => CameraRecorder.addListener('maxDurationReached', () => void finish(true))),
      listenTo(() =>
        CameraRecorder.addListener('zoomChanged', ({ zoom: now, max }) => zoom.changed(now, max)),
      ),
      listenTo(() =>
        CameraRecorder.addListener('error', ({ message }) => {
          // While the camera goes off, `finish` reports failures itself.
          if (isClosing.value) return
          console.error('[useCircleRecorder] native error:', message)
          void finish(false)
          onError('circle_failed')
        }),
      ),
    ]
  }

  async function start(): Promise<void> {
    voicePlaybackStore.pause() // or it would be heard in the recording
    const mine = (turn = Symbol())
    hideKeyboard()
    // Has to be set before the first await: `finish` ignores a closed overlay, so a release during
    // the permission question would otherwise be lost.
    isOpen.value = true
    zoom.changed(1, 1)
    try {
      // The circle must be in the page before `area` measures it.
      await nextTick()
      const { camera, microphone } = await CameraRecorder.requestPermissions()
      if (turn !== mine) return
      if (camera !== 'granted' || microphone !== 'granted') throw new CameraDenied()
      listen()
      await inTurn(async () => {
        // The turn is checked before each step, since each one can outlast the finger. Let go
        // during the preview, and no recording begins and the last check turns the camera off.
        if (turn === mine) await CameraRecorder.startPreview({ ...area(), facing: facing.value })
        if (turn === mine) await CameraRecorder.startRecording()
        if (turn !== mine) await turnOff() // a slow camera comes on after its turn is over
      })
      if (turn !== mine) return
      isRecording.value = true
      triggerHaptic('light')
    } catch (error) {
      if (turn !== mine) return
      if (!(error instanceof CameraDenied)) console.error('[useCircleRecorder] start failed:', error)
      // Also turns off a camera that came on halfway, for instance when the preview works and the
      // recording fails.
      void finish(false)
      onError(error instanceof CameraDenied ? 'permission_denied' : 'circle_failed')
    }
  }

  async function finish(send: boolean): Promise<void> {
    // Makes a second call harmless, whether from leaving, an interruption or the time limit. What
    // was decided first stands.
    if (!isOpen.value || isClosing.value) return
    // Must be read before `end` clears `isRecording`. Letting go while the camera is still coming
    // on gives false, so there is nothing to send and it is only turned off.
    const isSent = send && isRecording.value
    // Taken before anything is awaited, so it belongs to the user who made the video.
    const holds = holdSession()
    end()
    // A camera that is still being turned on goes off in the next turn.
    const stopped = inTurn<CircleFile | void>(isSent ? stopRecording : turnOff)
    // Runs beside the rest: the overlay waits for the camera, not for the file to be read, and a
    // camera slower than 3 seconds can still deliver its video afterwards.
    void closeAfter(stopped)
    try {
      const video = await stopped
      // `turnOff` returns nothing, so a dropped recording ends here.
      if (!video || video.durationMs < shortestMs || !video.fileSize) return
      const blob = await readRecordedVideo(video.filePath)
      const durationSec = Math.max(1, Math.round(video.durationMs / 1000))
      if (holds()) onSend({ blob, durationSec, localUrl: nativeFileAddress(video.filePath) })
    } catch (error) {
      console.error('[useCircleRecorder] finalize failed:', error)
      onError('circle_failed')
    }
  }
  // Drops a recording that is still held or locked. One already let go is closing and goes out all
  // the same.
  onScopeDispose(() => void finish(false))
  whenInterrupted(() => void finish(false))

  async function switchCamera(): Promise<void> {
    if (!isRecording.value) return
    try {
      // The camera's answer counts, not the request, and anything but 'environment' is taken as
      // 'user'. The next recording starts with the same side.
      facing.value = (await CameraRecorder.switchCamera()).facing === 'environment' ? 'environment' : 'user'
      triggerHaptic('light')
    } catch (error) {
      console.error('[useCircleRecorder] switchCamera failed:', error)
    }
  }

  return {
    hold,
    zoom,
    circle,
    isOpen,
    isRecording,
    isClosing,
    elapsedLabel: computed(() => formatPlaybackTime(elapsedSec.value)),
    /** The camera's picture lies where the circle is. */
    follow: (): void => void requestAnimationFrame(follow),
    switchCamera,
    send: (): void => void finish(true),
    discard: (): void => void finish(false),
  }
}

/** Whatever it is doing. */
async function turnOff(): Promise<void> {
  // Each step ignores its own failure, so the preview is stopped even when there was no recording
  // to discard.
  await CameraRecorder.discardRecording().catch(ignore)
  await CameraRecorder.stopPreview().catch(ignore)
}

async function stopRecording(): Promise<CircleFile> {
  try {
    const video = await CameraRecorder.stopRecording()
    // A preview that fails to stop must not cost the video that is already there.
    await CameraRecorder.stopPreview().catch(ignore)
    return video
  } catch (error) {
    await turnOff()
    throw error
  }
}

export type CircleRecorder = ReturnType<typeof useCircleRecorder>
