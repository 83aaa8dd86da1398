// A changed text takes the place of the old one wherever that stands: in the list, above its answers, among the chats and
// the pinned messages, and in the cache.
import { getCachedMessage, updateCachedMessageContent, type TextChange } from '@/data/messageDao/messages'
import type { LinkPreview, Message } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { usePinnedMessagesStore } from '../pinnedMessagesStore'
import { changeCache } from '../repository/cacheQueue'
import { findMessage, patchMessage, patchReplies } from './state'

export function showEdit(conversationId: number, messageId: number, change: TextChange): void {
  const { content } = change
  const edited = patchMessage(conversationId, messageId, change)
  if (edited) useConversationsStore().applyLastMessageToConversation(edited)
  patchReplies(conversationId, messageId, ({ quote }) => ({
    body: content,
    quoteStale: quote !== null && !content?.includes(quote),
  }))
  void usePinnedMessagesStore().onMessageEdited(conversationId, messageId)
  void changeCache(() => updateCachedMessageContent(conversationId, messageId, change))
}

/** It comes with the text as it was when the service began to look, which may have been changed since. */
export function showLatePreview(
  conversationId: number,
  messageId: number,
  linkPreview: LinkPreview | null,
): void {
  const belongsTo = ({ content, isEdited }: Message) =>
    !isEdited || !linkPreview || Boolean(content?.includes(linkPreview.url))
  const held = findMessage(conversationId, messageId)
  if (held && belongsTo(held)) patchMessage(conversationId, messageId, { linkPreview })
  void changeCache(async () => {
    const cached = await getCachedMessage(conversationId, messageId)
    if (cached && belongsTo(cached))
      await updateCachedMessageContent(conversationId, messageId, { ...cached, linkPreview })
  })
}
