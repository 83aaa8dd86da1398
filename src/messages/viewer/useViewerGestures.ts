// What fingers and the mouse do in the viewer: a swipe sideways turns the page, one up or down closes, two fingers zoom, one
// finger moves what is zoomed, a double tap zooms in and out.
import { onScopeDispose, readonly, ref, shallowReadonly, shallowRef } from 'vue'
import {
  clampScale,
  fitInto,
  keepOnScreen,
  unzoomed,
  zoomAbout,
  type Point,
  type Size,
  type Zoom,
} from './zoom'

interface Viewer {
  /** The size of the shown picture; nothing for what cannot be zoomed */
  pictureSize: () => Size | null
  turn: (by: 1 | -1) => void
  close: () => void
  tap: () => void
}

/** A finger that rests still trembles. */
const stillPx = 8
const tapMs = 300
const doubleTapPx = 40
const turnPx = 60
const closePx = 100
const flyOffMs = 260
const doubleTapScale = 2.5
const videoControlsPx = 72
/** A picture let go in motion glides on: as far as the moving transition needs to begin with the finger's speed. */
const glideMs = 80

/** The controls along the lower edge of a video have drags of their own. */
const isOnControls = ({ target, clientY }: PointerEvent): boolean =>
  target instanceof HTMLVideoElement && clientY > target.getBoundingClientRect().bottom - videoControlsPx

const middle: Point = { x: 0, y: 0 }
const screenSize = (): Size => ({ width: innerWidth, height: innerHeight })
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const between = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })
const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({
  x: clientX - innerWidth / 2,
  y: clientY - innerHeight / 2,
})

