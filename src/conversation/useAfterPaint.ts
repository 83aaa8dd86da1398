import { onBeforeUnmount, onMounted, readonly, ref, type Ref } from 'vue'

const longestWaitMs = 150

/** Turns true once the calling component is on the screen: what can wait until then must not hold up its first frames. */
export function useAfterPaint(): Readonly<Ref<boolean>> {
  const isPainted = ref(false)
  let isGone = false
  const begin = () => (isPainted.value = !isGone)
  const beginWhenIdle = () =>
    'requestIdleCallback' in window
      ? requestIdleCallback(begin, { timeout: longestWaitMs })
      : setTimeout(begin, longestWaitMs)
  onMounted(() => requestAnimationFrame(beginWhenIdle))
  onBeforeUnmount(() => (isGone = true))
  return readonly(isPainted)
}
