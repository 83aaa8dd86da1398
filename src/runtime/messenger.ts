// What the session and the notification taps ask of the messenger.
import { waitAtMost } from '@/core/async'
import type { Messenger } from '@/core/messenger'
import { deleteDatabase } from '@/data/database'
import { messengerRealtime } from '@/data/realtime/client'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { bindMessengerNetwork } from './networkHooks'
import { useMessengerRuntimeStore } from './runtime'

const listWaitMs = 1500

export const messenger: Messenger = {
  bindNetwork: bindMessengerNetwork,
  init: (userId) => useMessengerRuntimeStore().init(userId),
  dispose: () => useMessengerRuntimeStore().dispose(),
  deleteDatabase,
  async prepareThread(conversationId) {
    useMessagesStore().beginThreadLoad(conversationId)
    messengerRealtime.reconnect()
    const runtime = useMessengerRuntimeStore()
    // A new chat is opened more easily once the list knows it; on a bad network the tap must not seem lost.
    if (runtime.isReady) await waitAtMost(listWaitMs, useConversationsStore().refresh())
    return runtime.isReady
  },
  loadThread: async (conversationId) =>
    useMessagesStore().loadThread(conversationId, useMessengerRuntimeStore().userId, { forceSync: true }),
  markRead: (conversationId) => useMessagesStore().markConversationRead(conversationId, { force: true }),
}
