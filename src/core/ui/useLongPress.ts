import { onScopeDispose } from 'vue'

/** A list that moves by itself tells so with each frame. */
const movingMs = 100
let movedAt = -Infinity
addEventListener('scroll', () => (movedAt = performance.now()), { capture: true, passive: true })

/** Whoever catches a moving list means nothing in it, however long the finger rests. A busy page hears of it late. */
export const isCatching = ({ timeStamp }: Event): boolean => timeStamp - movedAt < movingMs

interface Options {
  onLongPress: () => void
  enabled: () => boolean
  thresholdMs?: number
  /** A finger that moves farther is scrolling. */
  thresholdPx?: number
}

export function useLongPress({ onLongPress, enabled, thresholdMs = 500, thresholdPx = 12 }: Options) {
  let stop: (() => void) | null = null
  const clearTimer = (): void => stop?.()
  onScopeDispose(clearTimer)

  function onTouchStart(event: TouchEvent): void {
    clearTimer()
    const { touches } = event
    const [touch] = touches
    if (touches.length !== 1 || !touch || !enabled() || isCatching(event)) return
    const { clientX, clientY } = touch

    const follow = ({ touches: [now] }: TouchEvent) => {
      const moved = now && Math.max(Math.abs(now.clientX - clientX), Math.abs(now.clientY - clientY))
      if (moved === undefined || moved > thresholdPx) clearTimer()
    }
    const timer = setTimeout(() => {
      clearTimer()
      onLongPress()
    }, thresholdMs)
    // On the window: the finger may leave the message, and the message may leave the list.
    const passive = { passive: true }
    addEventListener('touchmove', follow, passive)
    addEventListener('touchend', clearTimer, passive)
    addEventListener('touchcancel', clearTimer, passive)
    stop = () => {
      stop = null
      clearTimeout(timer)
      removeEventListener('touchmove', follow)
      removeEventListener('touchend', clearTimer)
      removeEventListener('touchcancel', clearTimer)
    }
  }

  return { onTouchStart }
}
