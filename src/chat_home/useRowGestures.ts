// What a finger or a mouse does to a row of the chat list: tap, hold, or swipe to the left.
import { onScopeDispose, readonly, ref } from 'vue'
import { isCatching } from '@/core/ui/useLongPress'

export const longestSwipePx = 128
export const swipeThresholdPx = 96
const holdMs = 500
/** A finger that holds still trembles a little. */
const stillPx = 10
/** So far a finger must go before it is clear whether it swipes the row or scrolls the list. */
const directionPx = 12

interface Answers {
  /** On this part of the row */
  tap: (target: EventTarget | null) => void
  /** At the place in the window where the finger came down; without it nothing is held. */
  hold?: (x: number, y: number) => void
  canSwipe: () => boolean
  swiped: () => void
}

export function useRowGestures({ tap, hold, canSwipe, swiped }: Answers) {
  /** How far the row has been moved: 0, or less */
  const offset = ref(0)
  let start: PointerEvent | null = null
  let direction: 'unknown' | 'swipe' | 'scroll' = 'unknown'
  /** The click that follows this press belongs to a gesture. */
  let isSpent = false
  /** It has only stopped the list. */
  let isCatch = false
  let holdTimer: ReturnType<typeof setTimeout> | undefined

  function holdAt(x: number, y: number) {
    end()
    if (isSpent) return
    isSpent = true
    if (!isCatch) hold?.(x, y)
  }

  function end() {
    clearTimeout(holdTimer)
    start = null
    offset.value = 0
  }
  onScopeDispose(end)

  /** A key means what it does now, whatever became of the press before it. */
  const onKeydown = () => void (isSpent = isCatch = false)

  function onPointerdown(event: PointerEvent) {
    if (!event.isPrimary) return
    isSpent = false
    isCatch = event.pointerType !== 'mouse' && isCatching(event)
    if (event.button !== 0) return
    const { clientX, clientY, pointerType } = event
    start = event
    direction = 'unknown'
    if (hold && pointerType !== 'mouse') holdTimer = setTimeout(holdAt, holdMs, clientX, clientY)
  }

  function onPointermove(event: PointerEvent) {
    if (event.pointerId !== start?.pointerId) return
    const [x, y] = [event.clientX - start.clientX, event.clientY - start.clientY]
    if (Math.hypot(x, y) > stillPx) clearTimeout(holdTimer)
    if (direction === 'unknown' && Math.max(Math.abs(x), Math.abs(y)) > directionPx) {
      direction = canSwipe() && Math.abs(x) > Math.abs(y) ? 'swipe' : 'scroll'
      isSpent = direction === 'swipe'
      // A mouse may leave the row on its way.
      if (isSpent && event.currentTarget instanceof Element)
        event.currentTarget.setPointerCapture(event.pointerId)
    }
    if (direction === 'swipe') offset.value = Math.min(0, Math.max(-longestSwipePx, x))
  }

  function onPointerup(event: PointerEvent) {
    if (event.pointerId !== start?.pointerId) return
    const isFarEnough = -offset.value >= swipeThresholdPx
    end()
    if (isFarEnough) swiped()
  }

  /** What has opened under the finger would take the click that the browser makes of its touch. */
  function onTouchend(event: TouchEvent) {
    if (isSpent && event.cancelable) event.preventDefault()
  }

  function onClick({ detail, target }: MouseEvent) {
    // The keyboard's click has no press of its own before it.
    if (!isSpent || detail === 0) tap(target)
  }

  function onContextmenu(event: MouseEvent) {
    if (!hold) return
    event.preventDefault()
    holdAt(event.clientX, event.clientY)
  }

  return {
    offset: readonly(offset),
    on: {
      pointerdown: onPointerdown,
      pointermove: onPointermove,
      pointerup: onPointerup,
      pointercancel: end,
      touchend: onTouchend,
      click: onClick,
      contextmenu: onContextmenu,
      keydown: onKeydown,
    },
  }
}
