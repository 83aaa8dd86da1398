import { isAppInForeground } from '@/core/foreground'
import { messengerRealtime } from './client'

const retryMs = 3000

/** What is to be read again over this connection; null while there is none. */
let waiting: Set<() => unknown> | null = null
messengerRealtime.onConnectionStateChange(
  (state) => void (waiting = state === 'connected' ? new Set() : null),
)

/**
 * For a reading that failed though the socket stands: one service may be ill while the others are well. However often the
 * same function asks, it is called once, and not before somebody looks. Without a connection there is nothing to do:
 * everything is read anew when it is back.
 */
export function tryAgainWhileConnected(read: () => unknown): void {
  const held = waiting
  if (!held || held.has(read)) return
  held.add(read)
  const timer = setInterval(() => {
    if (held === waiting && !isAppInForeground()) return
    clearInterval(timer)
    held.delete(read)
    if (held === waiting) read()
  }, retryMs)
}
