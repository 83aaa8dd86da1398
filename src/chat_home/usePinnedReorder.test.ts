/*
 * Drives the reordering of pinned chats by pointer and by key, and checks which orders get saved.
 */
import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { usePinnedReorder, withHidden } from './usePinnedReorder'

const pointer = (type: string, clientY = 0) => new PointerEvent(type, { pointerId: 1, clientY })

// Since indexAt returns clientY itself, the pointer's height is the index. Chat 2 already stands
// at 1, so nothing is saved.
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
  // The saved order never reaches pinnedIds here, so the list falls back once saving ends.
  await vi.waitFor(() => expect(reorder.order.value).toEqual([1, 2, 3, 4]))
  expect(save.mock.calls.map(([ids]) => ids)).toEqual(saved)
})

it('counts each step by key from where the chat stands, not from what is saved', async () => {
  let pinned = [1, 2, 3]
  const save = vi.fn(async (ids: number[]) => {
    await new Promise((resolve) => setTimeout(resolve, 5))
    pinned = ids
  })
  const reorder = effectScope().run(() =>
    usePinnedReorder(
      () => pinned,
      () => 0,
      save,
    ),
  )!
  // The second step starts from [2, 1, 3], the unsaved result of the first, and gives [2, 3, 1].
  await Promise.all([reorder.step(1, 1), reorder.step(1, 1)])
  expect(pinned).toEqual([2, 3, 1])
  await Promise.all([reorder.step(3, -1), reorder.step(3, 1)])
  expect(pinned).toEqual([2, 3, 1])
})

it.each([
  [
    [1, 2, 3, 4],
    [4, 1],
    [4, 2, 3, 1],
  ],
  [
    [1, 2, 3],
    [3, 9, 1],
    [3, 2, 1],
  ],
])('of %j, %j changed places', (all, moved, expected) => {
  // In the second case 9 is no pinned chat and is dropped before the places are filled.
  expect(withHidden(all, moved)).toEqual(expected)
})
