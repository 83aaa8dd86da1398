import { onScopeDispose, watch, type WatchSource } from 'vue'
import { useRouter } from 'vue-router'

/**
 * For what leads somewhere else as soon as it is answered: whoever has moved on meanwhile stays where they are. Each wait
 * has a signal that aborts when they go to another page, write something, or ask for something else here, and when one of
 * the `places` changes.
 */
export function useMovingOn(...places: WatchSource[]): () => AbortSignal {
  let waiting = new AbortController()
  const moveOn = () => waiting.abort()
  watch(places, moveOn, { flush: 'sync' })
  onScopeDispose(useRouter().beforeEach(moveOn))
  onScopeDispose(moveOn)
  return () => {
    moveOn()
    const { signal } = (waiting = new AbortController())
    addEventListener('input', moveOn, { signal })
    return signal
  }
}
