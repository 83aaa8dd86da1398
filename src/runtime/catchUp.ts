// What happens while there is no connection is told by nobody: once it stands, everything on screen is asked for again.
import { getSessionUserId } from '@/core/session/generation'
import { isGone } from '@/data/chatTransport'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import { signRefused } from '@/data/signedMedia'
import { useCommentsStore } from '@/data/stores/comments'
import { usePresenceStore } from '@/data/stores/presence'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { usePinnedMessagesStore } from '@/messages/pinnedMessagesStore'

/** `isConnected` is false when only the app came to the front: nobody knows then where the network leads. */
export function catchUp(viewerId: string, isConnected = true): void {
  const messages = useMessagesStore()
  const open = messages.activeConversationId
  if (open !== null) {
    void messages.refreshOpenThread(viewerId)
    void useCommentsStore().refresh(open)
    usePinnedMessagesStore()
      .ensure(open)
      .catch(() => {}) // the chat does without them
  }
  void refreshChatList()
  void usePinnedMessagesStore().refreshLoaded()
  void messages.flushMediaOutboxQueue({ isHopeful: isConnected })
  usePeerProfilesStore().askAgain()
  signRefused()
}

export async function refreshChatList(): Promise<void> {
  const conversations = useConversationsStore()
  await conversations.refresh()
  if (conversations.error) tryAgainWhileConnected(refreshChatList)
  else await endChatTakenAway()
  const peers = conversations.items.flatMap(({ peerUserId }) => peerUserId ?? [])
  await usePresenceStore().recheckOnline(peers)
}

/** The open chat may have been deleted, or its reader removed from it, while nobody could say so. */
async function endChatTakenAway(): Promise<void> {
  const conversations = useConversationsStore()
  const messages = useMessagesStore()
  const open = messages.activeConversationId
  if (open === null || conversations.byId.has(open)) return
  try {
    await conversations.ensureConversation(open)
    // Its reader may have deleted it for themselves, in another window.
    await messages.refreshOpenThread(getSessionUserId())
    usePinnedMessagesStore()
      .refresh(open)
      .catch(() => {})
  } catch (error) {
    if (!isGone(error)) return
    messages.clearThread(open)
    await conversations.removeLocalConversation(open)
  }
}
