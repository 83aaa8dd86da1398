// Pinned messages on the service.
import { removal } from '@/core/errors'
import { chatRequest } from '@/data/chatTransport'
import type { PinnedMessageItem } from '@/data/types'
import { fieldsOf, fileNameOf, idOf, listOf, recordsOf, text, type Fields } from '@/data/wireFields'
import { isAttachmentType, isMessageType } from '@/data/wireMessage'

/**
 * Pinning and unpinning share this path and differ only in the method.
 */
const pathOf = (conversationId: number, messageId: number) =>
  `/v1/chat/conversations/${conversationId}/messages/${messageId}/pin`

/** `notify` also leaves a line in the chat. */
export async function pinMessage(conversationId: number, messageId: number, notify: boolean): Promise<void> {
  await chatRequest(pathOf(conversationId, messageId), {
    method: 'PUT',
    body: { notify, pinned_msg_id: messageId },
  })
}

export async function unpinMessage(conversationId: number, messageId: number): Promise<void> {
  await removal(chatRequest(pathOf(conversationId, messageId), { method: 'DELETE' }))
}

export async function fetchPinnedMessages(
  conversationId: number,
): Promise<{ items: PinnedMessageItem[]; canManage: boolean }> {
  // An answer that is no record leaves `answer` empty, and then `canManage` is false.
  const answer = fieldsOf(await chatRequest(`/v1/chat/conversations/${conversationId}/pinned`))
  return {
    items: recordsOf(answer?.messages, (wire) => pinnedItem(wire, conversationId)),
    canManage: Boolean(answer?.can_manage),
  }
}

/**
 * Only the id is indispensable: without it the message could be neither unpinned nor told from
 * others, so null is returned. Any other missing text becomes '', and an unknown kind counts as
 * 'text'.
 */
function pinnedItem(wire: Fields, conversationId: number): PinnedMessageItem | null {
  const id = idOf(wire.id)
  if (id === null) return null
  // Only the first attachment is kept, and only if it has a `media_id`. Otherwise `attachment` is
  // null while `hasMedia` may still be true, a case `pinnedPreviewText` reckons with. An
  // attachment of unknown type is taken for a file.
  const attachment = fieldsOf(listOf(wire.attachments)[0])
  const mediaId = text(attachment?.media_id)
  return {
    id,
    conversationId,
    senderId: text(wire.sender_id) ?? '',
    type: isMessageType(wire.message_kind) ? wire.message_kind : 'text',
    body: text(wire.body) ?? '',
    hasMedia: Boolean(wire.has_media),
    createdAt: text(wire.created_at) ?? '',
    pinnedAt: text(wire.pinned_at) ?? '',
    pinnedBy: text(wire.pinned_by) ?? '',
    attachment: mediaId
      ? {
          mediaId,
          type: isAttachmentType(attachment?.type) ? attachment.type : 'file',
          thumbnailMediaId: text(attachment?.thumbnail_media_id) || null,
          fileName: fileNameOf(attachment?.file_name),
        }
      : null,
  }
}
