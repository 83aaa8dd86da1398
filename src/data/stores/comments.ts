// How many comments and views the posts of a channel have.
import { defineStore } from 'pinia'
import { shallowReactive, toRaw } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import { chatRequest } from '../chatTransport'
import type { MessageComments } from '../types'
import { fieldsOf, idOf, recordsOf } from '../wireFields'
import { commentsFromWire, normalizeComments } from '../wireMessage'

/** The ids travel in the address, which must not grow too long. */
const idsPerRequest = 100

async function fetchComments(
  conversationId: number,
  messageIds: number[],
): Promise<(readonly [messageId: number, MessageComments])[]> {
  const answer = await chatRequest(`/v1/chat/conversations/${conversationId}/comments`, {
    query: { message_ids: messageIds.join(',') },
  })
  return recordsOf(fieldsOf(answer)?.data, (wire) => {
    const messageId = idOf(wire.message_id)
    const comments = normalizeComments(wire.comments)
    return messageId !== null && comments ? ([messageId, commentsFromWire(comments)] as const) : null
  })
}

export const useCommentsStore = defineStore('messenger.comments', () => {
  const byMessageId = shallowReactive(new Map<number, MessageComments>())
  const requested = new Set<number>()
  /** Every post that was on screen, to be asked for again after a drop of the connection */
  const shown = new Map<number, Set<number>>()

  async function load(conversationId: number, messageIds: number[]): Promise<void> {
    const known = toRaw(byMessageId)
    const before = new Map(messageIds.map((id) => [id, known.get(id)]))
    const found = await fetchComments(conversationId, messageIds)
    // What came over the socket meanwhile is newer.
    for (const [id, comments] of found) if (known.get(id) === before.get(id)) byMessageId.set(id, comments)
  }

  async function loadAll(conversationId: number, messageIds: number[]): Promise<void> {
    const parts = Array.from({ length: Math.ceil(messageIds.length / idsPerRequest) }, (_, part) =>
      messageIds.slice(part * idsPerRequest, (part + 1) * idsPerRequest),
    )
    await Promise.all(parts.map((part) => load(conversationId, part)))
  }

  /** Loads what was not asked for yet. What fails is asked for again the next time. */
  async function ensure(conversationId: number, messageIds: readonly number[]): Promise<void> {
    const missing = [...new Set(messageIds)].filter((id) => id > 0 && !requested.has(id))
    const inConversation = shown.get(conversationId) ?? new Set()
    shown.set(conversationId, inConversation)
    for (const id of missing) {
      requested.add(id)
      inConversation.add(id)
    }
    try {
      await loadAll(conversationId, missing)
    } catch {
      for (const id of missing) requested.delete(id)
    }
  }

  onUserDataReset(() => {
    byMessageId.clear()
    requested.clear()
    shown.clear()
  })

  return {
    get: (messageId: number): MessageComments | null => byMessageId.get(messageId) ?? null,
    apply: (messageId: number, comments: MessageComments): void => void byMessageId.set(messageId, comments),
    ensure,
    /** Asks again for every post that was on screen. */
    refresh: (conversationId: number): Promise<void> =>
      loadAll(conversationId, [...(shown.get(conversationId) ?? [])]).catch(() => {}),
  }
})
