import { onScopeDispose, watch, type Ref } from 'vue'

/** A thread lies over its chat: the topmost counts. */
const heights: { px: number }[] = []

function lift(): void {
  document.documentElement.style.setProperty('--composer-lift', `${heights.at(-1)?.px ?? 0}px`)
}

/** On phones the voice room's bar floats above what one writes with, however high a draft and its files make that. */
export function useVoiceBarLift(element: Readonly<Ref<HTMLElement | null>>): void {
  const height = { px: 0 }
  heights.push(height)
  const observer = new ResizeObserver(([entry]) => {
    height.px = entry!.contentRect.height
    lift()
  })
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
    lift()
  })
}
