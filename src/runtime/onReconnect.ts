import { onScopeDispose, watch } from 'vue'
import { useAppForeground } from '@/core/foreground'
import { onChangeInOtherWindow } from '@/core/otherWindows'
import { isOutage } from '@/data/chatTransport'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import { useMessengerRuntimeStore } from './runtime'

/**
 * For what could not be loaded, or was announced to nobody, while there was no connection. One service may also be ill
 * while the connection stands: told of the failure, the answered function has the callback called again, as long as the
 * screen is open.
 */
export function onReconnect(callback: () => void): (failure: unknown) => void {
  const runtime = useMessengerRuntimeStore()
  watch(
    () => runtime.isWsConnected,
    (isConnected) => isConnected && callback(),
  )
  let isOpen = true
  onScopeDispose(() => (isOpen = false), true)
  const again = () => isOpen && callback()
  return (failure) => void (isOutage(failure) && tryAgainWhileConnected(again))
}

/**
 * For what changes without an event: it may have done so while nobody looked or there was no connection, and may do so in
 * another window.
 */
export function onReturn(callback: () => void): (failure: unknown) => void {
  const retry = onReconnect(callback)
  onScopeDispose(onChangeInOtherWindow(callback))
  watch(useAppForeground(), (isBack) => isBack && callback())
  return retry
}
