/*
 * Drives the swipe with hand-made touch events and fake timers, then reads its style, progress and
 * shared flags. The clock starts at 1000 and the screen is 360 px wide, and the expected time and
 * offsets follow from these two numbers.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { panelClosedBySwipe, panelSwipeActive, usePanelSwipeClose } from './usePanelSwipeClose'

const touch = (...fingers: [number, number][]) =>
  ({
    touches: fingers.map(([clientX, clientY]) => ({ clientX, clientY })),
    cancelable: true,
    preventDefault() {},
  }) as unknown as TouchEvent

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  vi.stubGlobal('innerWidth', 360)
  panelClosedBySwipe.value = false
})

function panel() {
  const close = vi.fn()
  const gesture = effectScope().run(() => usePanelSwipeClose(ref(true), close))!
  const drag = (...path: [number, number][]) => {
    gesture.onTouchStart(touch([0, 0]))
    for (const point of path) gesture.onTouchMove(touch(point))
    gesture.onTouchEnd()
  }
  return { ...gesture, close, drag }
}

// The limit is max(100, floor(360 * 0.22) = 79) = 100 px, so 100 closes and 99 slides back. The
// third path first goes 20 px down, past the 14 px lock, and stays vertical however far right it
// goes next.
it.each<[string, [number, number][], boolean]>([
  ['far enough', [[100, 5]], true],
  ['not far enough', [[99, 5]], false],
  ['after a scroll', [[3, 20], [200, 30]], false], // prettier-ignore
  ['to the left', [[-200, 0]], false],
])('drags a panel %s', (_, path, closes) => {
  const { drag, close, swipeStyle } = panel()
  drag(...path)
  // The slide takes 200 ms and close is called at its end, yet with the time of the lift: still
  // 1000.
  vi.advanceTimersByTime(300)
  expect(close.mock.calls).toEqual(closes ? [[1000]] : [])
  expect(panelClosedBySwipe.value).toBe(closes)
  expect(panelSwipeActive.value).toBe(closes)
  expect(swipeStyle.value?.transform).toBe(closes ? 'translate3d(360px, 0, 0)' : undefined)
})

it('follows one finger, as far as the screen goes', () => {
  const { onTouchStart, onTouchMove, swipeProgress } = panel()
  onTouchStart(touch([0, 0], [50, 50]))
  onTouchMove(touch([200, 0], [50, 50]))
  expect(swipeProgress.value).toBe(0)
  onTouchStart(touch([0, 0]))
  onTouchMove(touch([180, 0]))
  expect(swipeProgress.value).toBe(0.5)
  onTouchMove(touch([500, 0]))
  expect(swipeProgress.value).toBe(1)
})
