/*
 * Plays one whole touch per row and checks whether the card leaves: sideways from 72 px, upwards
 * from 54, never downwards.
 */
import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { useSwipeAway } from './useSwipeAway'

it.each([
  [71, 0, false],
  [72, 0, true],
  [-72, 10, true],
  [0, -53, false],
  [0, -54, true],
  [0, 300, false],
])('a drag by %i, %i sends the card away: %s', (dx, dy, isAway) => {
  const onGone = vi.fn()
  // The composable registers a clean-up, which needs a scope.
  const { on, style } = effectScope().run(() => useSwipeAway(onGone))!
  const touch = (clientX: number, clientY: number) =>
    ({ touches: [{ clientX, clientY }], stopPropagation() {} }) as unknown as TouchEvent
  on.touchstart(touch(100, 400))
  on.touchmove(touch(100 + dx, 400 + dy))
  // Where the finger lifts is not read; the last move decides.
  on.touchend(touch(0, 0))
  expect(onGone).toHaveBeenCalledTimes(isAway ? 1 : 0)
  expect(style.value === undefined).toBe(!isAway)
})
