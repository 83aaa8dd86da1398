import { holdSession } from './session/generation'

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

/** Windows that want the same wait for each other. A page without locks, in an old web view, knows of no others. */
export const inTurnWithWindows = <Result>(name: string, work: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request(name, work) : work()

interface Loading {
  holds: () => boolean
  isOutdated: boolean
  isWantedAgain: boolean
  done: Promise<void>
}

/**
 * For what is loaded more than once while it changes. Asked for during a load, it is loaded once more after it. The work
 * asks `isCurrent` after each `await`, before it writes anything: that is false once another user is here, or once a
 * change was written here that the answer may not know of (`outdate`); then, too, it is loaded once more.
 */
export function createLoader<Key = void>(work: (isCurrent: () => boolean, key: Key) => Promise<void>) {
  const running = new Map<Key, Loading>()

  async function repeat(key: Key, loading: Loading): Promise<void> {
    let last: Promise<void>
    do {
      loading.isOutdated = loading.isWantedAgain = false
      last = work(() => loading.holds() && !loading.isOutdated, key)
      await last.catch(() => {})
    } while (loading.holds() && (loading.isOutdated || loading.isWantedAgain))
    if (running.get(key) === loading) running.delete(key)
    return last
  }

  return {
    /** Settles as the last load does, which began after this call. */
    load(key: Key): Promise<void> {
      const before = running.get(key)
      if (before?.holds()) {
        before.isWantedAgain = true
        return before.done
      }
      const loading = {
        holds: holdSession(),
        isOutdated: false,
        isWantedAgain: false,
        done: Promise.resolve(),
      }
      running.set(key, loading)
      return (loading.done = repeat(key, loading))
    },
    outdate(key: Key): void {
      const loading = running.get(key)
      if (loading) loading.isOutdated = true
    },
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

/**
 * Works with the same key run one after another, whatever becomes of each. One that gets no answer holds up those behind
 * it for `mostMs` at the most.
 */
export function createTurns<Key>(mostMs: number) {
  const last = new Map<Key, Promise<void>>()
  return {
    take<T>(key: Key, work: () => Promise<T>): Promise<T> {
      const before = last.get(key) ?? Promise.resolve()
      const turn = before.then(work)
      const over = before.then(() => waitAtMost(mostMs, turn))
      last.set(key, over)
      void over.then(() => last.get(key) === over && last.delete(key))
      return turn
    },
    clear: (): void => last.clear(),
  }
}
