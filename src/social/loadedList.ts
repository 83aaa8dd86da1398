import { ref, shallowRef } from 'vue'
import { createLoader } from '@/core/async'
import { holdSession } from '@/core/session/generation'
import { listOf } from '@/data/wireFields'

export type LoadedList<Item> = ReturnType<typeof createLoadedList<Item>>

/** A list that the service answers as a whole. Loading fails as the request does, and what was there stays. */
export function createLoadedList<Item>(fetch: () => Promise<Item[]>) {
  const items = shallowRef<readonly Item[]>([])
  const isLoading = ref(false)
  const isLoaded = ref(false)
  const hasFailed = ref(false)
  const loader = createLoader(async (isCurrent) => {
    const answer = await fetch()
    if (!isCurrent()) return
    items.value = listOf(answer) as Item[]
    isLoaded.value = true // though it may be asked for once more
    isLoading.value = false
  })

  /** What is known of it stays meanwhile. */
  async function refresh(): Promise<void> {
    if (isLoaded.value) return loader.load()
    const holds = holdSession()
    isLoading.value = true
    try {
      await loader.load()
    } catch (error) {
      if (holds()) hasFailed.value = true
      throw error
    } finally {
      if (holds()) isLoading.value = false
    }
  }

  return {
    items,
    isLoading,
    isLoaded,
    /** At least once */
    hasFailed,
    refresh,
    /** Loads it once; after a failure the next call tries again. */
    async ensure(): Promise<void> {
      if (!isLoading.value && !isLoaded.value) await refresh()
    },
    change(next: readonly Item[]): void {
      loader.outdate()
      items.value = next
    },
    /** The next `ensure` loads it again. */
    outdate(): void {
      loader.outdate()
      isLoaded.value = false
    },
    reset(): void {
      items.value = []
      isLoading.value = isLoaded.value = hasFailed.value = false
    },
  }
}
