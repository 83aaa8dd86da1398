/*
 * Hands notes to the native player and passes its events on as `OutputEvents`, with milliseconds
 * turned into seconds. A failed `start` reaches the caller, while failures of the other calls are
 * swallowed.
 */
import { base64Of } from '@/core/platform/base64'
import { listenTo } from '@/core/platform/listener'
import { NativeVoice } from '@/core/platform/nativeVoice'
import { isBlobUrl } from '../mediaSources'
import type { Output, OutputEvents, PlayableSource } from './output'

/** Plays voice notes through the phone's own player. */
export function nativeOutput(events: OutputEvents): Output {
  listenTo(() => NativeVoice.addListener('stateChanged', ({ state }) => events.changed(state)))
  listenTo(() => NativeVoice.addListener('ended', events.ended))
  listenTo(() =>
    NativeVoice.addListener('progress', ({ positionMs, durationMs }) => {
      // Progress without a duration is dropped; 1500 of 6000 ms is told as 1.5 of 6 seconds.
      if (durationMs > 0) events.moved(positionMs / 1000, durationMs / 1000)
    }),
  )
  /** What became of it is told by the events. */
  const ask = (call: Promise<void>) => void call.catch(() => {})

  // The source last asked for, compared by reference, so that starting the same address again
  // counts as new.
  let started: PlayableSource | null = null

  return {
    async start(source, rate) {
      started = source
      const { address, mimeType, senderName } = source
      const label = { mimeType, rate, senderName: senderName || undefined }
      // A blob address means something only inside the page, so such a recording is read here and
      // handed over as base64.
      if (!isBlobUrl(address)) return NativeVoice.playFile({ filePath: address, ...label })
      const recording = await (await fetch(address)).blob()
      const base64 = await base64Of(recording)
      // Another note may have been started while this one was read.
      if (started === source) await NativeVoice.play({ base64, ...label })
    },
    pause: () => ask(NativeVoice.pause()),
    resume: () => ask(NativeVoice.resume()),
    stop() {
      // Keeps a recording that is still being read from sounding after the stop.
      started = null
      ask(NativeVoice.stop())
    },
    seek: (seconds, playAfter) =>
      ask(NativeVoice.seek({ positionMs: Math.round(seconds * 1000), playAfter })),
    setRate: (rate) => ask(NativeVoice.setRate({ rate })),
  }
}
