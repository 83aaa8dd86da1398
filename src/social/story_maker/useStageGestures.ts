// Moves what the mode is about: the photo with two fingers, the photo above it with one or two, a text with one. At a desk
// the mouse drags each of them, its wheel and the keys do the rest.
import { readonly, ref, watch } from 'vue'
import { movableOf, type Movable, type Place } from './stage'
import type { Size, StoryEditorMode, StoryEdits } from './storyEdits'
import { gripOf, useFingers, type Finger } from './useFingers'

interface Stage {
  size: () => Size
  edits: () => StoryEdits
  mode: () => StoryEditorMode
  activeTextId: () => string | null
}

const keyStep = 0.02
const keyGrowth = 1.05
const steps: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

export function useStageGestures({ size, edits, mode, activeTextId }: Stage) {
  const movable = (textId = activeTextId()) => movableOf(edits(), mode(), textId)
  const isMoving = ref(false)
  let heldTextId: string | null = null

  let start: { movable: Movable; grip: ReturnType<typeof gripOf> } | null = null
  /** An angle starts over after half a turn, the photo does not. */
  let turn = 0
  let lastAngle = 0

  /** One finger alone does not move the photo: it would with every touch. */
  const isEnough = (fingers: readonly Finger[]) =>
    fingers.length === 1
      ? mode() !== 'view' || fingers[0]!.isMouse
      : fingers.length === 2 && mode() !== 'text'

  const fingers = useFingers({
    changed(now) {
      const subject = isEnough(now) ? movable(heldTextId) : null
      start = subject && { movable: subject, grip: gripOf(now) }
      isMoving.value = start !== null
      turn = 0
      lastAngle = start?.grip.angle ?? 0
    },
    moved(now) {
      if (!start) return
      const { place, put } = start.movable
      const { x, y, distance, angle } = gripOf(now)
      const by = angle - lastAngle
      turn += Math.atan2(Math.sin(by), Math.cos(by))
      lastAngle = angle
      put({
        x: place.x + (x - start.grip.x) / size().width,
        y: place.y + (y - start.grip.y) / size().height,
        size: (place.size * distance) / start.grip.distance,
        turn: place.turn + (turn * 180) / Math.PI,
      })
    },
  })
  watch([mode, edits], fingers.forget)

  function change(to: (place: Place) => Partial<Place>): void {
    const subject = movable()
    subject?.put({ ...subject.place, ...to(subject.place) })
  }
  const grow = (factor: number) => change((place) => ({ size: place.size * factor }))

  return {
    isMoving: readonly(isMoving),
    isHeld: fingers.isHeld,
    hold(event: PointerEvent, textId: string | null = null): void {
      heldTextId = textId
      fingers.hold(event)
    },

    wheel(event: WheelEvent): void {
      // Two fingers on a touchpad arrive as a wheel with the control key, in much smaller steps.
      grow(Math.exp(-event.deltaY / (event.ctrlKey ? 100 : 400)))
    },

    key(event: KeyboardEvent): void {
      const step = steps[event.key]
      if (step) change(({ x, y }) => ({ x: x + step[0] * keyStep, y: y + step[1] * keyStep }))
      else if (event.key === '+' || event.key === '=') grow(keyGrowth)
      else if (event.key === '-') grow(1 / keyGrowth)
      else return
      event.preventDefault()
    },
  }
}
