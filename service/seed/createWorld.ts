// Builds the world that everybody starts in: the same people, chats and ids each time, with times counted back from now.
import { linkSteam } from '../steam'
import { previewOf } from '../linkPreviews'
import { mediaIn } from '../media'
import { seededPeople } from '../people'
import { systemMessage } from '../chat'
import {
  addConversation,
  newMember,
  newPerson,
  nextId,
  personByNickname,
  type Attachment,
  type Conversation,
  type Message,
  type Person,
  type World,
} from '../world'
import type { Chat, Details, Line } from './chats'
import { chatsInBelarusian } from './belarusian'
import { chatsInEnglish } from './english'
import { groups } from './groups'
import { seededMedia } from './media'
import { chatsInRussian } from './russian'
import { voicePeaks } from './voice'

const minute = 60_000

function person(world: World, nickname: string): Person {
  const found = personByNickname(world, nickname)
  if (!found) throw new Error(`No seeded person is called ${nickname}`)
  return found
}

function attach(world: World, name: string, type: string): Attachment {
  const media = mediaIn(world).get(name)
  if (!media) throw new Error(`No seeded file is called ${name}`)
  return {
    id: nextId(world),
    mediaId: name,
    type,
    fileName: media.fileName,
    width: media.width,
    height: media.height,
  }
}

function content(
  world: World,
  text: string,
  { photos, file, voice, sticker, circle }: Details,
): Partial<Message> {
  if (photos) return { type: 'image', attachments: photos.map((name) => attach(world, name, 'image')) }
  if (sticker) return { type: 'sticker', attachments: [attach(world, sticker, 'sticker')] }
  if (circle) {
    const video = { ...attach(world, circle, 'video'), seconds: 4, thumbnailId: `${circle}-poster` }
    return { type: 'video_circle', seconds: video.seconds, attachments: [video] }
  }
  if (file) return { type: 'file', attachments: [attach(world, file, 'file')] }
  if (voice) {
    const sound = { ...attach(world, `voice-${voice}`, 'audio'), seconds: voice }
    return {
      type: 'voice',
      body: '',
      spoken: text,
      seconds: voice,
      peaks: voicePeaks(voice),
      attachments: [sound],
    }
  }
  const address = /https?:\/\/\S+/.exec(text)?.[0]
  return { linkPreview: address ? previewOf(world, address) : null }
}

function addLine(
  world: World,
  conversation: Conversation,
  line: Line,
  at: number,
  named: Map<string, Message>,
) {
  const [by, text, details = {}] = line
  const sender = person(world, by)
  const ids = (nicknames: string) => nicknames.split(' ').map((nickname) => person(world, nickname).id)
  const { event, targets = [], params, replyTo, quote, edited, forwardedFrom, pinnedBy, reactions } = details
  const message: Message = {
    id: nextId(world),
    conversationId: conversation.id,
    senderId: sender.id,
    type: 'text',
    body: text,
    createdAt: at,
    edited,
    quote,
    replyTo: replyTo ? named.get(replyTo)?.id : undefined,
    forwardedFrom: forwardedFrom && person(world, forwardedFrom).id,
    pinned: pinnedBy ? { at, by: person(world, pinnedBy).id } : undefined,
    reactions: reactions && new Map(Object.entries(reactions).map(([emoji, people]) => [emoji, ids(people)])),
    ...(event
      ? systemMessage(
          sender,
          event,
          targets.map((nickname) => person(world, nickname).id),
          params,
        )
      : content(world, text, details)),
  }
  conversation.messages.push(message)
  sender.lastSeenAt = Math.max(sender.lastSeenAt, at)
  if (details.as) named.set(details.as, message)
}

function addChat(world: World, chat: Chat, now: number) {
  const { between, name, picture, isPublic, lines, unread = {}, pinnedFor = [], mutedFor = [] } = chat
  const [creator = ''] = between
  const role = name ? 'owner' : 'member'
  const members = new Map(
    between.map((nickname) => [
      person(world, nickname).id,
      newMember(nickname === creator ? role : 'member'),
    ]),
  )
  const length = lines.reduce((sum, [, , details]) => sum + (details?.after ?? 1), 0)
  let at = now - (chat.ended + length) * minute
  const conversation = addConversation(world, {
    type: name ? 'group' : 'direct',
    name,
    avatar: picture ?? null,
    isPublic,
    createdAt: at,
    createdBy: person(world, creator).id,
    members,
  })
  const named = new Map<string, Message>()
  for (const line of lines) {
    at += (line[2]?.after ?? 1) * minute
    addLine(world, conversation, line, at, named)
  }
  for (const nickname of between) {
    const member = members.get(person(world, nickname).id)!
    member.readUpTo = conversation.messages.at(-1 - (unread[nickname] ?? 0))?.id ?? 0
    member.muted = mutedFor.includes(nickname)
    if (pinnedFor.includes(nickname)) member.pinOrder = pinnedCount(world, person(world, nickname))
  }
}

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
  for (const seed of seededPeople)
    world.people.set(seed.id, {
      ...newPerson(seed),
      ...seed,
      completed: seed.firstName !== '',
      lastSeenAt: now - 3 * 24 * 60 * minute, // or when they last wrote
    })

  const chats = [...chatsInRussian, ...chatsInEnglish, ...chatsInBelarusian, ...groups]
  for (const chat of chats) addChat(world, chat, now)
  // Who writes to each other knows each other.
  for (const { type, members } of world.conversations.values())
    if (type === 'direct')
      for (const id of members.keys())
        for (const other of members.keys()) world.people.get(id)?.contacts.add(other)
  for (const { id, contacts } of world.people.values()) contacts.delete(id)
  const id = (nickname: string) => person(world, nickname).id
  person(world, 'maxim').aliases.set(id('tamara'), 'Бабушка')
  linkSteam(world, person(world, 'maxim'), true)

  // New ids start at the clock: a browser that remembers an earlier run never meets two messages with one id.
  world.lastId = Math.floor(now / 1000)
  return world
}
