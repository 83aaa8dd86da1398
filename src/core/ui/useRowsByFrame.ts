import { readonly, ref, watch, type Ref } from 'vue'

/**
 * How many rows of a long list to draw: the first at once, more with each frame. Hundreds made together would hold up the
 * page. What is added to a list that is there already comes at once, too.
 */
export function useRowsByFrame(length: () => number, first = 24, more = 60): Readonly<Ref<number>> {
  const drawn = ref(0)
  watch(
    length,
    (_now, before = 0) => {
      if (drawn.value >= before) drawn.value = before + first
    },
    { immediate: true },
  )
  watch(
    () => drawn.value < length() && drawn.value,
    (isShort) => isShort && requestAnimationFrame(() => (drawn.value += more)),
    { immediate: true },
  )
  return readonly(drawn)
}
