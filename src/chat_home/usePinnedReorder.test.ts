import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { usePinnedReorder } from './usePinnedReorder'

const pointer = (type: string, clientY = 0) => new PointerEvent(type, { pointerId: 1, clientY })

it.each([
  [1, 2, 'pointerup', [[2, 3, 1, 4]]],
  [4, 1, 'pointerup', [[1, 4, 2, 3]]],
  [2, 1, 'pointerup', []],
  [1, 2, 'pointercancel', []],
])('chat %i dragged to place %i and then %s saves %j', async (id, to, end, saved) => {
  const save = vi.fn(async (_ids: number[]) => {})
  const reorder = effectScope().run(() =>
    usePinnedReorder(
      () => [1, 2, 3, 4],
      (y) => y,
      save,
    ),
  )!
  reorder.onDragStart(id, pointer('pointerdown'))
  dispatchEvent(pointer('pointermove', to))
  dispatchEvent(pointer(end))
  await vi.waitFor(() => expect(reorder.order.value).toEqual([1, 2, 3, 4]))
  expect(save.mock.calls.map(([ids]) => ids)).toEqual(saved)
})
