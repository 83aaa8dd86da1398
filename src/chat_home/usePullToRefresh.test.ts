/*
 * Plays single pulls on a stand-alone object with a scrollTop.
 */
import { ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { usePullToRefresh } from './usePullToRefresh'

const touch = (clientY: number) => ({ touches: [{ clientY }] }) as unknown as TouchEvent

// The curve turns 98 px into about 29.9 and 99 px into about 30.01, on either side of the 30 that
// must be exceeded.
it.each([
  [0, 98, 0],
  [0, 99, 1],
  [1, 200, 0],
])(
  'scrolled by %i px and pulled by %i px, the list is refreshed %i times',
  async (scrollTop, pull, times) => {
    const refresh = vi.fn(async () => {})
    const list = { scrollTop } as HTMLElement
    const { on, height } = usePullToRefresh(ref(list), refresh)
    on.touchstart(touch(100))
    on.touchmove(touch(100 + pull))
    await on.touchend()
    expect([refresh.mock.calls.length, height.value]).toEqual([times, 0])
  },
)
