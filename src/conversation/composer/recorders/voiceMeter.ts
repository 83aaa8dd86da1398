/**
 * Measures a stream's loudness for as long as animation frames run, and tells it on each fourth
 * one: at 60 frames a second, 15 times.
 */
const barEveryFrames = 4

/** Tells how loud it is, from 0 to 1, about fifteen times a second. Answers how to stop. */
export function measureVoice(stream: MediaStream, tell: (level: number) => void): () => void {
  let context: AudioContext
  let frame = 0
  let count = 0
  try {
    context = new AudioContext()
    const analyser = context.createAnalyser()
    Object.assign(analyser, { fftSize: 512, smoothingTimeConstant: 0.72 })
    context.createMediaStreamSource(stream).connect(analyser)
    const volumes = new Uint8Array(analyser.frequencyBinCount)
    const read = () => {
      frame = requestAnimationFrame(read)
      if ((count += 1) % barEveryFrames) return
      analyser.getByteFrequencyData(volumes)
      // The loudest frequency band counts, not the average. Bytes end at 255, so 51 is told as
      // 0.2.
      tell(Math.max(...volumes) / 255)
    }
    read()
  } catch (error) {
    console.warn('[useVoiceMeter] attach failed', error)
    // Without a meter the recording goes on, only without levels.
    return () => {}
  }
  return () => {
    cancelAnimationFrame(frame)
    context.close().catch(() => {})
  }
}
