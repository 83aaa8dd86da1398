// What the auth service knows of the viewer's contacts: the book, requests, blocking and invite codes.
import { pathSegment } from '@/core/pathSegment'
import type { ContactCard } from '@/core/texts/contactCard'
import { removal, RequestError } from '@/core/errors'
import { authHttp } from '@/core/session/http'
import { fieldsOf, idOf, keyOf, line, recordsOf, text } from '@/data/wireFields'

/** Pictures do not come with it: ask the peer profiles for them. */
export interface ContactUser extends ContactCard {
  id: string
}

export type ContactRelationship =
  'mutual' | 'added' | 'request_outgoing' | 'request_incoming' | 'incoming_added' | 'none'

export interface ContactEntry {
  user: ContactUser
  relationship: ContactRelationship
  /** Of a request that waits between the two */
  contact_request_id?: number
}

export interface IncomingContactRequest {
  request: { id: number }
  user: ContactUser
}

export interface BlockedContact {
  user: ContactUser
}

export type InviteAction = 'add_contact' | 'send_friend_request' | 'open_dm'
export type InviteError = 'invalid' | 'not_found' | 'rate_limited' | 'blocked' | 'expired' | 'unavailable'
export type InviteResolveResult =
  { ok: true; userId: string; nextAction: InviteAction } | { ok: false; errorCode: InviteError }

const contacts = '/v1/users/contacts'

function contactUser(value: unknown): ContactUser | null {
  const wire = fieldsOf(value)
  const id = keyOf(wire?.id)
  if (!wire || !id) return null
  const [first_name, last_name, nickname] = [wire.first_name, wire.last_name, wire.nickname].map(line)
  return { id, first_name, last_name, nickname, phone: text(wire.phone) }
}

/** An account that was deleted has left its entry without a user. */
const itemsOf = <Item extends { user: ContactUser }>(answer: unknown): Item[] =>
  recordsOf(fieldsOf(answer)?.data, (wire) => {
    const user = contactUser(wire.user)
    return user && ({ ...wire, user } as Item)
  })

export const listContactBook = async (): Promise<ContactEntry[]> =>
  itemsOf((await authHttp.get(`${contacts}/book`)).data)

export const listBlockedContacts = async (): Promise<BlockedContact[]> =>
  itemsOf((await authHttp.get(`${contacts}/blocked`)).data)

export const searchUsers = async (query: string, limit = 20): Promise<ContactEntry[]> =>
  itemsOf((await authHttp.get(`${contacts}/search`, { params: { q: query, limit } })).data)

/** Who of the service's users has one of these phones. */
export const matchContactPhones = async (phones: readonly string[]): Promise<ContactEntry[]> =>
  itemsOf((await authHttp.post(`${contacts}/match`, { phones })).data)

export async function listIncomingContactRequests(): Promise<IncomingContactRequest[]> {
  const { data } = await authHttp.get(`${contacts}/requests/incoming`)
  return itemsOf<IncomingContactRequest>(data).filter(({ request }) => idOf(fieldsOf(request)?.id))
}

/** The status "mutual" says that the two are friends now. Fails with 409 when a request waits already. */
export async function sendFriendRequest(userId: string): Promise<{ status: string }> {
  const { data } = await authHttp.post(`${contacts}/add`, { target_user_id: userId })
  return { status: text(fieldsOf(data)?.status) ?? 'pending' }
}

/** One that is gone was answered on another device, or taken back. */
export async function respondFriendRequest(requestId: number, accept: boolean): Promise<void> {
  await removal(authHttp.post(`${contacts}/requests/${pathSegment(String(requestId))}/respond`, { accept }))
}

export async function blockUser(userId: string): Promise<void> {
  await authHttp.post(`${contacts}/block`, { target_user_id: userId })
}

export async function unblockUser(userId: string): Promise<void> {
  await removal(authHttp.post(`${contacts}/unblock`, { target_user_id: userId }))
}

export async function removeContact(userId: string, scope = 'mutual'): Promise<void> {
  await removal(authHttp.delete(`${contacts}/${pathSegment(userId)}`, { params: { scope } }))
}

const inviteErrors: Record<number, InviteError> = {
  400: 'invalid',
  403: 'blocked',
  404: 'not_found',
  410: 'expired',
  422: 'invalid',
  429: 'rate_limited',
}
const inviteActions = new Set<unknown>(['add_contact', 'send_friend_request', 'open_dm'])
const isInviteAction = (value: unknown): value is InviteAction => inviteActions.has(value)

/** Whose invite it is: a code that was typed or read, or all that a QR code said. Never fails. */
export async function resolveContactInvite({
  rawCode,
  qrPayload,
}: {
  rawCode?: string
  qrPayload?: string
}): Promise<InviteResolveResult> {
  try {
    const { data } = await authHttp.post(`${contacts}/invite/resolve`, {
      raw_code: rawCode,
      qr_payload: qrPayload,
    })
    const invite = fieldsOf(fieldsOf(data)?.data)
    const userId = String(invite?.user_id ?? invite?.userId ?? '')
    if (userId === '' || userId === '0') return { ok: false, errorCode: 'invalid' }
    const next = invite?.next_action ?? invite?.nextAction
    return { ok: true, userId, nextAction: isInviteAction(next) ? next : 'open_dm' }
  } catch (error) {
    const status = error instanceof RequestError ? error.response?.status : undefined
    return { ok: false, errorCode: inviteErrors[status ?? 0] ?? 'unavailable' }
  }
}
