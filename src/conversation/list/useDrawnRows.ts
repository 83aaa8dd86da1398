// Of a long list only the rows around the reader are drawn, a few more with each frame. The others leave room, so that the
// list stays as tall as it was: browsers break off a scroll when that changes.
import { computed, shallowRef, watch, type Ref } from 'vue'
import type { MessageRow } from './messageRows'

const rowsPerFrame = 4
/** More than that are thinned out also while nobody scrolls. */
const mostRows = 150
/** Rows are drawn when the reader is this many views away from them, and taken away again far behind. */
const nearViews = 1
const farViews = 3
const leastRowPx = 40
const usualRowPx = 64
/** An opened chat begins with so few rows that hardly one of them is out of sight. */
const firstRowPx = 110

/**
 * `content` is all that is scrolled, and has its newest end at its lower edge; `box` in it holds one element for each drawn
 * row and nothing else.
 */
export function useDrawnRows(
  rows: () => readonly MessageRow[],
  scroller: Readonly<Ref<HTMLElement | null>>,
  content: Readonly<Ref<HTMLElement | null>>,
  box: Readonly<Ref<HTMLElement | null>>,
) {
  // The window's inner height would have the page laid out first. A tab that nobody has looked at yet has no outer one.
  const screenful = (rowPx = leastRowPx) => Math.ceil((outerHeight || screen.height) / rowPx)
  /** Where the drawn rows begin and end among all */
  const span = shallowRef({ from: 0, to: 0 })
  const drawn = computed(() => rows().slice(span.value.from, span.value.to))

  const heights = new Map<string, number>()
  const heightOf = ({ key }: MessageRow): number => heights.get(key) ?? usualRowPx
  const newerPx = computed(() =>
    rows()
      .slice(span.value.to)
      .reduce((sum, row) => sum + heightOf(row), 0),
  )
  /** For `content` */
  const minHeight = shallowRef(0)

  const draw = (from: number, to: number): void =>
    void (span.value = { from: Math.max(0, from), to: Math.min(rows().length, to) })
  function showNewest(count = screenful()): void {
    draw(rows().length - count, rows().length)
    minHeight.value = 0
  }
  /** Nothing of this list was on the screen yet. */
  let isNew = false

  /** Draws the message and those around it. Answers whether the list has it. */
  function reveal(messageId: number): boolean {
    const index = rows().findIndex(({ id }) => id === messageId)
    const { from, to } = span.value
    if (index >= 0 && (index < from || index >= to)) draw(index - screenful(), index + screenful())
    return index >= 0
  }

  // The same rows stay drawn, whatever is added before and after them.
  watch(
    rows,
    (next, before = []) => {
      const { from, to } = span.value
      const place = (row?: MessageRow) => next.findIndex(({ key }) => key === row?.key)
      const isLeft = (row: MessageRow) => place(row) >= 0
      const shown = before.slice(from, to)
      const first = place(shown.find(isLeft))
      const end = to === before.length ? next.length : place(shown.findLast(isLeft)) + 1
      if (first >= 0 && end > first) return draw(first, end)
      showNewest(screenful(firstRowPx))
      isNew = true
    },
    { immediate: true },
  )

  /** How many rows to draw for a reader who has so much left to see: more when they come near, or are past the last. */
  const rowsFor = (leftPx: number, near: number): number => {
    if (leftPx > near) return 0
    if (leftPx > near / 4) return rowsPerFrame
    return 2 * rowsPerFrame + Math.ceil(Math.max(0, -leftPx) / leastRowPx)
  }

  /** Room above the oldest drawn row */
  const emptyPx = (): number =>
    (box.value?.getBoundingClientRect().top ?? 0) - (content.value?.getBoundingClientRect().top ?? 0)

  /** For a reader who has come from far away: drawing every row on the way would take too long. */
  function drawAround(view: DOMRect, elements: Element[]): void {
    elements.forEach((element, index) =>
      heights.set(rows()[span.value.from + index]!.key, element.getBoundingClientRect().height),
    )
    const list = content.value!.getBoundingClientRect()
    minHeight.value = list.height
    let to = rows().length
    for (let px = list.bottom - view.bottom; to > screenful() && px > 0; to -= 1)
      px -= heightOf(rows()[to - 1]!)
    draw(to - screenful(), to + 1)
  }

  /** Draws what the reader is coming to. Answers whether anything changed: then another frame may be needed. */
  function follow(): boolean {
    const view = scroller.value?.getBoundingClientRect()
    const elements = [...(box.value?.children ?? [])]
    const [oldest, newest] = [elements[0], elements.at(-1)].map((element) => element?.getBoundingClientRect())
    if (!view || !oldest || !newest) return false
    // What can't be seen yet waits until the rest is on the screen.
    const near = isNew ? 0 : nearViews * view.height
    const far = farViews * view.height
    let { from, to } = span.value
    const isPast =
      (to < rows().length && view.top - newest.bottom > near) || (from > 0 && oldest.top - view.bottom > near)
    if (isPast && !isNew) {
      drawAround(view, elements)
      return true
    }
    const older = Math.min(from, rowsFor(view.top - oldest.top, near))
    const newer = Math.min(rows().length - to, rowsFor(newest.bottom - view.bottom, near))
    from -= older
    to += newer

    // Rows go in the frame in which others come: each change has the page laid out.
    const isCrowded = elements.length > mostRows
    const boxes = (start: number, end?: number) =>
      elements.slice(start, end).map((element) => element.getBoundingClientRect())
    if (newer || (isCrowded && !older))
      from += boxes(0, 2 * rowsPerFrame).filter(({ bottom }) => view.top - bottom > far).length
    if (older || (isCrowded && !newer)) {
      const left = boxes(-2 * rowsPerFrame).filter(({ top }) => top - view.bottom > far)
      to -= left.length
      left.forEach(({ height }, index) => heights.set(rows()[to + index]!.key, height))
    }

    // Room for the rest is made in one go, or once for each of its rows.
    const missing = span.value.from * usualRowPx - emptyPx()
    if (missing > 0 && emptyPx() < near)
      minHeight.value = (content.value?.getBoundingClientRect().height ?? 0) + missing

    const isDone = !isNew && from === span.value.from && to === span.value.to
    isNew = false
    if (!isDone) span.value = { from, to }
    return !isDone
  }

  return {
    drawn,
    newerPx,
    minHeight,
    emptyPx,
    showNewest,
    reveal,
    follow,
    isStartDrawn: () => span.value.from === 0,
  }
}
