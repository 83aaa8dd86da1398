// Conversations on the chat service, and the copy of the chat list on this device.
import { removal, RequestError } from '@/core/errors'
import { tellOtherWindows } from '@/core/otherWindows'
import { pathSegment } from '@/core/pathSegment'
import { chatApi } from '@/core/session/http'
import { isGone } from '@/data/chatTransport'
import { conversationFromWire, sortConversations } from '@/data/conversationRecord'
import { hasCache } from '@/data/database'
import {
  deleteCachedConversationsExcept,
  listCachedConversations,
  upsertCachedConversations,
} from '@/data/messageDao/conversations'
import { describeNameForLog, isPrivacyDebugEnabled, privacyDebugLog } from '@/data/privacyDebug'
import { readCachedRows } from '@/data/quietCache'
import type { Conversation } from '@/data/types'
import { fieldsOf, finite, idOf, listOf, text, type Fields } from '@/data/wireFields'
import { cacheWritten, changeCache } from './cacheQueue'
import { conversationFromRow, conversationRowFromWire } from './conversationRows'
import { holdStep, setInStep } from './continuity'
import type { DeleteScope } from './messages'

const path = '/v1/chat/conversations'
const pathOf = (id: number, rest = ''): string => `${path}/${id}${rest}`

export type JoinFailure = 'not_found' | 'closed' | 'failed'

export class JoinConversationError extends Error {
  override readonly name = 'JoinConversationError'
  constructor(readonly reason: JoinFailure) {
    super(`join_conversation_${reason}`)
  }
}

async function fetchConversationList(signal: AbortSignal): Promise<Fields[]> {
  const { data } = await chatApi.get(path, { signal })
  const list = fieldsOf(data)?.data
  // An answer that is no list would delete every chat of this device.
  if (!Array.isArray(list)) throw new Error('invalid_conversations_response')
  return list.map(fieldsOf).filter((item) => item !== null)
}

/** The conversation as the service sends it, or nothing. */
export async function fetchConversation(id: number): Promise<Fields | null> {
  const answer = fieldsOf((await chatApi.get(pathOf(id))).data)
  return [answer, fieldsOf(answer?.data)].find((one) => one?.id) ?? null
}

/** Answers as the service sends it; `id` and `created_at` are there. */
export async function postDirectConversation(peerUserId: string): Promise<Fields> {
  const body = { type: 'direct', participant_ids: [peerUserId] }
  return created((await chatApi.post(path, body)).data)
}

export async function postGroupConversation(
  name: string,
  participantIds: string[],
  isPublic: boolean,
): Promise<Fields> {
  const body = { type: 'group', name, participant_ids: participantIds, is_public: isPublic }
  return created((await chatApi.post(path, body)).data)
}

function created(answer: unknown): Fields {
  const wire = fieldsOf(answer)
  if (!wire || idOf(wire.id) === null) throw new Error('invalid_conversation_response')
  return wire
}

/** Public groups by name, as the service sends them. */
export async function fetchConversationSearch(query: string, limit = 20): Promise<unknown[]> {
  const { data } = await chatApi.get(`${path}/search`, { params: { q: query, limit } })
  return listOf(fieldsOf(data)?.data)
}

/** Fails with a JoinConversationError. */
export async function joinConversation(id: number): Promise<Fields> {
  try {
    return created((await chatApi.post(pathOf(id, '/join'))).data)
  } catch (error) {
    const status = error instanceof RequestError ? error.response?.status : undefined
    throw new JoinConversationError(status === 404 ? 'not_found' : status === 403 ? 'closed' : 'failed')
  }
}

export async function updateConversation(id: number, fields: object): Promise<void> {
  await chatApi.patch(pathOf(id), fields)
  tellOtherWindows()
}

export async function deleteConversation(id: number, scope: DeleteScope): Promise<void> {
  try {
    await chatApi.delete(pathOf(id), { data: { scope } })
  } catch (error) {
    // Whoever is no longer in a group can't leave it again: the answer to an earlier try may have been lost.
    if (!(await fetchConversation(id).then(() => false, isGone))) throw error
  }
  tellOtherWindows()
}

export async function clearConversationHistory(id: number): Promise<void> {
  await chatApi.post(pathOf(id, '/clear'))
}

export async function pinConversation(id: number): Promise<void> {
  await chatApi.put(pathOf(id, '/pin'))
  tellOtherWindows()
}

