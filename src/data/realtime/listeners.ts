/** Callbacks in the order in which they came. One that fails is logged and does not keep the next from running. */
export function createListeners<Args extends unknown[]>(failure: string) {
  const listeners = new Set<(...args: Args) => void>()
  return {
    /** Answers how to stop. */
    add(listener: (...args: Args) => void): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    call(...args: Args): void {
      for (const listener of listeners) {
        try {
          listener(...args)
        } catch (error) {
          console.error(failure, error)
        }
      }
    },
  }
}
