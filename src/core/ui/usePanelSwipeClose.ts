// Closes a full-screen panel by dragging it to the right with one finger:
//   const { swipeStyle, onTouchStart, onTouchMove, onTouchEnd } = usePanelSwipeClose(isOpen, close)
//   <section :style="swipeStyle" @touchstart.passive="onTouchStart" @touchmove="onTouchMove"
//     @touchend="onTouchEnd" @touchcancel="onTouchEnd">
import { computed, onScopeDispose, ref, type CSSProperties, type Ref } from 'vue'

const lockPx = 14
const slideMs = 200
const leastPx = 100
const leastShare = 0.22 // of the screen's width

/** A panel is being dragged: what lies under it has to be drawn. A drag that closes its panel leaves it set. */
export const panelSwipeActive = ref(false)
/** The panel has slid away under the finger and needs no other motion. Whoever skips that motion clears it. */
export const panelClosedBySwipe = ref(false)

/** `close` learns when the finger was lifted: another panel may have opened since. */
export function usePanelSwipeClose(
  enabled: Readonly<Ref<boolean>>,
  close: (time: number) => void,
  onDragStart?: () => void,
) {
  const offset = ref(0)
  const isDragging = ref(false)
  const isSliding = ref(false)
  const isInert = ref(false)
  let start = { x: 0, y: 0 }
  let axis: 'x' | 'y' | null = null
  let slide: ReturnType<typeof setTimeout> | undefined

  function stopSlide(): void {
    clearTimeout(slide)
    isSliding.value = false
  }
  onScopeDispose(stopSlide)

  function resetGesture(): void {
    stopSlide()
    offset.value = 0
    isDragging.value = false
    isInert.value = false
    axis = null
    panelSwipeActive.value = false
  }

  function slideTo(target: number, andThen: () => void): void {
    isDragging.value = false
    isSliding.value = true
    requestAnimationFrame(() => {
      if (isSliding.value) offset.value = target
    })
    slide = setTimeout(() => {
      isSliding.value = false
      andThen()
    }, slideMs)
  }

  /** The finger that may drag the panel now. */
  const fingerOf = ({ touches }: TouchEvent) =>
    enabled.value && !isSliding.value && touches.length === 1 ? touches[0] : undefined

  function onTouchStart(event: TouchEvent): void {
    const finger = fingerOf(event)
    if (!finger) return
    start = { x: finger.clientX, y: finger.clientY }
    axis = null
  }

  function onTouchMove(event: TouchEvent): void {
    const finger = fingerOf(event)
    if (!finger) return
    const x = finger.clientX - start.x
    const y = finger.clientY - start.y
    if (!axis && Math.max(Math.abs(x), Math.abs(y)) > lockPx && Math.abs(x) !== Math.abs(y))
      axis = Math.abs(x) > Math.abs(y) ? 'x' : 'y'
    if (axis !== 'x' || x <= 0) return
    if (!isDragging.value) onDragStart?.()
    isDragging.value = true
    panelSwipeActive.value = true
    offset.value = Math.min(x, innerWidth)
    if (event.cancelable) event.preventDefault() // or the content scrolls along
  }

  function onTouchEnd(): void {
    if (!enabled.value || isSliding.value) return
    if (axis !== 'x' || offset.value <= 0) return resetGesture()
    if (offset.value < Math.max(leastPx, Math.floor(innerWidth * leastShare))) return slideTo(0, resetGesture)
    const time = Date.now()
    panelClosedBySwipe.value = true
    isInert.value = true
    slideTo(innerWidth, () => close(time))
  }

  const swipeActive = computed(() => isDragging.value || isSliding.value)
  const isAway = computed(() => enabled.value && (offset.value > 0 || swipeActive.value))

  return {
    swipeStyle: computed<CSSProperties | undefined>(() =>
      isAway.value
        ? {
            transform: `translate3d(${offset.value}px, 0, 0)`,
            transition: isDragging.value ? 'none' : `transform ${slideMs}ms cubic-bezier(0.32, 0.72, 0, 1)`,
            pointerEvents: isInert.value ? 'none' : undefined,
          }
        : undefined,
    ),
    /** How much of the way it has gone, from 0 to 1 */
    swipeProgress: computed(() => (enabled.value ? Math.min(1, Math.max(0, offset.value / innerWidth)) : 0)),
    swipeActive,
    onTouchStart,
    onTouchMove,
    onTouchEnd,
    resetGesture,
  }
}
