// Brings what the service says over the socket to the store that keeps it.
import { fetchCurrentUser } from '@/core/session/useAuth'
import { normalizeReactionEvent, type RealtimeEvent } from '@/data/realtime/protocol'
import { useCommentsStore } from '@/data/stores/comments'
import { usePresenceStore } from '@/data/stores/presence'
import { useTypingStore } from '@/data/stores/typing'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { usePinnedMessagesStore } from '@/messages/pinnedMessagesStore'
import { isCallEvent, onCallEvent } from './callEvents'
import { applyPrivacySettingsChangedOnDevice, renewPerson } from './privacyCache'

/** Never fails. */
export async function routeEvent(event: RealtimeEvent, viewerId: string): Promise<void> {
  // Waiting inside the try catches a store that throws at once as well as one whose promise fails
  // later, so one bad event does not stop those after it.
  try {
    await route(event, viewerId)
  } catch (error) {
    console.error(`[messenger] ${event.type} failed:`, error)
  }
}

/**
 * Answers whatever the store answers, a promise or not, so that routeEvent can wait for it and
 * report its failure. A type without a case here falls through and changes nothing.
 */
function route(event: RealtimeEvent, viewerId: string): unknown {
  if (isCallEvent(event)) return onCallEvent(event)
  const messages = useMessagesStore()
  switch (event.type) {
    case 'message.created':
      return messages.onRemoteMessage(event.payload, viewerId)
    case 'message.updated':
      return messages.onRemoteMessageUpdated(event.payload, viewerId)
    case 'message.deleted':
      return messages.onRemoteMessageDeleted(event.payload.conversationId, event.payload.messageId)
    case 'message.read':
      return messages.onRemoteMessageRead(event.payload, viewerId)
    case 'message.listened':
      return messages.onRemoteVoiceListened(event.payload)
    case 'reaction.updated': {
      const update = normalizeReactionEvent(event.payload)
      // An event that cannot be normalized gives nothing to apply and is dropped.
      return update && messages.onRemoteReactionUpdated(update, viewerId)
    }
    case 'message.pinned':
      // A pin is kept twice, on the message and in the list of pins of its chat; both have to
      // learn of it.
      return Promise.all([
        messages.onRemoteMessagePinned(event.payload),
        usePinnedMessagesStore().onRemotePinned(event.payload),
      ])
    case 'message.unpinned':
      usePinnedMessagesStore().onRemoteUnpinned(event.payload.conversationId, event.payload.messageId)
      // The same method takes pins and unpins. It is not told the type of the event, so the
      // payload alone has to say which it was.
      return messages.onRemoteMessagePinned(event.payload)
    case 'comments.updated':
      return useCommentsStore().apply(event.payload.messageId, event.payload.comments)

    case 'conversation.updated':
      return useConversationsStore().applyRemoteConversation(event.payload)
    case 'conversation.deleted':
      // The messages go before the chat leaves the list, the same order as in endChatTakenAway:
      // whoever sees the chat gone finds its thread empty too.
      messages.clearThread(event.payload.conversationId)
      return useConversationsStore().removeLocalConversation(event.payload.conversationId)

    case 'user.online':
      return usePresenceStore().setOnline(event.payload.userId)
    case 'user.offline':
      return usePresenceStore().setOffline(event.payload.userId, event.payload.lastSeenAt)
    case 'user.profile.updated':
      // Not waited for: the profile that others see is renewed beside it, for the viewer as for
      // anybody else.
      if (event.payload.userId === viewerId) void fetchCurrentUser() // changed on another device
      return renewPerson(event.payload.userId)
    case 'contacts.book.invalidate':
      return applyPrivacySettingsChangedOnDevice()

    case 'typing.started':
      return useTypingStore().setTyping(event.payload.conversationId, event.payload.userId)
    case 'typing.stopped':
      return useTypingStore().removeTyping(event.payload.conversationId, event.payload.userId)
  }
}
