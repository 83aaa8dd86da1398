import { computed, onBeforeUnmount, onMounted, ref } from 'vue'

/** Rows beyond either edge that are ready before they are scrolled to */
const spareRows = 8
/** The list is drawn anew once in so many rows, not with each. */
const stepRows = 4

/**
 * A list of equal rows draws those on screen and a few around them: with hundreds of chats it opens as fast as with ten.
 * `scrolled` answers how much of the list has gone beyond the upper edge, in px.
 */
export function useRowWindow(scrolled: () => number, rowHeight: number) {
  const step = ref(0)
  const rowsOnScreen = ref(0)
  /** The first picture does not wait for rows that nobody sees in it. */
  const spare = ref(0)

  const measure = () => (rowsOnScreen.value = Math.ceil(innerHeight / rowHeight))
  measure()
  onMounted(() => {
    addEventListener('resize', measure)
    requestAnimationFrame(() => setTimeout(() => (spare.value = spareRows)))
  })
  onBeforeUnmount(() => removeEventListener('resize', measure))

  return {
    /** Also for each key: the browser tells of a scroll with the next frame only, and a quick hand has left the rows by then. */
    onScroll: () => (step.value = Math.max(0, Math.floor(scrolled() / rowHeight / stepRows))),
    first: computed(() => Math.max(0, step.value * stepRows - spare.value)),
    /** Exclusive. Away from the top, the first rows may lie beyond the edge. */
    last: computed(() => (step.value && (step.value + 1) * stepRows) + rowsOnScreen.value + spare.value),
  }
}
