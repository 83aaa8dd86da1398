/*
 * Replaces requestAnimationFrame with a queue, so that the growth of the drawn rows can be read
 * frame by frame.
 */
import { effectScope, nextTick, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { useRowsByFrame } from './useRowsByFrame'

it('draws the start of a long list first, the rest by frame, and one that comes back again so', async () => {
  const frames: FrameRequestCallback[] = []
  vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) => frames.push(callback))
  const length = ref(0)
  const drawn = effectScope().run(() => useRowsByFrame(() => length.value, 10, 20))!
  const shown = async (rows: number) => {
    length.value = rows
    const seen: number[] = []
    do {
      await nextTick()
      seen.push(Math.min(drawn.value, rows))
    } while (frames.splice(0).map((frame) => frame(0)).length)
    return seen
  }
  expect(await shown(45)).toEqual([10, 30, 45])
  expect(await shown(46)).toEqual([46])
  expect(await shown(3)).toEqual([3])
  // The count still stood above 3 when the list grew again, so it starts anew at 3 + 10 = 13, then
  // adds 20 with each frame: 33, then 53, cut to 46.
  expect(await shown(46)).toEqual([13, 33, 46])
})
