// What every store forgets when its user leaves. A store registers once, when it is made. What none of them forgets reaches
// nobody all the same: the next user gets another page (isPageUsed), and an empty storage (forgetUserStorage).

type ResetCallback = () => void | Promise<void>

const callbacks = new Set<ResetCallback>()

export function onUserDataReset(callback: ResetCallback): () => void {
  callbacks.add(callback)
  return () => callbacks.delete(callback)
}

/** Runs every callback, whatever the others do; completes when all have settled. */
export async function resetUserData(): Promise<void> {
  await Promise.all(
    [...callbacks].map(async (callback) => {
      try {
        await callback()
      } catch (error) {
        console.warn('[userData] reset failed:', error)
      }
    }),
  )
}
