// Whether the device has a connection. The phone knows better than its web view, which is asked when the phone does not
// answer.
import { Network } from '@capacitor/network'
import { isPhone } from './device'
import { listenTo } from './listener'

export async function isNetworkOnline(): Promise<boolean> {
  if (isPhone()) {
    try {
      return (await Network.getStatus()).connected
    } catch {
      // ask the web view
    }
  }
  return typeof navigator === 'undefined' || navigator.onLine !== false
}

/** Calls back whenever the connection comes (true) or goes (false). Answers how to stop. */
export function onNetworkChange(callback: (connected: boolean) => void): () => void {
  if (isPhone())
    return listenTo(() => Network.addListener('networkStatusChange', ({ connected }) => callback(connected)))
  const came = () => callback(true)
  const went = () => callback(false)
  addEventListener('online', came)
  addEventListener('offline', went)
  return () => {
    removeEventListener('online', came)
    removeEventListener('offline', went)
  }
}
