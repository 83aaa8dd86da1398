// Sends a card away with a swipe to either side or up. The lists and panels behind it don't feel the finger.
import { computed, onScopeDispose, reactive } from 'vue'

const lockPx = 6
const awayPx = 72
const settleMs = 300

/**
 * A touch sets `start`, the first clear move fixes the direction, and `place` holds what the style
 * is computed from. Letting go either puts the card back or sends it off and calls `onGone`.
 */
export function useSwipeAway(onGone: () => void) {
  const place = reactive({ x: 0, y: 0, opacity: 1, isDragged: false })
  let start: { x: number; y: number } | null = null
  let direction: 'horizontal' | 'vertical' | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  const rest = () => void Object.assign(place, { x: 0, y: 0, opacity: 1, isDragged: false })

  function onTouchstart(event: TouchEvent): void {
    event.stopPropagation()
    const { clientX: x, clientY: y } = event.touches[0]!
    start = { x, y }
    direction = null
  }

  function onTouchmove(event: TouchEvent): void {
    event.stopPropagation()
    if (!start) return
    const dx = event.touches[0]!.clientX - start.x
    const dy = event.touches[0]!.clientY - start.y
    // Below this distance a touch may still be a tap, so the card doesn't move.
    if (!direction && Math.max(Math.abs(dx), Math.abs(dy)) < lockPx) return
    // Fixed until the next touch, so the card doesn't wobble between the axes; a tie counts as
    // horizontal.
    direction ??= Math.abs(dx) >= Math.abs(dy) ? 'horizontal' : 'vertical'
    place.isDragged = true
    if (direction === 'horizontal') {
      place.x = dx
      // Half faded at 110 px, gone at 220.
      place.opacity = Math.max(0, 1 - Math.abs(dx) / 220)
    } else {
      // A drag downwards is held at 0, so the card stays in place, fully opaque.
      place.y = Math.min(0, dy)
      place.opacity = Math.max(0, 1 + place.y / 140)
    }
    if (event.cancelable) event.preventDefault()
  }

  function onTouchend(event: TouchEvent): void {
    event.stopPropagation()
    start = null
    const isAside = Math.abs(place.x) >= awayPx
    // Upwards three quarters of the way suffice, 54 px instead of 72. A tap ends here too, with
    // nothing moved.
    if (!isAside && place.y > -awayPx * 0.75) return rest()
    // Flies on to the side it was dragged to. Ending the drag also lifts the inline "none", so a
    // transition from the stylesheet can apply.
    Object.assign(place, isAside ? { x: Math.sign(place.x) * 420 } : { y: -120 }, {
      opacity: 0,
      isDragged: false,
    })
    onGone()
    // The place is reset only after the flight, so the card doesn't jump back while it fades.
    timer = setTimeout(rest, settleMs)
  }

  return {
    style: computed(() =>
      place.isDragged || place.opacity < 1
        ? {
            transform: `translate(${place.x}px, ${place.y}px)`,
            opacity: place.opacity,
            transition: place.isDragged ? 'none' : undefined,
          }
        : undefined,
    ),
    on: { touchstart: onTouchstart, touchmove: onTouchmove, touchend: onTouchend, touchcancel: onTouchend },
  }
}
