// Voice notes, from the first press to the finished recording. The microphone is on only while the row that says so is
// shown: whoever lets go or leaves while it is still being turned on turns it off again. What was said by then waits in its
// chat.
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { triggerHaptic } from '@/core/haptics'
import { isRefusedForCall, whenInterrupted } from '@/core/onCall'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { maxVoiceBytes } from '@/messages/messageRules'
import { voicePlaybackStore } from '@/messages/voicePlaybackStore'
import { bucketPeaks, formatPlaybackTime } from '@/messages/waveform'
import { useHoldToRecord } from './useHoldToRecord'
import { MicrophoneDenied, startVoiceCapture, type VoiceCapture, type VoiceRecording } from './voiceCapture'

export type VoiceRecorderError = 'mic_denied' | 'record_failed' | 'too_large'

interface Options {
  conversationId: number
  /** May come after the calling component is gone: whoever lets go has sent it. */
  onSend: (recording: VoiceRecording) => void
  onError: (error: VoiceRecorderError) => void
  onQuickTap: (press: Event) => void
}

const shortestSec = 0.7
const barCount = 40
const longestTrack = 400
const quietest = 0.2
const tickMs = 80

interface Note {
  recording: Promise<VoiceRecording>
  seconds: number
  track: number[]
}

/** Paused notes of chats that were left, for as long as the page lives */
const left = new Map<number, Note>()
onUserDataReset(() => left.clear())

export function useVoiceRecorder({ conversationId, onSend, onError, onQuickTap }: Options) {
  const hold = useHoldToRecord({
    isDisabled: () => isShown.value || isRefusedForCall(),
    start: () => void start(),
    finish: (send) => void (send ? stopAndSend() : discard()),
    quickTap: onQuickTap,
  })
  const isCapturing = ref(false)
  /** A recording that was paused; it can be sent or discarded. */
  const preview = shallowRef<VoiceRecording | null>(null)
  const isShown = computed(() => isCapturing.value || preview.value !== null)
  const elapsedSec = ref(0)
  const levels = shallowRef<number[]>([])
  /** Only grows, or all bars would jump when a loud word has left the track. */
  const loudest = ref(quietest)

  const holds = holdSession()
  /** Changes with everything that ends a recording: what was started for an earlier one is dropped. */
  let turn = Symbol()
  let capture: VoiceCapture | null = null
  /** A recording that was paused, from the first moment: the phone needs a while to write it. */
  let paused: Promise<VoiceRecording> | null = null
  let clock: ReturnType<typeof setInterval> | undefined

  function rest(): void {
    turn = Symbol()
    capture = paused = null
    clearInterval(clock)
    isCapturing.value = false
    preview.value = null
    elapsedSec.value = 0
    levels.value = []
    loudest.value = quietest
    hold.reset()
  }

  async function start(): Promise<void> {
    voicePlaybackStore.pause() // or it would be heard in the recording
    const mine = (turn = Symbol())
    try {
      const started = await startVoiceCapture(
        (level) => {
          if (turn !== mine) return
          levels.value = [...levels.value.slice(1 - longestTrack), level]
          loudest.value = Math.max(loudest.value, level)
        },
        () => turn === mine,
      )
      if (!started) return
      capture = started
      isCapturing.value = true
      triggerHaptic('medium')
      const startedAt = performance.now()
      clock = setInterval(() => (elapsedSec.value = (performance.now() - startedAt) / 1000), tickMs)
    } catch (error) {
      if (turn !== mine) return
      rest()
      if (!(error instanceof MicrophoneDenied)) console.error('[useVoiceRecorder] start failed:', error)
      onError(error instanceof MicrophoneDenied ? 'mic_denied' : 'record_failed')
    }
  }

  function discard(): void {
    capture?.cancel()
    rest()
  }

  function deliver(recording: VoiceRecording): void {
    if (!recording.blob.size || recording.durationSec < shortestSec) return
    if (recording.blob.size > maxVoiceBytes) onError('too_large')
    else onSend(recording)
  }

  async function stopAndSend(): Promise<void> {
    const stopped = paused ?? capture?.stop()
    rest()
    try {
      const recording = await stopped
      if (recording && holds()) deliver(recording)
    } catch (error) {
      console.error('[useVoiceRecorder] stop failed:', error)
      onError('record_failed')
    }
  }

  async function pause(): Promise<void> {
    if (!capture) return
    const stopped = capture.stop()
    capture = null
    clearInterval(clock)
    await keep(stopped)
  }

  async function keep(stopped: Promise<VoiceRecording>): Promise<void> {
    const mine = turn
    paused = stopped
    try {
      const recording = await stopped
      if (turn !== mine) return
      if (!recording.blob.size) return rest()
      preview.value = recording
      isCapturing.value = false
    } catch (error) {
      if (turn !== mine) return
      console.error('[useVoiceRecorder] pause failed:', error)
      rest()
    }
  }

  /** Nobody sees the row any more; what was said so far waits in it. */
  function interrupt(): void {
    if (capture) {
      hold.goOnWithoutFinger()
      void pause()
    } else if (!paused) rest()
  }
  whenInterrupted(interrupt)

  onScopeDispose(() => {
    interrupt()
    const [seconds, track] = [elapsedSec.value, levels.value]
    if (paused && holds()) left.set(conversationId, { recording: paused, seconds, track })
    rest()
  })
  const note = left.get(conversationId)
  if (note) {
    left.delete(conversationId)
    hold.goOnWithoutFinger()
    isCapturing.value = true
    elapsedSec.value = note.seconds
    levels.value = note.track
    loudest.value = Math.max(quietest, ...note.track)
    void keep(note.recording)
  }

  return {
    hold,
    isShown,
    isCapturing,
    preview,
    elapsedLabel: computed(() => formatPlaybackTime(elapsedSec.value)),
    /** How loud it is now, from 0 to 1 */
    loudness: computed(() => levels.value.at(-1) ?? 0),
    /** What was said so far, from 0 to 1; a quiet voice is drawn as one. */
    bars: computed(() => {
      const heard = bucketPeaks(levels.value, Math.min(barCount, levels.value.length))
      return [
        ...Array<number>(barCount - heard.length).fill(0),
        ...heard.map((level) => level / loudest.value),
      ]
    }),
    canSend: computed(() => !preview.value || preview.value.durationSec >= shortestSec),
    send: (): void => void stopAndSend(),
    discard,
    pause,
  }
}

export type VoiceRecorder = ReturnType<typeof useVoiceRecorder>
