// Messages that somebody deletes, sent or not, and whole histories.
import { holdSession, StaleSessionError } from '@/core/session/generation'
import { deleteCachedConversationMessages, deleteCachedMessage } from '@/data/messageDao/messages'
import type { Message } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { isTempMessageId } from '../messageRules'
import { previewsOf, revokePreviews } from '../pendingAttachment'
import { usePinnedMessagesStore } from '../pinnedMessagesStore'
import { changeCache } from '../repository/cacheQueue'
import { clearConversationHistory } from '../repository/conversations'
import { takeBackMedia } from '../repository/mediaSend'
import { deleteServerMessage, type DeleteScope } from '../repository/messages'
import { changeTurns } from '../repository/turns'
import { voicePlaybackStore as player } from '../voicePlaybackStore'
import { clearThread } from './jumps'
import {
  findMessage,
  forgetMessage,
  hasMore,
  holdHistory,
  isDetachedFromLatest,
  listOf,
  noteCleared,
  setList,
  stretches,
} from './state'
import { serverIdsOf } from './thread'

/** The message 0 stands for the whole history. */
export function onRemoteMessageDeleted(conversationId: number, messageId: number): void {
  if (messageId === 0) emptyHistory(conversationId)
  else if (messageId > 0) {
    forgetMessage(conversationId, messageId)
    player.forget(conversationId, messageId)
    usePinnedMessagesStore().onRemoteUnpinned(conversationId, messageId)
    void changeCache(() => deleteCachedMessage(conversationId, messageId))
  }
}

/** Fails when the service refuses. */
export async function deleteMessage(
  conversationId: number,
  messageId: number,
  scope: DeleteScope = 'for_me',
  options?: { deleteComments?: boolean },
): Promise<void> {
  if (isTempMessageId(messageId)) {
    const copy = findMessage(conversationId, messageId)
    forgetMessage(conversationId, messageId)
    player.forget(conversationId, messageId)
    void takeBackMedia(messageId)
    if (copy) revokePreviews(previewsOf(copy), listOf(conversationId))
    if (copy) showLastWithout(copy)
    await changeCache(() => deleteCachedMessage(conversationId, messageId))
    return
  }
  try {
    const holds = holdSession()
    await changeTurns.take(messageId, async () => {
      if (!holds()) throw new StaleSessionError()
      await deleteServerMessage(conversationId, messageId, scope, options)
    })
  } catch (error) {
    console.error('[messagesStore] deleteMessage failed:', error)
    throw error
  }
  const deleted = findMessage(conversationId, messageId)
  onRemoteMessageDeleted(conversationId, messageId)
  if (deleted) showLastWithout(deleted)
}

/** The service may tell others only what the last message is now, and never knew one that was not sent. */
function showLastWithout(deleted: Message): void {
  const { conversationId } = deleted
  if (!isDetachedFromLatest(conversationId))
    useConversationsStore().dropLastMessage(deleted, listOf(conversationId)[0])
}

/** Fails when the service refuses. */
export async function clearHistory(conversationId: number): Promise<void> {
  const holds = holdHistory(conversationId)
  await clearConversationHistory(conversationId)
  // The event may have come first, and new messages after it.
  if (!holds()) return
  emptyHistory(conversationId)
  if (!listOf(conversationId).length) useConversationsStore().showNoLastMessage(conversationId)
}

function emptyHistory(conversationId: number): void {
  noteCleared(conversationId)
  const isOnItsWay = ({ id, status }: Message) => isTempMessageId(id) && status === 'sending'
  const gone = listOf(conversationId).filter((message) => !isOnItsWay(message))
  for (const { id } of gone) if (isTempMessageId(id)) void takeBackMedia(id)
  // Whoever reads far back has a list that ends before the last message.
  const last = useConversationsStore().byId.get(conversationId)?.lastMessageId ?? 0
  const newest = Math.max(last, stretches.get(conversationId)?.newest ?? 0, ...serverIdsOf(gone))
  // What a load or a jump is about to bring is from before.
  clearThread(conversationId)
  setList(conversationId, listOf(conversationId).filter(isOnItsWay))
  // The list has all there is: nothing.
  stretches.set(conversationId, { oldest: 0, newest })
  hasMore.set(conversationId, false)
  player.forget(conversationId)
  usePinnedMessagesStore().onHistoryCleared(conversationId)
  void changeCache(() => deleteCachedConversationMessages(conversationId))
}
