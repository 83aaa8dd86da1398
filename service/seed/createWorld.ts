// Builds the world that everybody starts in: the same people, chats and ids each time, with times counted back from now.
import { linkSteam } from '../steam'
import { mediaIn } from '../media'
import { seededPeople } from '../people'
import { announceSeeded } from '../posts'
import {
  addConversation,
  newMember,
  newPerson,
  seedRecords,
  type Conversation,
  type Person,
  type World,
} from '../world'
import type { Chat } from './chats'
import { chatsInBelarusian } from './belarusian'
import { createCommunities } from './createCommunities'
import { chatsInEnglish } from './english'
import { groups } from './groups'
import { addLines, person, startOf } from './lines'
import { seededMedia } from './media'
import { chatsInRussian } from './russian'

const minute = 60_000

/**
 * A name makes the chat a group and its first nickname the owner; in a direct chat both are plain
 * members. Read marks are left to `setMarks`, which runs once everything else has been written.
 */
function addChat(world: World, chat: Chat, now: number) {
  const { between, name, picture, isPublic, lines } = chat
  const [creator = ''] = between
  const role = name ? 'owner' : 'member'
  const members = new Map(
    between.map((nickname) => [
      person(world, nickname).id,
      newMember(nickname === creator ? role : 'member'),
    ]),
  )
  const conversation = addConversation(world, {
    type: name ? 'group' : 'direct',
    name,
    avatar: picture ?? null,
    isPublic,
    createdAt: startOf(lines, chat.ended, now),
    createdBy: person(world, creator).id,
    members,
  })
  addLines(world, conversation, lines)
  return conversation
}

/**
 * Counts back from the end of the conversation as it is now, so a message added later would be
 * unread on top of the number in the seed.
 */
function setMarks(
  world: World,
  { between, unread = {}, pinnedFor = [], mutedFor = [] }: Chat,
  conversation: Conversation,
) {
  for (const nickname of between) {
    const member = conversation.members.get(person(world, nickname).id)!
    // With three messages and one unread, `at(-2)` is the second. If all three are unread,
    // `at(-4)` finds nothing and the mark is 0.
    member.readUpTo = conversation.messages.at(-1 - (unread[nickname] ?? 0))?.id ?? 0
    member.muted = mutedFor.includes(nickname)
    // The count is taken before this chat gets its own order, so a person's pinned chats are
    // numbered 0, 1, 2 in the order in which they are marked.
    if (pinnedFor.includes(nickname)) member.pinOrder = pinnedCount(world, person(world, nickname))
  }
}

/**
 * Compares with null because 0 is a valid order: a plain truth test would overlook the first
 * pinned chat.
 */
const pinnedCount = (world: World, { id }: Person) =>
  [...world.conversations.values()].filter(({ members }) => members.get(id)?.pinOrder != null).length

export function createWorld(origin: string, now = Date.now()): World {
  const world: World = {
    origin,
    people: new Map(),
    conversations: new Map(),
    lastId: 0,
    records: new Map(),
  }
  for (const media of seededMedia) mediaIn(world).set(media.id, media)
  // The order of the spreads matters: the seed overrides the defaults of `newPerson`, and the two
  // fields after it override both. Somebody without a first name counts as not completed.
  for (const seed of seededPeople)
    world.people.set(seed.id, {
      ...newPerson(seed),
      ...seed,
      completed: seed.firstName !== '',
      lastSeenAt: now - 3 * 24 * 60 * minute, // or when they last wrote
    })

  const chats = [...chatsInRussian, ...chatsInEnglish, ...chatsInBelarusian, ...groups]
  // Keeps each seed beside its conversation, because the marks are set in a second pass, after the
  // communities and the posts.
  const added = chats.map((chat) => ({ chat, conversation: addChat(world, chat, now) }))
  createCommunities(world, now)
  announceSeeded(world)
  for (const { chat, conversation } of added) setMarks(world, chat, conversation)
  // Who writes to each other knows each other.
  for (const { type, members } of world.conversations.values())
    if (type === 'direct')
      for (const id of members.keys())
        for (const other of members.keys()) world.people.get(id)?.contacts.add(other)
  // The loops above pair each member with everybody in the chat, themselves included; this takes
  // people out of their own contacts again.
  for (const { id, contacts } of world.people.values()) contacts.delete(id)
  const id = (nickname: string) => person(world, nickname).id
  person(world, 'maxim').aliases.set(id('tamara'), 'Бабушка')
  linkSteam(world, person(world, 'maxim'), true)

  // New ids start at the clock: a browser that remembers an earlier run never meets two messages with one id.
  world.lastId = Math.floor(now / 1000)
  seedRecords(world)
  return world
}
