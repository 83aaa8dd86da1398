// What the chat endpoints share: finding a conversation, adding to it, and telling its members.
import { isOnline, tell, tellMembers } from './realtime'
import { Refusal, type SignedCall } from './router'
import { conversationFor, isVisibleTo, messageFor } from './views'
import {
  findMessage,
  nextId,
  type Conversation,
  type Member,
  type Message,
  type Person,
  type World,
} from './world'

/** The conversation of the path, for its members only. */
export function ownConversation({ world, params, me }: SignedCall<'id'>) {
  const conversation = world.conversations.get(Number(params.id))
  if (!conversation) throw new Refusal(404, 'conversation_not_found')
  const member = conversation.members.get(me.id)
  if (!member) throw new Refusal(403, 'not_a_member')
  return { conversation, member }
}

/** The message of the path, in a conversation of the caller. */
export function ownMessage(call: SignedCall<'id' | 'mid'>) {
  const { conversation, member } = ownConversation(call)
  const message = findMessage(conversation, Number(call.params.mid))
  if (!message) throw new Refusal(404, 'not_found')
  return { conversation, member, message }
}

/** Rights that the owner of a group gives to its admins, as bits. */
export const right = { all: 1, roles: 2, remove: 4, messages: 8, rename: 16, clear: 32, add: 64 }

export function can(conversation: Conversation, member: Member, needed: number): boolean {
  if (conversation.type === 'direct' || member.role === 'owner') return true
  if (member.role === 'member') return needed === right.add
  const given = conversation.adminPermissions | right.add
  return (given & right.all) !== 0 || (given & needed) === needed
}

export function requireRight(conversation: Conversation, member: Member, needed: number) {
  if (!can(conversation, member, needed)) throw new Refusal(403, 'forbidden')
}

/** The members who are here to hear something, each of whom gets their own view of it. */
export const listeners = (world: World, conversation: Conversation): Person[] =>
  [...conversation.members.keys()]
    .filter((id) => isOnline(world, id))
    .map((id) => world.people.get(id))
    .filter((person) => person !== undefined)

/** Call after every change: raises the revision and brings the members' chat lists up to date. */
export function changed(world: World, conversation: Conversation) {
  conversation.revision += 1
  for (const viewer of listeners(world, conversation)) {
    // A chat that somebody deleted comes back with the next message only.
    if (conversation.members.get(viewer.id)?.hidden) continue
    tell(world, viewer.id, 'chat.conversation.updated', conversationFor(world, conversation, viewer))
  }
}

export type NewMessage = Partial<Message> & Pick<Message, 'senderId' | 'type' | 'body'>

export function addMessage(world: World, conversation: Conversation, fields: NewMessage): Message {
  const message = { id: nextId(world), conversationId: conversation.id, createdAt: Date.now(), ...fields }
  conversation.messages.push(message)
  conversation.revision += 1
  for (const member of conversation.members.values()) member.hidden = false
  return message
}

export function tellOfMessage(world: World, conversation: Conversation, message: Message, viewer: Person) {
  tell(world, viewer.id, 'chat.message.created', messageFor(world, conversation, message, viewer))
  tell(world, viewer.id, 'chat.conversation.updated', conversationFor(world, conversation, viewer))
}

/** Adds a message and tells everybody who may see it, the sender included. */
export function postMessage(world: World, conversation: Conversation, fields: NewMessage): Message {
  const message = addMessage(world, conversation, fields)
  for (const viewer of listeners(world, conversation))
    if (isVisibleTo(message, conversation, viewer)) tellOfMessage(world, conversation, message, viewer)
  return message
}

export function tellOfEdit(world: World, conversation: Conversation, message: Message) {
  for (const viewer of listeners(world, conversation))
    tell(world, viewer.id, 'chat.message.updated', messageFor(world, conversation, message, viewer))
  changed(world, conversation)
}

/** Call `changed` when all that goes is gone. */
export function removeMessage(world: World, conversation: Conversation, message: Message) {
  conversation.messages.splice(conversation.messages.indexOf(message), 1)
  tellMembers(world, conversation, 'chat.message.deleted', { message_id: message.id })
}

/** A line like "Anna added Ben"; the client words it from the event. */
export function systemMessage(
  actor: Person,
  event: string,
  targets: string[] = [],
  params: object = {},
): NewMessage {
  const body = JSON.stringify({ v: 1, event, actor_id: actor.id, target_ids: targets, params })
  return { senderId: actor.id, type: 'system', body }
}
