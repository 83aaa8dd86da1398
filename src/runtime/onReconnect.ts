import { onScopeDispose, watch } from 'vue'
import { useAppForeground } from '@/core/foreground'
import { onChangeInOtherWindow } from '@/core/otherWindows'
import { useMessengerRuntimeStore } from './runtime'

/** For what could not be loaded, or was announced to nobody, while there was no connection. */
export function onReconnect(callback: () => void): void {
  const runtime = useMessengerRuntimeStore()
  watch(
    () => runtime.isWsConnected,
    (isConnected) => isConnected && callback(),
  )
}

/**
 * For what changes without an event: it may have done so while nobody looked or there was no connection, and may do so in
 * another window.
 */
export function onReturn(callback: () => void): void {
  onReconnect(callback)
  onScopeDispose(onChangeInOtherWindow(callback))
  watch(useAppForeground(), (isBack) => isBack && callback())
}
