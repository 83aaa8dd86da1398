// Keeps what is being read where it is, whatever comes in or changes its height below: new messages, a reaction, a picture.
// What lies above cannot move anything, because the list stands on its newest end.
import { onScopeDispose, watch, type Ref } from 'vue'

/** Some of them may be deleted. */
const heldRows = 3

interface Place {
  /** All that is scrolled */
  content: Readonly<Ref<HTMLElement | null>>
  /** Has one element for each drawn row. */
  box: Readonly<Ref<HTMLElement | null>>
  /** Where in the window the first row begins that is read */
  readFrom: () => number
  /** Moves the list away from its newest end. Answers how far it went: browsers scroll by whole pixels. */
  moveBy: (px: number) => number
}

export function useReadingPlace({ content, box, readFrom, moveBy }: Place) {
  /** Rows, and how much of the list lies below their upper edges */
  let held: { row: Element; below: number }[] = []
  let rest = 0

  const boxOf = (element: Element | undefined) => element?.getBoundingClientRect()

  function firstRead(rows: HTMLCollection): number {
    const y = readFrom()
    let [from, to] = [0, rows.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (boxOf(rows[middle])!.bottom > y) to = middle
      else from = middle + 1
    }
    return from
  }

  /** To be called before a changed list is painted. Answers which of the drawn rows is the first that can be read. */
  function keep(): number {
    if (!content.value || !box.value) return -1
    const below = (row: Element) => boxOf(content.value!)!.bottom - boxOf(row)!.top
    const anchor = held.find(({ row }) => row.isConnected)
    const moved = anchor ? below(anchor.row) - anchor.below + rest : 0
    rest = Math.abs(moved) >= 1 ? moved - moveBy(moved) : moved
    const rows = box.value.children
    const first = firstRead(rows)
    held = [...rows].slice(first, first + heldRows).map((row) => ({ row, below: below(row) }))
    return first
  }

  // In time for the frame in which a row has another height.
  const sizes = new ResizeObserver(keep)
  watch(box, (next) => next && sizes.observe(next), { flush: 'post', immediate: true })
  onScopeDispose(() => sizes.disconnect())

  return { keep }
}
