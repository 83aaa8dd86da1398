import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'

/** How high each bar was last time: nearly always it still is, and the page is then laid out only once. */
const lastHeights = new Map<string, number>()

/** The height of an element in whole px. */
export function useOffsetHeight(
  name: 'top bar' | 'bottom bar' | 'wall bar',
  element: Readonly<Ref<HTMLElement | null>>,
): Readonly<Ref<number>> {
  const height = ref(lastHeights.get(name) ?? 0)
  const observer = new ResizeObserver(() => {
    if (!element.value) return
    height.value = element.value.offsetHeight
    lastHeights.set(name, height.value)
  })
  watch(
    element,
    (next) => {
      observer.disconnect()
      if (next) observer.observe(next)
    },
    { flush: 'post', immediate: true },
  )
  onScopeDispose(() => observer.disconnect())
  return readonly(height)
}
