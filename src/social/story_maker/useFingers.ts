// The fingers, or the mouse, that hold something on the screen, wherever they go. What they do between two frames is told
// once.
import { onScopeDispose } from 'vue'

export interface Finger {
  x: number
  y: number
  isMouse: boolean
}

interface Options {
  /** One came or left. */
  changed: (fingers: readonly Finger[]) => void
  moved: (fingers: readonly Finger[]) => void
}

export function useFingers({ changed, moved }: Options) {
  const fingers = new Map<number, Finger>()
  let frame = 0
  let stopListening = () => {}

  function tellMove() {
    cancelAnimationFrame(frame)
    if (frame) moved([...fingers.values()])
    frame = 0
  }

  function move({ pointerId, clientX, clientY }: PointerEvent) {
    const finger = fingers.get(pointerId)
    if (!finger) return
    finger.x = clientX
    finger.y = clientY
    frame ||= requestAnimationFrame(tellMove)
  }

  function leave({ pointerId }: PointerEvent) {
    if (!fingers.has(pointerId)) return
    tellMove()
    fingers.delete(pointerId)
    if (!fingers.size) stopListening()
    changed([...fingers.values()])
  }

  function listen() {
    const listening = new AbortController()
    const { signal } = listening
    document.addEventListener('pointermove', move, { signal })
    document.addEventListener('pointerup', leave, { signal })
    document.addEventListener('pointercancel', leave, { signal })
    stopListening = () => listening.abort()
  }

  function forget() {
    cancelAnimationFrame(frame)
    frame = 0
    stopListening()
    if (!fingers.size) return
    fingers.clear()
    changed([])
  }
  onScopeDispose(forget)

  return {
    hold({ pointerId, pointerType, clientX: x, clientY: y, button }: PointerEvent) {
      const isMouse = pointerType === 'mouse'
      if (isMouse && (button !== 0 || fingers.size)) return
      tellMove()
      if (!fingers.size) listen()
      fingers.set(pointerId, { x, y, isMouse })
      changed([...fingers.values()])
    },
    isHeld: () => fingers.size > 0,
    forget,
  }
}

/** The middle between two fingers, their distance and, in radians, the angle of the line between them. */
export function gripOf([first, second = first]: readonly Finger[]) {
  const { x, y } = first!
  const [dx, dy] = [second!.x - x, second!.y - y]
  return {
    x: x + dx / 2,
    y: y + dy / 2,
    distance: Math.max(1, Math.hypot(dx, dy)),
    angle: Math.atan2(dy, dx),
  }
}
