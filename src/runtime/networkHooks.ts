// Keeps the connection in step with the device's network, and with the app's return to the front.
import { watch } from 'vue'
import { connectivityState } from '@/core/connectivity'
import { onChangeInOtherWindow } from '@/core/otherWindows'
import { onLookAgain } from '@/core/platform/lifecycle'
import { onNetworkChange } from '@/core/platform/network'
import { messengerRealtime } from '@/data/realtime/client'
import { useMessagesStore } from '@/messages/messagesStore'
import { catchUp, refreshChatList } from './catchUp'
import { useMessengerRuntimeStore } from './runtime'

let isBound = false

/** Follows the device for the life of the process, whoever is signed in; asked again, it does nothing. */
export function bindMessengerNetwork(): void {
  if (isBound) return
  isBound = true
  onNetworkChange((isOnline) => {
    if (!isOnline) return messengerRealtime.notifyNetworkOffline()
    messengerRealtime.reconnect()
    void useMessagesStore().flushMediaOutboxQueue()
  })
  // A line may die behind a network that stands: its socket looks open for ever.
  watch(
    () => connectivityState.value === 'ok',
    (isReached) => messengerRealtime.reconnect(!isReached),
  )
  // No event tells of pins and of one's own names for others.
  onChangeInOtherWindow(() => void (useMessengerRuntimeStore().isReady && refreshChatList()))
  // What came while nobody looked is read now.
  onLookAgain(() => {
    if (messengerRealtime.reconnect()) return // all is asked for when the other one is open
    const { isReady, userId } = useMessengerRuntimeStore()
    if (isReady && userId) catchUp(userId, false)
  })
}
