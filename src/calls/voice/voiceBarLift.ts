import { computed, onScopeDispose, ref, shallowReactive, watch, type Ref } from 'vue'

/** A thread lies over its chat: the topmost counts. */
const heights = shallowReactive<Readonly<Ref<number>>[]>([])

/** How high what one writes with stands on phones, with a draft and its files, in px: the voice room's bar floats above it. */
export const voiceBarLift = computed(() => heights.at(-1)?.value ?? 0)

export function useVoiceBarLift(element: Readonly<Ref<HTMLElement | null>>): void {
  const height = ref(0)
  heights.push(height)
  const observer = new ResizeObserver(([entry]) => (height.value = entry!.contentRect.height))
  watch(
    element,
    (next) => {
      observer.disconnect()
      if (next) observer.observe(next)
    },
    { flush: 'post', immediate: true },
  )
  onScopeDispose(() => {
    observer.disconnect()
    heights.splice(heights.indexOf(height), 1)
  })
}
