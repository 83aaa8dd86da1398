// Pinned chats change places by a handle that is dragged.
import { computed, onScopeDispose, ref, type Ref } from 'vue'

/** All pinned chats, when those that a filter shows have changed places: the hidden ones keep theirs. */
export function withHidden(allIds: readonly number[], movedIds: readonly number[]): number[] {
  const next = movedIds.filter((id) => allIds.includes(id))
  return allIds.map((id) => (movedIds.includes(id) ? next.shift()! : id))
}

/** `indexAt` answers the place in the list under a point of the window. */
export function usePinnedReorder(
  pinnedIds: () => number[],
  indexAt: (clientY: number) => number,
  save: (ids: number[]) => Promise<unknown>,
) {
  const draggingId = ref<number | null>(null)
  /** As they stand while one is dragged, and until the new order is saved */
  const order = ref<number[] | null>(null) as Ref<number[] | null>
  let listeners: AbortController | undefined
  const stop = () => {
    listeners?.abort()
    draggingId.value = null
  }
  onScopeDispose(stop)

  function move(id: number, to: number): void {
    const ids = (order.value ?? pinnedIds()).filter((one) => one !== id)
    ids.splice(Math.min(Math.max(to, 0), ids.length), 0, id)
    order.value = ids
  }

  /** One after the other, so that the last order stays. */
  let saved: Promise<unknown> = Promise.resolve()
  async function drop(): Promise<void> {
    stop()
    const ids = order.value
    if (!ids) return
    saved = saved.then(() => ids.some((id, index) => id !== pinnedIds()[index]) && save(ids))
    await saved
    if (order.value === ids) order.value = null
  }

  return {
    draggingId,
    order: computed(() => order.value ?? pinnedIds()),
    onDragStart(id: number, event: PointerEvent): void {
      if (event.button !== 0 || draggingId.value !== null) return
      event.preventDefault()
      draggingId.value = id
      listeners = new AbortController()
      const follow = (type: 'pointermove' | 'pointerup' | 'pointercancel', handle: (y: number) => void) =>
        addEventListener(type, (next) => next.pointerId === event.pointerId && handle(next.clientY), {
          signal: listeners!.signal,
        })
      follow('pointermove', (y) => move(id, indexAt(y)))
      follow('pointerup', () => void drop())
      follow('pointercancel', () => {
        stop()
        order.value = null
      })
    },
    /** For the keyboard: one place up or down. */
    async step(id: number, by: 1 | -1): Promise<void> {
      move(id, (order.value ?? pinnedIds()).indexOf(id) + by)
      await drop()
    },
  }
}
