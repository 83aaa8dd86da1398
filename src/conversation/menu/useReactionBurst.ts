// A reaction that was just given flies from the finger to the middle of the window and bursts there. The particles belong
// to no screen: a chat that closes does not cut them off.
import { shallowRef } from 'vue'

export interface FlyingReaction {
  id: number
  emojiKey: string
  /** Where it starts, in px from the middle of the window */
  sx: number
  sy: number
}

export interface Spark {
  id: number
  emojiKey: string
  /** Where it starts, in px */
  cx: number
  cy: number
  /** In degrees */
  angle: number
  /** In px */
  distance: number
  size: number
  /** In seconds */
  duration: number
  delay: number
}

export const mainParticles = shallowRef<FlyingReaction[]>([])
export const sparkParticles = shallowRef<Spark[]>([])

const sparksAfterMs = 780
const flightEndsAfterMs = 1080
const sparkCount = 10

let lastId = 0

export function spawnReactionBurst(x: number, y: number, emojiKey: string): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const flying = { id: ++lastId, emojiKey, sx: x - innerWidth / 2, sy: y - innerHeight / 2 }
  mainParticles.value = [...mainParticles.value, flying]
  setTimeout(() => {
    mainParticles.value = mainParticles.value.filter((one) => one !== flying)
  }, flightEndsAfterMs)
  setTimeout(() => spawnSparks(emojiKey), sparksAfterMs)
}

function spawnSparks(emojiKey: string): void {
  const sparks = Array.from({ length: sparkCount }, (_, index) => ({
    id: ++lastId,
    emojiKey,
    cx: innerWidth / 2,
    cy: innerHeight / 2,
    angle: (360 / sparkCount) * index + (Math.random() - 0.5) * 20,
    distance: 80 + Math.random() * 80,
    size: 20 + Math.random() * 12,
    duration: 0.55 + Math.random() * 0.25,
    delay: Math.random() * 0.08,
  }))
  sparkParticles.value = [...sparkParticles.value, ...sparks]
  const longestMs = Math.max(...sparks.map(({ duration, delay }) => duration + delay)) * 1000
  setTimeout(() => {
    sparkParticles.value = sparkParticles.value.filter((one) => !sparks.includes(one))
  }, longestMs + 100)
}
