/** Calls with the same key that come while one is under way share its answer. */
export function shareRunning<Key, Result>(
  work: (key: Key) => Promise<Result>,
): (key: Key) => Promise<Result> {
  const running = new Map<Key, Promise<Result>>()
  return (key) => {
    const run = running.get(key) ?? work(key).finally(() => running.delete(key))
    running.set(key, run)
    return run
  }
}

/** A signal that gives up after so long. The browser's own `AbortSignal.timeout` is missing in iOS 15. */
export function abortAfter(ms: number): AbortSignal {
  const controller = new AbortController()
  setTimeout(() => controller.abort(), ms)
  return controller.signal
}

/** Completes when the work has settled, well or badly, or when the time is up; the work then goes on by itself. */
export async function waitAtMost(ms: number, work: Promise<unknown>): Promise<void> {
  let timer: ReturnType<typeof setTimeout>
  const timeUp = new Promise<void>((resolve) => (timer = setTimeout(resolve, ms)))
  const done = work.then(
    () => {},
    () => {},
  )
  await Promise.race([done, timeUp]).finally(() => clearTimeout(timer))
}
