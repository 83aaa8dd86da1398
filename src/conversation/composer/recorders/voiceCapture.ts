// Takes up one voice note, with whatever this device records. What is started must be stopped or cancelled.
import { inTurn } from '@/core/platform/deviceTurns'
import { readNativeFile } from '@/core/platform/files'
import { listenTo } from '@/core/platform/listener'
import { hasNativeVoiceRecorder, NativeVoiceRecorder } from '@/core/platform/voiceRecorder'
import { computeWaveformPeaks, encodeWaveformPeaks, flatWaveformPeaks } from '@/messages/waveform'
import { measureVoice } from './voiceMeter'

export interface VoiceRecording {
  blob: Blob
  durationSec: number
  waveformPeaks: string
}

/**
 * Belongs to whoever called startVoiceCapture. Until one of the two is called, the microphone
 * stays on.
 */
export interface VoiceCapture {
  stop: () => Promise<VoiceRecording>
  cancel: () => void
}

/**
 * Keeps a refusal apart from other failures: useVoiceRecorder reports it as 'mic_denied' and does
 * not log it.
 */
export class MicrophoneDenied extends Error {}

/**
 * A floor for the length that is told, not a test: 90 ms are told as 0.15 s, which
 * useVoiceRecorder still drops as shorter than its own 0.7 s.
 */
const shortestSec = 0.15
const bitsPerSecond = 48_000
/**
 * In order of preference. When none is supported, find answers undefined and the browser picks its
 * own format.
 */
const formats = ['audio/mp4', 'audio/webm;codecs=opus', 'audio/webm', 'audio/ogg']

/** How loud it is, from 0 to 1, many times a second */
type Tell = (level: number) => void

/** Answers nothing, with the microphone off, when it is no longer wanted by the time it is there. */
export const startVoiceCapture = (tell: Tell, isWanted: () => boolean): Promise<VoiceCapture | null> =>
  hasNativeVoiceRecorder() ? captureNatively(tell, isWanted) : captureInPage(tell, isWanted)

const cancelNatively = () => NativeVoiceRecorder.cancelRecording().catch(() => {})

async function captureNatively(tell: Tell, isWanted: () => boolean): Promise<VoiceCapture | null> {
  const permissions = await NativeVoiceRecorder.requestPermissions().catch(() => null)
  if (permissions?.microphone !== 'granted') throw new MicrophoneDenied()
  // Asked inside the turn, since the finger may have let go during the permission question or the
  // wait.
  return inTurn(async () => (isWanted() ? recordNatively(tell, isWanted) : null))
}

async function recordNatively(tell: Tell, isWanted: () => boolean): Promise<VoiceCapture | null> {
  const levels: number[] = []
  // Listens before the recording starts, so that its first levels are not missed.
  const stopListening = listenTo(() =>
    NativeVoiceRecorder.addListener('amplitudeTick', ({ level }) => {
      const measured = Math.min(1, Math.max(0, level))
      levels.push(measured)
      tell(measured)
    }),
  )
  try {
    await NativeVoiceRecorder.startRecording()
  } catch (error) {
    // Nobody gets a VoiceCapture from a failed start, so the listener has to be removed here.
    stopListening()
    throw error
  }
  // Let go while the recorder was starting. This already runs within a turn, so the cancelling
  // takes none of its own.
  if (!isWanted()) {
    stopListening()
    await cancelNatively()
    return null
  }
  return {
    async stop() {
      stopListening()
      const { filePath, mimeType, durationMs } = await inTurn(stopNatively)
      const file = await readNativeFile(filePath)
      return {
        blob: file.type ? file : new Blob([file], { type: mimeType ?? 'audio/mp4' }),
        durationSec: Math.max(shortestSec, durationMs / 1000),
        waveformPeaks: levels.length ? encodeWaveformPeaks(levels) : flatWaveformPeaks(),
      }
    },
    cancel() {
      stopListening()
      // Not awaited: the row can go at once. A failure is swallowed in cancelNatively.
      void inTurn(cancelNatively)
    },
  }
}

async function stopNatively() {
  try {
    return await NativeVoiceRecorder.stopRecording()
  } catch (error) {
    await cancelNatively() // or it might go on listening
    throw error
  }
}

async function captureInPage(tell: Tell, isWanted: () => boolean): Promise<VoiceCapture | null> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch((error: unknown) => {
    throw (error as Error).name === 'NotAllowedError' ? new MicrophoneDenied() : error
  })
  const release = () => stream.getTracks().forEach((track) => track.stop())
  // getUserMedia cannot be called back, so a stream that comes too late is turned off here.
  if (!isWanted()) {
    release()
    return null
  }
  try {
    const mimeType = formats.find((format) => MediaRecorder.isTypeSupported(format))
    const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: bitsPerSecond })
    const chunks: Blob[] = []
    recorder.ondataavailable = ({ data }) => void (data.size && chunks.push(data))
    // Hands over data every 220 ms, so what was said is in chunks even if the microphone is taken
    // away later.
    recorder.start(220)
    const startedAt = performance.now()
    const stopMeter = measureVoice(stream, tell)
    return {
      async stop() {
        // Taken first, or the wait for the recorder would count as speech.
        const seconds = (performance.now() - startedAt) / 1000
        stopMeter()
        // Set before stop() is called. The last data comes ahead of the stop event, so chunks are
        // complete once this resolves.
        const stopped = new Promise((resolve) => (recorder.onstop = resolve))
        if (recorder.state !== 'inactive') recorder.stop()
        else recorder.onstop?.(new Event('stop')) // the phone took the microphone away
        await stopped
        release()
        const blob = new Blob(chunks, { type: recorder.mimeType || 'audio/webm' })
        // The peaks come from the finished sound, not from the levels told on the way. If that
        // fails, a flat line is sent instead of losing the note.
        const waveformPeaks = await computeWaveformPeaks(blob).catch(flatWaveformPeaks)
        return { blob, durationSec: Math.max(shortestSec, seconds), waveformPeaks }
      },
      cancel() {
        stopMeter()
        if (recorder.state !== 'inactive') recorder.stop()
        release()
      },
    }
  } catch (error) {
    // A recorder that cannot be made or started would otherwise leave the microphone on.
    release()
    throw error
  }
}