export function useViewerGestures(viewer: Viewer) {
  const zoom = shallowRef<Zoom>(unzoomed)
  /** How far the strip is dragged sideways, and how far up or down. */
  const dragged = ref(0)
  const lifted = ref(0)
  /** Nothing lags behind a finger; what happens after it is let go is a movement. */
  const animated = ref(false)

  let gesture: 'none' | 'undecided' | 'pinch' | 'pan' | 'sideways' | 'upright' = 'none'
  const fingers = new Map<number, Point>()
  let start = { at: 0, point: middle, zoom: unzoomed, spread: 0 }
  let last = { at: 0, point: middle, speed: middle }
  let isTap = false
  let lastTap: { at: number; point: Point } | null = null
  let flight: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(flight))

  const isZoomed = () => zoom.value.scale > 1
  const fitted = (): Size => fitInto(screenSize(), viewer.pictureSize() ?? screenSize())
  const setZoom = (next: Zoom) => (zoom.value = keepOnScreen(next, fitted(), screenSize()))

  function reset() {
    zoom.value = unzoomed
    dragged.value = 0
    lifted.value = 0
  }

  function begin(at: number, point: Point) {
    gesture = 'undecided'
    start = { at, point, zoom: zoom.value, spread: 0 }
    last = { at, point, speed: middle }
  }

  function down(event: PointerEvent) {
    if (event.button !== 0 || fingers.size === 2 || flight || isOnControls(event)) return
    fingers.set(event.pointerId, pointOf(event))
    animated.value = false
    const [first, second] = [...fingers.values()]
    isTap = !second
    if (first && !second) begin(event.timeStamp, first)
    if (!first || !second || !viewer.pictureSize()) return
    gesture = 'pinch'
    dragged.value = 0
    lifted.value = 0
    start = { at: 0, point: between(first, second), zoom: zoom.value, spread: distance(first, second) }
  }

  function move(event: PointerEvent) {
    if (!fingers.has(event.pointerId)) return
    const point = pointOf(event)
    fingers.set(event.pointerId, point)
    const [first, second] = [...fingers.values()]
    if (first && second) {
      if (gesture === 'pinch') pinch(first, second)
      return
    }
    if (gesture === 'undecided' && distance(start.point, point) >= stillPx) decide(event, point)
    drag(event.timeStamp, point)
  }

  function decide(event: PointerEvent, point: Point) {
    isTap = false
    animated.value = false
    const isSideways = Math.abs(point.x - start.point.x) > Math.abs(point.y - start.point.y)
    gesture = isZoomed() ? 'pan' : isSideways ? 'sideways' : 'upright'
    // From here on the gesture is ours, also beyond the window and over a video's controls.
    if (event.currentTarget instanceof Element) event.currentTarget.setPointerCapture(event.pointerId)
  }

  function drag(at: number, point: Point) {
    const x = point.x - start.point.x
    const y = point.y - start.point.y
    if (gesture === 'sideways') dragged.value = x
    if (gesture === 'upright') lifted.value = y
    if (gesture === 'pan') setZoom({ ...start.zoom, x: start.zoom.x + x, y: start.zoom.y + y })
    const ms = at - last.at
    if (ms <= 0) return
    last = { at, point, speed: { x: (point.x - last.point.x) / ms, y: (point.y - last.point.y) / ms } }
  }

  function pinch(first: Point, second: Point) {
    const scale = clampScale((start.zoom.scale * distance(first, second)) / start.spread)
    setZoom(zoomAbout(start.zoom, scale, start.point, between(first, second)))
  }

  function up(event: PointerEvent) {
    if (!fingers.delete(event.pointerId)) return
    const ended = gesture
    const [left] = fingers.values()
    if (left) begin(event.timeStamp, left)
    else gesture = 'none'
    isTap = isTap && event.timeStamp - start.at < tapMs
    if (ended === 'pinch' && zoom.value.scale <= 1.05) settle(unzoomed)
    if (ended === 'pan') glide(event.timeStamp)
    if (ended === 'sideways') endTurn()
    if (ended === 'upright') endLift()
  }

  function settle(next: Zoom) {
    animated.value = true
    setZoom(next)
  }

  function glide(at: number) {
    if (at - last.at > 50) return // held still before it was let go
    const { scale, x, y } = zoom.value
    settle({ scale, x: x + last.speed.x * glideMs, y: y + last.speed.y * glideMs })
  }

  function endTurn() {
    animated.value = true
    const by = dragged.value
    dragged.value = 0
    if (Math.abs(by) > turnPx) viewer.turn(by < 0 ? 1 : -1)
  }

  function endLift() {
    animated.value = true
    if (Math.abs(lifted.value) <= closePx) {
      lifted.value = 0
      return
    }
    lifted.value = Math.sign(lifted.value) * innerHeight
    flight = setTimeout(viewer.close, flyOffMs)
  }

  /** The browser took the gesture for itself. */
  function cancel(event: PointerEvent) {
    fingers.delete(event.pointerId)
    if (fingers.size || gesture === 'none') return
    gesture = 'none'
    isTap = false
    animated.value = true
    dragged.value = 0
    lifted.value = 0
    if (!isZoomed()) zoom.value = unzoomed
  }

  // Taps wait for the click: were a button to appear under the finger before it, the click would press that button.
  function click(event: MouseEvent) {
    if (!isTap || event.target instanceof HTMLVideoElement) return
    isTap = false
    const point = pointOf(event)
    const isDouble =
      lastTap && event.timeStamp - lastTap.at < tapMs && distance(lastTap.point, point) < doubleTapPx
    lastTap = isDouble ? null : { at: event.timeStamp, point }
    if (!isDouble) viewer.tap()
    else if (viewer.pictureSize())
      settle(isZoomed() ? unzoomed : zoomAbout(zoom.value, doubleTapScale, point))
  }

  function wheel(event: WheelEvent) {
    if (!viewer.pictureSize()) return
    animated.value = false
    // Two fingers on a touchpad arrive as a wheel with the control key, in much smaller steps.
    const growth = Math.exp(-event.deltaY / (event.ctrlKey ? 100 : 400))
    const scale = Math.max(1, clampScale(zoom.value.scale * growth))
    setZoom(zoomAbout(zoom.value, scale, pointOf(event)))
  }

  return {
    zoom: shallowReadonly(zoom),
    dragged: readonly(dragged),
    lifted: readonly(lifted),
    animated,
    reset,
    on: { pointerdown: down, pointermove: move, pointerup: up, pointercancel: cancel, click },
    wheel,
  }
}
