// Whether the device has a connection. The phone knows better than its web view, which is asked when the phone does not
// answer.
import { Network, type ConnectionStatus } from '@capacitor/network'
import { isPhone } from './device'
import { listenTo } from './listener'

/** Android's `connected` says whether its own check of the internet succeeded, which tells nothing of our service. */
const isOnline = ({ connectionType }: ConnectionStatus): boolean => connectionType !== 'none'

export async function isNetworkOnline(): Promise<boolean> {
  if (isPhone()) {
    try {
      return isOnline(await Network.getStatus())
    } catch {
      // ask the web view
    }
  }
  return typeof navigator === 'undefined' || navigator.onLine !== false
}

/** A phone repeats itself, at every change of the signal's strength too; only another kind of connection is news. */
function onPhoneNetworkChange(callback: (connected: boolean) => void): () => void {
  let last = Network.getStatus().catch(() => null)
  return listenTo(() =>
    Network.addListener('networkStatusChange', async (status) => {
      const previous = last
      last = Promise.resolve(status)
      const before = await previous
      if (before?.connectionType === status.connectionType) return
      if (before && isOnline(before)) callback(false) // what ran over it is dead, and may not notice for minutes
      if (isOnline(status)) callback(true)
    }),
  )
}

/** Calls back whenever the connection comes (true) or goes (false). Answers how to stop. */
export function onNetworkChange(callback: (connected: boolean) => void): () => void {
  if (isPhone()) return onPhoneNetworkChange(callback)
  const came = () => callback(true)
  const went = () => callback(false)
  addEventListener('online', came)
  addEventListener('offline', went)
  return () => {
    removeEventListener('online', came)
    removeEventListener('offline', went)
  }
}
