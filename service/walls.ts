// The walls of groups and of channels for announcements. Each has a chat that nobody reads as such: what is posted and
// commented on the wall is a message there, so that the members' chat lists show, count and date it like one. Nobody is told
// of it: clients ask.
import { addMessage, type NewMessage } from './chat'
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

export function announce(world: World, wall: Wall, item: Announced, fields: NewMessage) {
  const chat = chatOf(world, wall)
  if (chat) item.line = addMessage(world, chat, fields)
}

export function announceEdit(world: World, { line }: Announced, fields: NewMessage) {
  if (!line) return
  Object.assign(line, fields)
  world.conversations.get(line.conversationId)!.revision += 1
}

export function withdraw(world: World, items: Announced[]) {
  for (const { line } of items) {
    const chat = line && world.conversations.get(line.conversationId)
    if (!chat) continue
    chat.messages = chat.messages.filter((message) => message !== line)
    chat.revision += 1
  }
}
