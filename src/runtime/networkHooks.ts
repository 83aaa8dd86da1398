// Keeps the connection in step with the device's network, and with the app's return to the front.
import { onChangeInOtherWindow } from '@/core/otherWindows'
import { isPhone } from '@/core/platform/device'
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
  // No event tells of pins and of one's own names for others.
  onChangeInOtherWindow(() => void (useMessengerRuntimeStore().isReady && refreshChatList()))
  // What came while nobody looked is read now.
  onLookAgain(() => {
    // A phone may have slept through events on a connection that still looks open.
    if (isPhone()) messengerRealtime.reconnect()
    const { isReady, userId } = useMessengerRuntimeStore()
    if (isReady && userId) catchUp(userId, false)
  })
}
