// Communities, who belongs to them, and what each member may do there.
import { tell } from './realtime'
import { Refusal, texts, type SignedCall } from './router'
import { records, type ChannelType, type Conversation, type Person, type World } from './world'

/** Bits of a role's rights. All but `messages`, which is for pinning and deleting, are known to clients. */
export const may = {
  all: 1,
  edit: 4,
  roles: 8,
  channels: 16,
  remove: 32,
  invite: 128,
  post: 2048,
  messages: 8192,
}
const everyRight = Object.values(may).reduce((all, right) => all | right)

export interface Role {
  id: string
  name: string
  /** The most important role has the highest. */
  position: number
  color: number
  rights: number
  /** The role that each member has without being given it. */
  isEveryone: boolean
}

export interface Category {
  id: string
  name: string
  position: number
  createdAt: number
}

export interface Channel {
  id: string
  type: ChannelType
  name: string
  position: number
  categoryId: string | null
  createdAt: number
  conversationId: number
  /** The channel in which people talk about the announcements of this one. */
  commentsId?: string
  /** Ids of the roles that announce here. */
  posters?: string[]
}

export interface CommunityMember {
  /** Ids of the roles that this member was given. */
  roles: string[]
  nickname?: string
  muted: boolean
}

export interface Community {
  id: string
  name: string
  description: string
  /** Media id of the picture. */
  icon: string | null
  isPublic: boolean
  ownerId: string
  createdAt: number
  roles: Role[]
  categories: Category[]
  channels: Channel[]
  members: Map<string, CommunityMember>
}

export const communitiesIn = records(() => new Map<string, Community>())

export const roleIdsOf = ({ roles }: Community, member: CommunityMember) =>
  roles.filter(({ id, isEveryone }) => isEveryone || member.roles.includes(id)).map(({ id }) => id)

export function rightsIn(community: Community, personId: string): number {
  const member = community.members.get(personId)
  if (!member) return 0
  if (community.ownerId === personId) return everyRight
  const held = roleIdsOf(community, member)
  return community.roles.reduce((all, { id, rights }) => (held.includes(id) ? all | rights : all), 0)
}

/** Of several rights one is enough. */
export const isAllowed = (community: Community, personId: string, needed: number) =>
  (rightsIn(community, personId) & (needed | may.all)) !== 0

/** A channel has rights of its own for posting: few people announce, and "all" does not make one of them. */
export function rightsInChannel(community: Community, { posters }: Channel, personId: string): number {
  const rights = rightsIn(community, personId)
  if (!posters || community.ownerId === personId) return rights
  const held = community.members.get(personId)?.roles ?? []
  const everyone = community.roles.find(({ isEveryone }) => isEveryone)
  const announces = posters.some((id) => held.includes(id) || id === everyone?.id)
  return announces && rights ? rights | may.post : rights & ~may.post
}

export function findChannel(world: World, channelId: string) {
  for (const community of communitiesIn(world).values()) {
    const channel = community.channels.find(({ id }) => id === channelId)
    if (channel) return { community, channel }
  }
  return null
}

export const mayReadChannel = (world: World, channelId: string, { id }: Person) =>
  findChannel(world, channelId)?.community.members.has(id) ?? false

export function mayPostInChannel(world: World, channelId: string, { id }: Person) {
  const found = findChannel(world, channelId)
  return found !== null && (rightsInChannel(found.community, found.channel, id) & may.post) !== 0
}

export function requirePosting(world: World, { channel }: Conversation, me: Person) {
  if (channel && !mayPostInChannel(world, channel.id, me)) throw new Refusal(403, 'posting_not_allowed')
}

/** The community of the path, for its members; when rights are named, for those who have one of them. */
export function ownCommunity({ world, params, me }: SignedCall<'id'>, needed?: number) {
  const community = communitiesIn(world).get(params.id)
  if (!community) throw new Refusal(404, 'community_not_found')
  const member = community.members.get(me.id)
  if (!member) throw new Refusal(403, 'not_a_member')
  if (needed && !isAllowed(community, me.id, needed)) throw new Refusal(403, 'forbidden')
  return { community, member }
}

/** What somebody may do with other people's messages follows from the community's roles. */
export function standingIn(community: Community, userId: string) {
  if (userId === community.ownerId) return 'owner'
  return isAllowed(community, userId, may.messages) ? 'admin' : 'member'
}

export function knownRoles({ roles }: Community, value: unknown): string[] {
  const ids = [...new Set(texts(value))]
  if (!ids.every((id) => roles.some((role) => role.id === id))) throw new Refusal(400, 'role_not_found')
  return ids
}

export function tellCommunity(world: World, { id, members }: Community, event: string, data: object = {}) {
  for (const userId of members.keys()) tell(world, userId, event, { community_id: id, ...data })
}
