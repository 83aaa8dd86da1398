// What is heard until somebody answers. One loop is computed and then played by the browser's audio thread: the timers of a
// page that lies in the background come too late for a melody.

type Tone = 'incoming' | 'dialing'

interface Note {
  at: number
  hertz: number
  seconds: number
  /** Fades like a bell */
  rings?: boolean
}

const bell = (at: number, hertz: number): Note => ({ at, hertz, seconds: 1.2, rings: true })
const loops: Record<Tone, { seconds: number; volume: number; notes: Note[] }> = {
  incoming: {
    seconds: 3,
    volume: 0.3,
    notes: [bell(0, 587), bell(0.2, 740), bell(0.4, 880), bell(0.8, 740), bell(1, 880)],
  },
  dialing: { seconds: 5, volume: 0.08, notes: [{ at: 0, hertz: 425, seconds: 1 }] },
}
const edge = 0.012

function loudness({ seconds, rings }: Note, time: number): number {
  if (time < 0 || time > seconds) return 0
  const edges = Math.min(1, time / edge, (seconds - time) / edge)
  return edges * (rings ? Math.exp(-4 * time) : 1)
}

function compute(context: AudioContext, tone: Tone): AudioBuffer {
  const { seconds, volume, notes } = loops[tone]
  const rate = context.sampleRate
  const buffer = context.createBuffer(1, seconds * rate, rate)
  const samples = buffer.getChannelData(0)
  for (const note of notes) {
    const first = Math.floor(note.at * rate)
    const last = Math.min(samples.length, first + Math.ceil(note.seconds * rate))
    for (let index = first; index < last; index += 1) {
      const time = (index - first) / rate
      const wave = Math.sin(2 * Math.PI * note.hertz * time)
      samples[index]! += volume * loudness(note, time) * wave
    }
  }
  return buffer
}

// A call comes long after the last tap, and Safari lets only a context sound that was once used during a tap. So all rings
// share one, which the first tap prepares. Between them it sleeps, and keeps no sound device busy.
let context: AudioContext | undefined
let isRinging = false

function settle(): void {
  try {
    context ??= new AudioContext()
  } catch {
    return // no sound device
  }
  const change = isRinging ? context.resume() : context.suspend()
  change.catch(() => {})
}
// Other browsers remember a tap for the whole page; there the first context would only hold it up.
if (navigator.vendor.startsWith('Apple')) addEventListener('click', settle, { capture: true, once: true })

function play(context: AudioContext, tone: Tone): AudioBufferSourceNode {
  const source = context.createBufferSource()
  source.buffer = compute(context, tone)
  source.loop = true
  source.connect(context.destination)
  source.start()
  return source
}

/** Answers how to end it. A page that nobody has touched yet is not allowed to make a sound. */
export function playRingTone(tone: Tone): () => void {
  isRinging = true
  settle()
  const source = context && play(context, tone)
  return () => {
    source?.stop()
    isRinging = false
    settle()
  }
}
