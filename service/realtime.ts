// The sockets: tickets, who is online, and telling people what happened.
import { AsyncLocalStorage } from 'node:async_hooks'
import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import { signedIn, texts } from './router'
import { records, type Conversation, type Person, type World } from './world'

/** Person id by ticket for the socket. */
const ticketsIn = records(() => new Map<string, string>())
export const socketsIn = records(() => new Map<string, Set<WebSocket>>())

export const isOnline = (world: World, personId: string) => (socketsIn(world).get(personId)?.size ?? 0) > 0

/** Whose request is being answered. */
export const acting = new AsyncLocalStorage<string | undefined>()

/** Whoever has one device has the answer there: of their own doing they hear only this. */
const echoed = ['chat.message.created', 'chat.reaction.updated']

/** `but` is a device that knows already. */
export function tell(world: World, personId: string, event: string, data: object = {}, but?: WebSocket) {
  const isAlone = socketsIn(world).get(personId)?.size === 1
  if (isAlone && personId === acting.getStore() && !echoed.includes(event)) return
  const frame = JSON.stringify({ event, data })
  for (const socket of socketsIn(world).get(personId) ?? []) if (socket !== but) socket.send(frame)
}

export const tellDevice = (device: WebSocket, event: string, data: object) =>
  device.send(JSON.stringify({ event, data }))

export function tellMembers(world: World, conversation: Conversation, event: string, data: object) {
  const about = { conversation_id: conversation.id, ...data }
  for (const id of conversation.members.keys()) tell(world, id, event, about)
}

/** Everybody who has a conversation with this person. */
export function acquaintances(world: World, personId: string): Set<string> {
  const found = new Set<string>()
  for (const { members } of world.conversations.values())
    if (members.has(personId)) for (const id of members.keys()) found.add(id)
  found.delete(personId)
  return found
}

export function closeSockets(world: World, personId: string) {
  for (const socket of socketsIn(world).get(personId) ?? []) socket.terminate()
}

/** The person whose ticket this is; a ticket works once. */
export function personOfTicket(world: World, query: URLSearchParams): Person | undefined {
  const ticket = query.get('ws_ticket') ?? ''
  const personId = ticketsIn(world).get(ticket)
  ticketsIn(world).delete(ticket)
  return personId === query.get('user_id') ? world.people.get(personId ?? '') : undefined
}

export function openSocket(world: World, person: Person, socket: WebSocket) {
  const sockets = socketsIn(world).get(person.id) ?? new Set()
  socketsIn(world).set(person.id, sockets.add(socket))
  if (sockets.size === 1)
    for (const id of acquaintances(world, person.id))
      tell(world, id, 'chat.user.online', { user_id: person.id })

  socket.on('close', () => {
    sockets.delete(socket)
    // After a reset the old sockets say nothing about who is here.
    if (sockets.size > 0 || socketsIn(world).get(person.id) !== sockets) return
    person.lastSeenAt = Date.now()
    for (const id of acquaintances(world, person.id))
      tell(world, id, 'chat.user.offline', { user_id: person.id })
  })
}

export const realtimeRoutes = [
  signedIn('POST /v1/chat/ws-ticket', ({ world, me }) => {
    const ticket = randomUUID()
    ticketsIn(world).set(ticket, me.id)
    return { ticket }
  }),
  signedIn('POST /v1/chat/users/presence', ({ world, body }) => ({
    data: texts(body.user_ids)
      .map((id) => world.people.get(id))
      .filter((person) => person !== undefined)
      .map((person) => ({
        user_id: person.id,
        is_online: isOnline(world, person.id),
        last_seen_at: new Date(person.lastSeenAt).toISOString(),
      })),
  })),
]
