// What the service remembers, in memory: here the people and conversations that every area works with. Each area
// describes its other records itself, and keeps them in the world with `records`.

export type Visibility = 'everyone' | 'friends' | 'nobody'

export const albumVisibilities = ['public', 'friends', 'private'] as const
export type AlbumVisibility = (typeof albumVisibilities)[number]

export const visibilityFields = [
  'profile',
  'name',
  'nickname',
  'phone',
  'avatar',
  'cover',
  'call',
  'dm',
] as const
export type VisibilityField = (typeof visibilityFields)[number]

export interface Passkey {
  id: string
  name: string
  createdAt: number
}

export interface Person {
  id: string
  nickname: string
  password: string
  firstName: string
  lastName: string
  phone: string
  inviteCode: string
  /** Media id of the picture. */
  avatar: string | null
  completed: boolean
  visibility: Record<VisibilityField, Visibility>
  steam: Record<'profile' | 'games' | 'showcase', Visibility>
  passkeys: Passkey[]
  devices: Map<string, string>
  lastSeenAt: number
  /** People this person has added; two who added each other are friends. */
  contacts: Set<string>
  blocked: Set<string>
  /** Own names for other people, by their id. */
  aliases: Map<string, string>
}

export interface Attachment {
  id: number
  mediaId: string
  type: string
  fileName: string
  width?: number
  height?: number
  seconds?: number
  thumbnailId?: string
}

export interface Message {
  id: number
  conversationId: number
  senderId: string
  type: string
  body: string
  createdAt: number
  clientId?: string
  attachments?: Attachment[]
  replyTo?: number
  quote?: string
  linkPreview?: Record<string, unknown> | null
  mentions?: { user_id: string; offset: number; length: number }[]
  postId?: string
  forwardedFrom?: string
  seconds?: number
  peaks?: string
  /** What is said in a voice note; becomes the transcript when somebody asks for it. */
  spoken?: string
  transcript?: string
  listened?: boolean
  edited?: boolean
  pinned?: { at: number; by: string }
  /** The post whose comments this message belongs to. */
  threadRoot?: number
  /** Who reacted, by emoji. */
  reactions?: Map<string, string[]>
  deletedFor?: Set<string>
}

export interface Reaction {
  emoji: string
  by: string
  messageId: number
  at: number
}

/** What a conversation is to one of its members. */
export interface Member {
  role: 'owner' | 'admin' | 'member'
  readUpTo: number
  clearedUpTo: number
  /** Deleted "for me": out of the list until somebody writes again. */
  hidden: boolean
  pinOrder: number | null
  muted: boolean
  /** The newest reaction to one of this member's messages, until the chat is read. */
  reaction: Reaction | null
}

export type ChannelType = 'text' | 'voice' | 'announcement'

export interface Conversation {
  id: number
  /** What is written in a channel of a community is a conversation of its members. */
  type: 'direct' | 'group' | 'community'
  channel?: { id: string; communityId: string; type: ChannelType }
  name: string
  avatar: string | null
  isPublic: boolean
  createdAt: number
  createdBy: string
  adminPermissions: number
  /** Rises with every change of the history, reading included. */
  revision: number
  members: Map<string, Member>
  /** By rising id. */
  messages: Message[]
}

export interface World {
  /** Scheme and host by which the browser reaches the service; the start of every address in an answer. */
  origin: string
  people: Map<string, Person>
  conversations: Map<number, Conversation>
  lastId: number
  /** What the areas keep, each under its own key. */
  records: Map<symbol, unknown>
}

const areas: ((world: World) => unknown)[] = []

/**
 * Records of one area: `const packsIn = records(() => new Map<number, Pack>())`, then `packsIn(world).get(id)`.
 * Each world starts with what `seed` answers; people and conversations are there by then.
 */
export function records<T>(seed: (world: World) => T): (world: World) => T {
  const key = Symbol('records')
  const recordsIn = (world: World) => {
    if (!world.records.has(key)) world.records.set(key, seed(world))
    return world.records.get(key) as T
  }
  areas.push(recordsIn)
  return recordsIn
}

/** Seeds know people by their nicknames, so they are all laid before anybody can take another one. */
export const seedRecords = (world: World): void => areas.forEach((recordsIn) => recordsIn(world))

export function newPerson(fields: Pick<Person, 'id' | 'nickname' | 'password' | 'phone'>): Person {
  return {
    firstName: '',
    lastName: '',
    inviteCode: fields.id.slice(-9).toUpperCase(),
    avatar: null,
    completed: false,
    visibility: {
      profile: 'friends',
      name: 'everyone',
      nickname: 'everyone',
      phone: 'friends',
      avatar: 'friends',
      cover: 'friends',
      call: 'everyone',
      dm: 'everyone',
    },
    steam: { profile: 'friends', games: 'friends', showcase: 'friends' },
    passkeys: [],
    devices: new Map(),
    lastSeenAt: Date.now(),
    contacts: new Set(),
    blocked: new Set(),
    aliases: new Map(),
    ...fields,
  }
}

export const newMember = (role: Member['role'] = 'member'): Member => ({
  role,
  readUpTo: 0,
  clearedUpTo: 0,
  hidden: false,
  pinOrder: null,
  muted: false,
  reaction: null,
})

export function addConversation(
  world: World,
  fields: Pick<Conversation, 'type' | 'createdBy' | 'members'> & Partial<Conversation>,
): Conversation {
  const conversation: Conversation = {
    id: nextId(world),
    name: '',
    avatar: null,
    isPublic: false,
    createdAt: Date.now(),
    adminPermissions: 60, // remove people, manage messages, rename, clear the history
    // Starts at the clock, so that a browser which remembers an earlier run sees that its copy is old.
    revision: Math.floor(Date.now() / 1000),
    messages: [],
    ...fields,
  }
  world.conversations.set(conversation.id, conversation)
  return conversation
}

/** Ids of conversations, messages and requests: they only rise. */
export const nextId = (world: World) => (world.lastId += 1)

export function personByNickname(world: World, nickname: string): Person | undefined {
  const wanted = nickname.trim().toLowerCase()
  for (const person of world.people.values()) if (person.nickname.toLowerCase() === wanted) return person
}

export const personByPhone = (world: World, phone: string) =>
  [...world.people.values()].find((person) => person.phone !== '' && person.phone === phone)

/** Where in a list by rising id the first item stands whose id is not below the given one. */
export function indexFrom(items: { id: number }[], id: number): number {
  let low = 0
  let high = items.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (items[middle]!.id < id) low = middle + 1
    else high = middle
  }
  return low
}

export function findMessage(conversation: Conversation, id: number): Message | undefined {
  const found = conversation.messages[indexFrom(conversation.messages, id)]
  return found?.id === id ? found : undefined
}
