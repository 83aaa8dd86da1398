import { watch } from 'vue'
import { useMessengerRuntimeStore } from './runtime'

/** For what could not be loaded, or was announced to nobody, while there was no connection. */
export function onReconnect(callback: () => void): void {
  const runtime = useMessengerRuntimeStore()
  watch(
    () => runtime.isWsConnected,
    (isConnected) => isConnected && callback(),
  )
}
