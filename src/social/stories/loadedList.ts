import { ref, shallowRef } from 'vue'
import { holdSession } from '@/core/session/generation'
import { listOf } from '@/data/wireFields'

/** A list that the service answers as a whole. Loading fails as the request does, and what was there stays. */
export function createLoadedList<Item>(fetch: () => Promise<Item[]>) {
  const items = shallowRef<readonly Item[]>([])
  const isLoading = ref(false)
  const isLoaded = ref(false)
  let asked = 0
  /** Which request the list is the answer to */
  let shown = 0
  let outdatings = 0

  /** An answer that a newer one has overtaken is dropped. */
  async function refresh(): Promise<void> {
    const mine = (asked += 1)
    const holds = holdSession()
    const answer = await fetch()
    if (!holds() || mine < shown) return
    shown = mine
    items.value = listOf(answer) as Item[]
  }

  return {
    items,
    isLoading,
    isLoaded,
    refresh,
    /** Loads it once; after a failure the next call tries again. */
    async ensure(): Promise<void> {
      if (isLoading.value || isLoaded.value) return
      const holds = holdSession()
      const before = outdatings
      isLoading.value = true
      try {
        await refresh()
        if (holds()) isLoaded.value = before === outdatings
      } finally {
        if (holds()) isLoading.value = false
      }
    },
    /** The next `ensure` loads it again. */
    outdate(): void {
      outdatings += 1
      isLoaded.value = false
    },
    reset(): void {
      items.value = []
      isLoading.value = isLoaded.value = false
    },
  }
}