export async function unpinConversation(id: number): Promise<void> {
  await chatApi.delete(pathOf(id, '/pin'))
  tellOtherWindows()
}

export async function reorderPinnedConversations(ids: number[]): Promise<void> {
  await chatApi.put(`${path}/pins/order`, { conversation_ids: ids })
  tellOtherWindows()
}

export async function fetchParticipants(id: number): Promise<unknown[]> {
  return listOf(fieldsOf((await chatApi.get(pathOf(id, '/participants'))).data)?.data)
}

export async function addParticipants(id: number, userIds: string[]): Promise<void> {
  await chatApi.post(pathOf(id, '/participants'), { participant_ids: userIds })
}

export async function setParticipantRole(id: number, userId: string, role: string): Promise<void> {
  await chatApi.patch(pathOf(id, `/participants/${pathSegment(userId)}`), { role })
}

export async function removeParticipant(id: number, userId: string): Promise<void> {
  await removal(chatApi.delete(pathOf(id, `/participants/${pathSegment(userId)}`)))
}

/** As bits; 0 when the service names none. */
export async function fetchAdminPermissions(id: number): Promise<number> {
  const { data } = await chatApi.get(pathOf(id, '/admin-permissions'))
  return finite(fieldsOf(data)?.permissions) ?? 0
}

export async function updateAdminPermissions(id: number, permissions: number): Promise<number> {
  const { data } = await chatApi.put(pathOf(id, '/admin-permissions'), { permissions })
  return finite(fieldsOf(data)?.permissions) ?? permissions
}

/** The chat list as it was last time. */
export async function loadCachedConversations(): Promise<Conversation[]> {
  await cacheWritten()
  return (await listCachedConversations()).map(conversationFromRow)
}

let latest: Promise<Conversation[]>
let overtaking = new AbortController()

/**
 * The chat list of the service, which the cache then holds too. It is never older than the call: whoever asked before gets
 * the newer one, too, and theirs is not waited for.
 */
export function syncConversationList(): Promise<Conversation[]> {
  overtaking.abort()
  overtaking = new AbortController()
  return (latest = syncList(overtaking.signal))
}

/** Nothing where there is no cache: if one comes from another window meanwhile, its chats are not new. */
async function cachedIds(): Promise<Set<number> | null> {
  const reading = readCachedRows<{ id: number }>('SELECT id FROM conversations')
  const [rows, isThere] = await Promise.all([reading, hasCache()])
  return isThere ? new Set(rows.map(({ id }) => id)) : null
}

async function syncList(overtaken: AbortSignal): Promise<Conversation[]> {
  const before = cachedIds().catch(() => null)
  const isFollowed = holdStep()
  const [reply] = await Promise.allSettled([fetchConversationList(overtaken)])
  if (overtaken.aborted) return latest
  if (reply.status === 'rejected') throw reply.reason
  const answer = reply.value
  traceNames(answer)
  let shown = sortConversations(answer.flatMap((wire) => conversationFromWire(wire) ?? []))
  await changeCache(async () => {
    const stored = new Map((await listCachedConversations()).map((row) => [row.id, row]))
    const rows = answer.flatMap(
      (wire) => conversationRowFromWire(wire, stored.get(idOf(wire.id) ?? 0) ?? null) ?? [],
    )
    await upsertCachedConversations(rows)
    // A chat that was made while the list was on its way is not in it.
    const known = await before
    const made = [...stored.keys()].filter((id) => known?.has(id) === false)
    await deleteCachedConversationsExcept([...rows.map(({ id }) => id), ...made])
    for (const { id, history_revision: revision } of isFollowed() ? rows : [])
      if (stored.get(id)?.messages_synced_revision === revision) setInStep(id)
    if (await hasCache()) shown = (await listCachedConversations()).map(conversationFromRow)
  })
  return shown
}

function traceNames(answer: Fields[]): void {
  if (!isPrivacyDebugEnabled()) return
  for (const wire of answer.filter(({ type }) => type === 'direct'))
    privacyDebugLog('conversations-api', 'direct-conversation', {
      id: wire.id,
      name: describeNameForLog(text(wire.name)),
      peerUserId: wire.peer_user_id,
      participant: describeNameForLog(text(fieldsOf(listOf(wire.participants)[0])?.name)),
      lastSender: describeNameForLog(text(fieldsOf(fieldsOf(wire.last_message)?.user)?.name)),
    })
}
