// How a shown screen is looked at closely: two fingers or the wheel zoom, one finger moves, a double tap goes in and out.
import { ref, shallowReadonly, shallowRef, watch } from 'vue'
import { keepOnScreen, unzoomed, zoomAbout, type Point, type Size, type Zoom } from '@/messages/viewer/zoom'

const doubleTapMs = 300
const doubleTapScale = 2
/** A finger that rests still trembles. */
const stillPx = 6

const clampScale = (scale: number) => Math.min(4, Math.max(1, scale))
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const between = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** `picture` and `stage` tell the sizes, as they are seen; `tap` is a single one. */
export function useStreamGestures(picture: () => Size, stage: () => Size, tap: () => void) {
  const zoom = shallowRef<Zoom>(unzoomed)
  /** Nothing lags behind a finger; what a double tap does is a movement. */
  const animated = ref(false)
  const fingers = new Map<number, Point>()
  let start = { zoom: unzoomed, point: { x: 0, y: 0 }, spread: 0 }
  let hasMoved = false
  let lastTapAt = -doubleTapMs

  const set = (next: Zoom) =>
    (zoom.value = next.scale <= 1 ? unzoomed : keepOnScreen(next, picture(), stage()))
  watch([picture, stage], () => set(zoom.value))

  /** From the middle of the stage, which fills the window */
  const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({
    x: clientX - innerWidth / 2,
    y: clientY - innerHeight / 2,
  })

  function begin() {
    const [first, second] = [...fingers.values()]
    if (!first) return
    start = {
      zoom: zoom.value,
      point: second ? between(first, second) : first,
      spread: second ? distance(first, second) : 0,
    }
  }

  function down(event: PointerEvent) {
    if (event.button !== 0 || fingers.size === 2) return
    fingers.set(event.pointerId, pointOf(event))
    hasMoved = fingers.size === 2
    animated.value = false
    begin()
  }

  function move(event: PointerEvent) {
    if (!fingers.has(event.pointerId)) return
    fingers.set(event.pointerId, pointOf(event))
    const [first, second] = [...fingers.values()]
    if (first && second) {
      const scale = clampScale((start.zoom.scale * distance(first, second)) / start.spread)
      return set(zoomAbout(start.zoom, scale, start.point, between(first, second)))
    }
    if (!first || zoom.value.scale <= 1 || (!hasMoved && distance(first, start.point) < stillPx)) return
    hasMoved = true
    const { scale, x, y } = start.zoom
    set({ scale, x: x + first.x - start.point.x, y: y + first.y - start.point.y })
  }

  function up(event: PointerEvent) {
    if (fingers.delete(event.pointerId)) begin()
  }

  // Taps wait for the click: were a button to appear under the finger before it, the click would press that button.
  function click(event: MouseEvent) {
    if (hasMoved) return
    const isDouble = event.timeStamp - lastTapAt < doubleTapMs
    lastTapAt = isDouble ? -doubleTapMs : event.timeStamp
    if (!isDouble) return tap()
    animated.value = true
    set({ scale: zoom.value.scale > 1 ? 1 : doubleTapScale, x: 0, y: 0 })
  }

  function wheel(event: WheelEvent) {
    animated.value = false
    set(zoomAbout(zoom.value, clampScale(zoom.value.scale - event.deltaY / 300), pointOf(event)))
  }

  return {
    zoom: shallowReadonly(zoom),
    animated,
    center: (): void => void set({ ...zoom.value, x: 0, y: 0 }),
    on: { pointerdown: down, pointermove: move, pointerup: up, pointercancel: up, click },
    wheel,
  }
}
