/*
 * Builds made-up pointer events and hands them straight to the handlers that the composable
 * returns, without any element in between. Two clocks run side by side: `now` is stamped on the
 * events and decides what counts as a tap, while the fake timers drive the delayed close. Results
 * are read from the refs and from the calls that reach `viewer`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useViewerGestures } from './useViewerGestures'

const viewer = { pictureSize: () => picture, turn: vi.fn(), close: vi.fn(), tap: vi.fn() }
let picture: { width: number; height: number } | null
let gestures: ReturnType<typeof useViewerGestures>
let scope: ReturnType<typeof effectScope>
let now: number

beforeEach(() => {
  vi.useFakeTimers()
  // The middle of this window is (200, 400), the origin of all points in the gestures; a press
  // there has the point (0, 0).
  Object.assign(window, { innerWidth: 400, innerHeight: 800 })
  now = 1000
  picture = { width: 400, height: 800 }
  scope = effectScope()
  // The composable registers its clean-up with `onScopeDispose`, which needs an active scope;
  // stopping that scope later clears a close that is still waiting.
  gestures = scope.run(() => useViewerGestures(viewer))!
  vi.clearAllMocks()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

type Point = [x: number, y: number]
function send(type: keyof typeof gestures.on, [clientX, clientY]: Point, pointerId = 1) {
  const event = new PointerEvent(type, { clientX, clientY, pointerId })
  // `timeStamp` is a getter without a setter, so an own property has to cover it.
  Object.defineProperty(event, 'timeStamp', { value: now })
  gestures.on[type](event)
}
function drag(from: Point, to: Point, ms = 500) {
  send('pointerdown', from)
  send('pointermove', to)
  // The move bears the same time as the press, so no speed is recorded, and a release 500 ms later
  // is past the 50 ms within which a moved picture would glide on.
  now += ms
  send('pointerup', to)
  send('click', to)
}
const tap = (at: Point) => drag(at, at, 50)

// The limits themselves do not count: 60 px sideways springs back and 61 turns, 100 px upright
// springs back and 101 closes. A drag by (5, 5) is about 7.1 px long, under the 8 px of a
// trembling finger, and stays a tap.
it.each<{ by: Point; turned?: number; closed?: boolean; tapped?: boolean }>([
  { by: [-60, 0] },
  { by: [-61, 20], turned: 1 },
  { by: [61, -20], turned: -1 },
  { by: [20, 100] },
  { by: [20, 101], closed: true },
  { by: [0, -101], closed: true },
  { by: [5, 5], tapped: true },
])('a drag by $by', ({ by: [x, y], turned, closed = false, tapped = false }) => {
  drag([200, 400], [200 + x, 400 + y], 200)
  vi.advanceTimersByTime(260)
  expect(viewer.turn.mock.calls).toEqual(turned ? [[turned]] : [])
  expect(viewer.close).toHaveBeenCalledTimes(closed ? 1 : 0)
  expect(viewer.tap).toHaveBeenCalledTimes(tapped ? 1 : 0)
  // After a closing swipe `lifted` stays a whole window height away, so only the others must be
  // back at zero.
  if (!closed) expect([gestures.dragged.value, gestures.lifted.value]).toEqual([0, 0])
})

it('a double tap zooms to that point and back; then a drag moves the picture with the finger', () => {
  tap([250, 400])
  now += 200
  // The clicks are 250 ms and about 14 px apart, within the 300 ms and 40 px of a double tap. The
  // point (60, 10) stays in place, which puts x at 60 - 60 * 2.5 = -90; the drag then takes it to
  // -120, well inside the 300 px of room.
  tap([260, 410])
  expect(gestures.zoom.value.scale).toBe(2.5)
  const { x } = gestures.zoom.value
  drag([200, 400], [170, 400])
  expect(gestures.zoom.value.x).toBe(x - 30)
  expect(viewer.turn).not.toHaveBeenCalled()

  now += 1000
  tap([200, 400])
  tap([200, 400])
  expect(gestures.zoom.value).toEqual({ scale: 1, x: 0, y: 0 })
})

// The scale is the ratio of the distances, held between 0.5 and 5: 900 / 100 gives 9 and ends at
// 5. On release anything up to 1.05 settles at 1, which covers both 1.04 and the 0.5 that is left
// of 0.2.
it.each([
  { spread: 200, scale: 2 },
  { spread: 900, scale: 5 },
  { spread: 104, scale: 1 },
  { spread: 20, scale: 1 },
])('two fingers from 100 to $spread px apart leave a scale of $scale', ({ spread, scale }) => {
  send('pointerdown', [150, 400])
  send('pointerdown', [250, 400], 2)
  send('pointermove', [150 + spread, 400], 2)
  send('pointerup', [150 + spread, 400], 2)
  send('pointerup', [150, 400])
  // The second finger has already ruled out a tap, so this click must not reach `tap`.
  send('click', [150, 400])
  expect(gestures.zoom.value.scale).toBe(scale)
  expect(viewer.tap).not.toHaveBeenCalled()
})

it('a video is swiped and not zoomed', () => {
  // `pictureSize` reads the variable at each call, so this takes effect on gestures that already
  // exist.
  picture = null
  tap([200, 400])
  tap([200, 400])
  expect(gestures.zoom.value.scale).toBe(1)
  drag([300, 400], [200, 400])
  expect(viewer.turn).toHaveBeenCalledWith(1)
})
