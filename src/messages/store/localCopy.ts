// The message as its sender sees it before the service has it.
import { upsertCachedMessage } from '@/data/messageDao/messages'
import type { Message, MessageReplyRef } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { isTempMessageId, mergeMessageLists, optimisticCreatedAt } from '../messageRules'
import { cacheConversation, changeCache } from '../repository/cacheQueue'
import { chatsWithMessages, findMessage, listOf, patchMessage, setList } from './state'

type Given = Pick<Message, 'id' | 'conversationId' | 'senderId' | 'senderName' | 'type' | 'clientMessageId'>

export const newLocalCopy = (given: Given & Partial<Message>): Message => ({
  content: null,
  status: 'sending',
  isEdited: false,
  isForwarded: false,
  forwardedFromId: null,
  forwardedFromName: null,
  createdAt: optimisticCreatedAt(listOf(given.conversationId)),
  replyTo: null,
  attachments: [],
  reactions: [],
  linkPreview: null,
  postShare: null,
  waveformPeaks: null,
  durationSeconds: null,
  mediaSize: null,
  isListened: false,
  transcript: null,
  pinnedAt: null,
  pinnedBy: null,
  threadRootId: null,
  ...given,
})

/** What an answer shows of the message it answers. */
export const replyReference = (original: Message, quote: string | null = null): MessageReplyRef => ({
  id: original.id,
  senderId: original.senderId,
  senderName: original.senderName,
  body: original.content,
  type: original.type,
  hasAttachments: original.attachments.length > 0,
  attachmentType: original.attachments[0]?.type,
  attachmentThumbnail: original.attachments[0]?.thumbnailMediaId,
  quote,
  quoteStale: false,
  deleted: false,
})

/** At once, so that a text survives the end of the app. */
export const cacheLocalCopy = (copy: Message): void => void changeCache(() => upsertCachedMessage(copy))

/** For a database that opens late: it lacks what was written meanwhile. */
export function cacheUnsent(): void {
  const { byId } = useConversationsStore()
  for (const id of chatsWithMessages()) {
    const unsent = listOf(id).filter((message) => isTempMessageId(message.id))
    const conversation = byId.get(id)
    if (unsent.length && conversation) cacheConversation(conversation) // a message needs the row of its chat
    unsent.forEach(cacheLocalCopy)
  }
}

/** For copies that had to wait: they come after whatever has come in since. */
export function moveToEnd(conversationId: number, tempIds: readonly number[]): void {
  for (const id of tempIds) {
    const list = listOf(conversationId)
    const copy = findMessage(conversationId, id)
    if (!copy) continue
    const moved = { ...copy, createdAt: optimisticCreatedAt(list) }
    setList(conversationId, mergeMessageLists(list, [moved]))
    cacheLocalCopy(moved)
  }
}

/** For copies whose turn has not come: they wait for something else, or failed with it. */
export function setUnsentStatus(
  conversationId: number,
  tempIds: readonly number[],
  status: 'sending' | 'failed',
): void {
  for (const id of tempIds) {
    const copy = patchMessage(conversationId, id, { status })
    if (copy) cacheLocalCopy(copy)
  }
}
