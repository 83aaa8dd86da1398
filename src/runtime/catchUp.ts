// What happens while there is no connection is told by nobody: once it stands, everything on screen is asked for again.
import { signRefused } from '@/data/signedMedia'
import { useCommentsStore } from '@/data/stores/comments'
import { usePresenceStore } from '@/data/stores/presence'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { usePinnedMessagesStore } from '@/messages/pinnedMessagesStore'
import { tryAgainWhileConnected } from '@/messages/repository/continuity'

export function catchUp(viewerId: string): void {
  const messages = useMessagesStore()
  const open = messages.activeConversationId
  if (open !== null) {
    // Somebody who reads far back in the history must not be thrown to the newest message.
    if (!messages.isDetachedFromLatest(open))
      void messages
        .loadThread(open, viewerId, { forceSync: true })
        .then(() => messages.markConversationRead(open))
    void useCommentsStore().refresh(open)
  }
  void refreshChatList()
  void usePinnedMessagesStore().refreshLoaded()
  void messages.flushMediaOutboxQueue()
  signRefused()
}

async function refreshChatList(): Promise<void> {
  const conversations = useConversationsStore()
  await conversations.refresh()
  if (conversations.error) tryAgainWhileConnected(refreshChatList)
  const peers = conversations.items.flatMap(({ peerUserId }) => peerUserId ?? [])
  await usePresenceStore().recheckOnline(peers)
}
