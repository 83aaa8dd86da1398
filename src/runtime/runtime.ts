// The messenger of the signed-in user: opens the local database, routes what the service says to the stores, and leaves
// nothing behind when the user goes.
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { resetUserData } from '@/core/userDataReset'
import { initDatabase, onLateCache } from '@/data/database'
import { failInterruptedSends } from '@/data/messageDao/messages'
import { messengerRealtime } from '@/data/realtime/client'
import type { ConnectionState } from '@/data/realtime/connectionCore'
import { usePresenceStore } from '@/data/stores/presence'
import { useTypingStore } from '@/data/stores/typing'
import { useMessagesStore } from '@/messages/messagesStore'
import { changeCache } from '@/messages/repository/cacheQueue'
import { loseStep } from '@/messages/repository/continuity'
import { cacheUnsent } from '@/messages/store/localCopy'
import { catchUp } from './catchUp'
import { routeEvent } from './events'

interface Start {
  userId: string
  done: Promise<void>
}

export const useMessengerRuntimeStore = defineStore('messenger.runtime', () => {
  const userId = ref<string | null>(null)
  /** The database is open and events reach the stores; the connection may still be on its way. */
  const isReady = ref(false)
  const wsConnectionState = ref<ConnectionState>('disconnected')

  let start: Start | null = null
  let subscriptions: (() => void)[] = []

  /** Completes when the messenger is ready. Asked again for the same user, it answers the same start. */
  function init(id: string): Promise<void> {
    if (start?.userId === id) return start.done
    const left = start ? dispose() : Promise.resolve()
    const mine: Start = { userId: id, done: left.then(() => open(id, () => start === mine)) }
    start = mine
    return mine.done
  }

  /** `isWanted` turns false when the user leaves meanwhile: then nothing may be connected any more. */
  async function open(id: string, isWanted: () => boolean): Promise<void> {
    if (isWanted()) await initDatabase(id)
    if (isWanted()) await Promise.all([usePresenceStore().loadFromCache(), changeCache(failInterruptedSends)])
    if (!isWanted()) return
    userId.value = id
    subscriptions = [
      messengerRealtime.subscribe((event) => void routeEvent(event, id)),
      messengerRealtime.onConnectionStateChange((state) => (wsConnectionState.value = state)),
      messengerRealtime.onConnectionOpen(() => catchUp(id)),
    ]
    isReady.value = true
    void useMessagesStore().showUnsent()
    void messengerRealtime.connect(id) // not awaited: the cached chats show without a network
    void useMessagesStore().resumeMediaOutbox()
  }

  /** It has none of what happened since the start, and perhaps what another tab could not send. */
  async function welcomeDatabase(): Promise<void> {
    const id = userId.value
    if (!id) return
    loseStep()
    await changeCache(failInterruptedSends)
    await useMessagesStore().showUnsent()
    if (userId.value !== id) return
    cacheUnsent()
    void useMessagesStore().resumeMediaOutbox()
    catchUp(id, false)
  }
  onLateCache(() => void welcomeDatabase())

  async function dispose(): Promise<void> {
    start = null
    for (const unsubscribe of subscriptions) unsubscribe()
    subscriptions = []
    messengerRealtime.disconnect()
    userId.value = null
    isReady.value = false
    wsConnectionState.value = 'disconnected'
    usePresenceStore().clear()
    useTypingStore().clear()
    await resetUserData()
  }

  return {
    isReady,
    userId,
    wsConnectionState,
    isWsConnected: computed(() => wsConnectionState.value === 'connected'),
    init,
    dispose,
  }
})
