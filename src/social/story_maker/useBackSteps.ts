import { computed, nextTick, ref, type Ref } from 'vue'
import { useHistoryBackClose } from '@/core/navigation/overlayBack'

/** Hands Back to `take` again and again while `isActive` is true: unlike what Back closes, this may stay. */
export function useBackSteps(isActive: Readonly<Ref<boolean>>, take: () => void): void {
  const isReady = ref(true)
  useHistoryBackClose(
    computed(() => isActive.value && isReady.value),
    async () => {
      isReady.value = false
      take()
      await nextTick()
      isReady.value = true
    },
    true,
  )
}
