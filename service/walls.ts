// The walls of groups and of channels for announcements. Each has a chat that nobody reads as such: what is posted and
// commented on the wall is a message there, so that the members' chat lists show, count and date it like one.
import { addMessage, changed, postMessage, removeMessage, tellOfEdit, type NewMessage } from './chat'
import { findChannel, mayPostInChannel, mayReadChannel } from './communityRights'
import type { Conversation, Message, Person, World } from './world'

export interface Wall {
  /** "user" for a person's own wall, which has no chat */
  ownerType: string
  ownerId: string
}

/** A post or a comment, with the message that stands for it */
interface Announced {
  line?: Message
}

function chatOf(world: World, { ownerType, ownerId }: Wall): Conversation | undefined {
  if (ownerType === 'channel')
    return world.conversations.get(findChannel(world, ownerId)?.channel.conversationId ?? 0)
  const group = world.conversations.get(Number(ownerId))
  return ownerType === 'group' && group?.type === 'group' ? group : undefined
}

export const mayReadWall = (world: World, wall: Wall, viewer: Person): boolean =>
  wall.ownerType === 'channel'
    ? mayReadChannel(world, wall.ownerId, viewer)
    : chatOf(world, wall)?.members.has(viewer.id) === true

export const mayPostOnWall = (world: World, wall: Wall, author: Person): boolean =>
  wall.ownerType === 'channel'
    ? mayPostInChannel(world, wall.ownerId, author)
    : mayReadWall(world, wall, author)

/** Whoever has cleared the chat has cleared the wall. */
export const isCleared = (world: World, wall: Wall & Announced, { id }: Person): boolean =>
  (wall.line?.id ?? Infinity) <= (chatOf(world, wall)?.members.get(id)?.clearedUpTo ?? 0)

/** With a `createdAt` it has stood there before, and nobody has to be told. */
export function announce(world: World, wall: Wall, item: Announced, fields: NewMessage) {
  const chat = chatOf(world, wall)
  if (chat) item.line = (fields.createdAt ? addMessage : postMessage)(world, chat, fields)
}

export function announceEdit(world: World, { line }: Announced, fields: NewMessage) {
  if (line) tellOfEdit(world, world.conversations.get(line.conversationId)!, Object.assign(line, fields))
}

export function withdraw(world: World, items: Announced[]) {
  const lines = items.flatMap(({ line }) => line ?? [])
  for (const line of lines) removeMessage(world, world.conversations.get(line.conversationId)!, line)
  for (const id of new Set(lines.map(({ conversationId }) => conversationId)))
    changed(world, world.conversations.get(id)!)
}
