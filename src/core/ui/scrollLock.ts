/** Two sheets may lock the same element and close in any order: the last one to let go gives the scrolling back. */
const locks = new Map<HTMLElement, { holders: number; overflow: string; gutter: string }>()

const hasScrollbar = (element: HTMLElement): boolean =>
  element === document.body
    ? innerWidth > document.documentElement.clientWidth
    : element.offsetWidth > element.clientWidth

/** Stops the element from scrolling until the answered function is called. */
export function lockScroll(element: HTMLElement): () => void {
  const { style } = element
  const lock = locks.get(element) ?? { holders: 0, overflow: style.overflow, gutter: style.scrollbarGutter }
  if (lock.holders === 0) {
    locks.set(element, lock)
    // Without the scrollbar's room the page would jump sideways.
    if (hasScrollbar(element)) style.scrollbarGutter = 'stable'
    style.overflow = 'hidden'
  }
  lock.holders += 1

  let held = true
  return () => {
    if (!held) return
    held = false
    lock.holders -= 1
    if (lock.holders > 0) return
    style.overflow = lock.overflow
    style.scrollbarGutter = lock.gutter
    locks.delete(element)
  }
}
