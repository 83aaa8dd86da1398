// Drags a message to the left to answer it. A finger that goes up or down, or to the right, belongs to the list.
import { onScopeDispose, shallowRef, type CSSProperties } from 'vue'

const lockPx = 10
/**
 * Smaller than the lock to the left, so a drag to the right is given up early.
 */
const rightwardPx = 4
/** How much flatter than steep a drag has to be */
const flatness = 1.3
const farthestPx = 80
const replyPx = 45
const springMs = 320

interface Options {
  onReply: () => void
  enabled: () => boolean
}

/**
 * `start` is null while no finger is followed, and `direction` stays null until a drag has shown
 * where it goes. Once it is vertical, the rest of that touch is ignored.
 */
export function useSwipeToReply({ onReply, enabled }: Options) {
  const offset = shallowRef(0)
  const isSpringing = shallowRef(false)
  let start: { x: number; y: number } | null = null
  let direction: 'horizontal' | 'vertical' | null = null
  let springEnd: ReturnType<typeof setTimeout> | undefined

  function springBack(): void {
    start = direction = null
    // A message that has not moved needs no spring, and one already springing keeps its timer.
    if (!offset.value) return
    offset.value = 0
    isSpringing.value = true
    clearTimeout(springEnd)
    // A little longer than the transition, which would be cut off if the style went first.
    springEnd = setTimeout(() => (isSpringing.value = false), springMs + 30)
  }
  onScopeDispose(() => clearTimeout(springEnd))

  function onSwipeTouchStart({ touches }: TouchEvent): void {
    const [touch] = touches
    // A second finger ends the drag without an answer.
    if (touches.length !== 1 || !touch || !enabled()) return springBack()
    start = { x: touch.clientX, y: touch.clientY }
    direction = null
    // A transition still running would make the message lag behind the finger.
    isSpringing.value = false
  }

  function onSwipeTouchMove(event: TouchEvent): void {
    const [touch] = event.touches
    if (!start || direction === 'vertical' || event.touches.length !== 1 || !touch || !enabled()) return
    const dx = touch.clientX - start.x
    const dy = touch.clientY - start.y
    if (!direction) {
      // 15 px left and 10 down is a swipe, as 15 > 13. With 12 down it would need more than 15.6,
      // so the touch goes to the list.
      if (dx < -lockPx && -dx > flatness * Math.abs(dy)) direction = 'horizontal'
      else if (Math.abs(dy) > lockPx || dx > rightwardPx) direction = 'vertical'
      // Still undecided or vertical: the event is left alone so that the list can scroll.
      if (direction !== 'horizontal') return
    }
    // Between -80 and 0; moving the finger back to the right takes the swipe back.
    offset.value = Math.min(0, Math.max(-farthestPx, dx))
    if (event.cancelable) event.preventDefault()
  }

  function onSwipeTouchEnd(): void {
    // Must come before springBack, which clears both direction and offset. `enabled` is asked
    // again because it can change during the drag.
    if (direction === 'horizontal' && offset.value <= -replyPx && enabled()) onReply()
    springBack()
  }

  return {
    swipeTransformStyle: (): CSSProperties | undefined =>
      offset.value || isSpringing.value
        ? {
            transform: `translateX(${offset.value}px)`,
            transition: isSpringing.value
              ? `transform ${springMs}ms cubic-bezier(0.34, 1.56, 0.64, 1)`
              : undefined,
          }
        : undefined,
    /** 0 to 1: whether letting go would answer */
    swipeReplyOpacity: (): number => Math.min(1, -offset.value / replyPx),
    onSwipeTouchStart,
    onSwipeTouchMove,
    onSwipeTouchEnd,
  }
}
