// Voice notes of the seeded people: a friendly mumble, syllable by syllable, made when somebody plays it.
const rate = 8000
const syllable = 0.19 // seconds

/** A number from 0 to 1 that only depends on the given one. */
const chance = (seed: number) => Math.abs(Math.sin(seed * 127.1) * 43758.5453) % 1

/** How loud the voice is at a moment, 0 to 1: words of a few syllables with short pauses between them. */
function loudness(seconds: number): number {
  const index = Math.floor(seconds / syllable)
  const pause = chance(index) < 0.18 || index % 17 === 16
  return pause
    ? 0.02
    : (0.45 + 0.55 * chance(index + 0.5)) * Math.sin((Math.PI * (seconds % syllable)) / syllable)
}

/** The waveform as the client reads it: 40 bars of one byte each, in base64. */
export function voicePeaks(length: number): string {
  const bars = Array.from({ length: 40 }, (_, bar) => {
    const middles = [0.2, 0.5, 0.8].map((place) => loudness(((bar + place) / 40) * length))
    return Math.round(255 * Math.max(...middles))
  })
  return Buffer.from(bars).toString('base64')
}

function sample(seconds: number): number {
  const index = Math.floor(seconds / syllable)
  const pitch = 118 + 34 * chance(index + 0.2)
  // Two strong bands among the overtones make the ear hear a vowel.
  const [low, high] = [320 + 420 * chance(index + 0.3), 900 + 1300 * chance(index + 0.4)]
  let sum = 0
  for (let tone = 1; tone * pitch < 3400; tone += 1) {
    const frequency = tone * pitch
    const weight =
      Math.exp(-(((frequency - low) / 130) ** 2)) + 0.5 * Math.exp(-(((frequency - high) / 170) ** 2))
    if (weight > 0.02) sum += weight * Math.sin(2 * Math.PI * frequency * (seconds % syllable))
  }
  return sum * loudness(seconds) * 0.22
}

export function voiceWav(length: number): Buffer {
  const count = Math.round(length * rate)
  const file = Buffer.alloc(44 + count * 2)
  file.write('RIFF', 0)
  file.writeUInt32LE(36 + count * 2, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20) // plain samples
  file.writeUInt16LE(1, 22) // one channel
  file.writeUInt32LE(rate, 24)
  file.writeUInt32LE(rate * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(count * 2, 40)
  for (let at = 0; at < count; at += 1)
    file.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample(at / rate))) * 32000), 44 + at * 2)
  return file
}
