// Tells many elements when they come to the screen and when they leave it, with one observer for all of them.
import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

type Listener = (isThere: boolean) => void

function createWatcher(options: IntersectionObserverInit & { scrollMargin?: string }) {
  const listeners = new WeakMap<Element, Listener>()
  let observer: IntersectionObserver | undefined
  return (element: Element, listener: Listener): (() => void) => {
    if (typeof IntersectionObserver === 'undefined') {
      listener(true)
      return () => {}
    }
    observer ??= new IntersectionObserver((entries) => {
      for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting)
    }, options)
    listeners.set(element, listener)
    observer.observe(element)
    return () => observer?.unobserve(element)
  }
}

// The first margin is for the page, the second for the lists that scroll in it.
/** Calls back when the element is within 300 px of the screen, and when it is no longer. Answers how to stop. */
export const watchNearScreen = createWatcher({ rootMargin: '300px', scrollMargin: '300px' })
/** The same for when it can be seen. */
export const watchOnScreen = createWatcher({ threshold: 0.01 })

/** Whether this element of the calling component can be seen */
export function useOnScreen(element: Readonly<Ref<Element | null>>): Readonly<Ref<boolean>> {
  const isSeen = ref(false)
  let stop: (() => void) | undefined
  onMounted(() => (stop = watchOnScreen(element.value!, (isThere) => (isSeen.value = isThere))))
  onBeforeUnmount(() => stop?.())
  return isSeen
}
