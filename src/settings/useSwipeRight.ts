import { shallowRef, watch } from 'vue'

const lockPx = 14
const leastPx = 100
const leastShare = 0.22 // of the screen's width

/**
 * Lets a finger pull something off the screen to the right. `offset` is how far it has been pulled, 0 when nobody holds
 * it. A gesture that begins up or down scrolls, and stays a scroll wherever it goes.
 */
export function useSwipeRight(isOpen: () => boolean, onSwipe: () => void) {
  const offset = shallowRef(0)
  let startX = 0
  let startY = 0
  let axis: 'x' | 'y' | null = null

  function reset() {
    offset.value = 0
    axis = null
  }
  watch(isOpen, reset) // Back may close it under the finger

  function touchstart({ touches: [finger] }: TouchEvent) {
    if (!finger) return
    startX = finger.clientX
    startY = finger.clientY
    axis = null
  }

  function touchmove(event: TouchEvent) {
    const finger = event.touches[0]
    if (!finger || !isOpen()) return
    const x = finger.clientX - startX
    const y = finger.clientY - startY
    if (!axis && Math.max(Math.abs(x), Math.abs(y)) > lockPx && Math.abs(x) !== Math.abs(y))
      axis = Math.abs(x) > Math.abs(y) ? 'x' : 'y'
    if (axis !== 'x' || x <= 0) return
    offset.value = Math.min(x, innerWidth)
    if (event.cancelable) event.preventDefault() // or the content scrolls along
  }

  function touchend() {
    const isFarEnough = offset.value >= Math.max(leastPx, Math.floor(innerWidth * leastShare))
    if (isOpen() && axis === 'x' && isFarEnough) onSwipe()
    reset()
  }

  return { offset, touchstart, touchmove, touchend }
}
