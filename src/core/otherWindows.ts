// What the windows of one browser, all of the same user, tell each other.
import { readonly, ref } from 'vue'

/** The service has no event for everything that its user changes. The window where it happens tells those beside it. */
const changes = new BroadcastChannel('parlivo-changes')

export const tellOtherWindows = (): void => changes.postMessage(null)

/** Answers how to stop. */
export function onChangeInOtherWindow(callback: () => void): () => void {
  changes.addEventListener('message', callback)
  return () => changes.removeEventListener('message', callback)
}

/**
 * Something that is done in one window at a time: whoever begins it takes it from the one before. The window that does it
 * has a lock, which the browser also frees when that window is closed or breaks down. A page without locks, in an old web
 * view or without HTTPS, knows of no others.
 */
export function inOneWindow(name: string) {
  const locks = globalThis.navigator?.locks as LockManager | undefined
  const windows = new BroadcastChannel(name)
  const isElsewhere = ref(false)

  const forget = () => void (isElsewhere.value = false)
  function follow(): void {
    isElsewhere.value = true
    void locks?.request(name, { mode: 'shared' }, forget)
  }
  const look = () =>
    locks?.request(name, { mode: 'shared', ifAvailable: true }, (lock) => (lock ? forget() : follow()))
  windows.onmessage = follow
  void look()
  globalThis.addEventListener?.('pageshow', ({ persisted }) => persisted && look()) // it slept, and heard nothing

  return {
    isElsewhere: readonly(isElsewhere),
    /** Answers how to end it. */
    begin(): () => void {
      isElsewhere.value = false
      let end = () => {}
      const isOver = new Promise<void>((resolve) => (end = resolve))
      const hold = () => {
        windows.postMessage(null)
        return isOver
      }
      locks?.request(name, { steal: true }, hold).catch(() => {}) // taken by another window, which tells it
      return end
    },
  }
}
