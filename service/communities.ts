// Communities and their channels.
import { randomUUID } from 'node:crypto'
import { right as groupRight } from './chat'
import {
  communitiesIn,
  findChannel,
  knownRoles,
  may,
  ownCommunity,
  rightsIn,
  rightsInChannel,
  standingIn,
  tellCommunity,
  type Channel,
  type Community,
} from './communityRights'
import { lastingAddress, mediaIn } from './media'
import { tell } from './realtime'
import { Refusal, signedIn, text } from './router'
import { addConversation, newMember, type ChannelType, type Person, type World } from './world'

const [maxName, maxDescription] = [100, 500]
/**
 * The types that a request may ask for; `addChannel` itself takes what it is given.
 */
const channelTypes: ChannelType[] = ['text', 'voice', 'announcement']
const iso = (time: number) => new Date(time).toISOString()

/**
 * Made anew for each viewer, because the rights in it are theirs. An empty description and a
 * missing icon become `undefined`, which JSON leaves out. The icon is stored as the id of an
 * upload and turned into an address here.
 */
export const communityFor = (world: World, community: Community, viewer: Person) => ({
  id: community.id,
  name: community.name,
  description: community.description || undefined,
  icon_url: community.icon ? lastingAddress(world, community.icon) : undefined,
  is_public: community.isPublic,
  owner_id: community.ownerId,
  created_at: iso(community.createdAt),
  my_permissions: rightsIn(community, viewer.id),
})

const channelFor = (community: Community, channel: Channel, viewer: Person) => ({
  id: channel.id,
  community_id: community.id,
  type: channel.type,
  name: channel.name,
  position: channel.position,
  category_id: channel.categoryId ?? undefined,
  created_at: iso(channel.createdAt),
  discussion_channel_id: channel.commentsId,
  my_permissions: rightsInChannel(community, channel, viewer.id),
})

/**
 * Creates the conversation first, as the channel has to carry its id, and enters all present
 * members of the community into it; those who come later are entered by `admit`. Telling the
 * members is left to the caller.
 */
export function addChannel(
  world: World,
  community: Community,
  fields: Pick<Channel, 'type' | 'name' | 'categoryId'> & Partial<Channel>,
): Channel {
  const { type, name, createdAt = Date.now() } = fields
  const id = fields.id ?? randomUUID()
  const members = [...community.members.keys()].map(
    (userId) => [userId, newMember(standingIn(community, userId))] as const,
  )
  const conversation = addConversation(world, {
    type: 'community',
    name,
    channel: { id, communityId: community.id, type },
    createdAt,
    createdBy: community.ownerId,
    adminPermissions: groupRight.messages,
    members: new Map(members),
  })
  // New channels go to the end: after positions 1, 2 and 5 comes 6. The 0 covers a community
  // without channels, which starts at 1.
  const position = Math.max(0, ...community.channels.map((channel) => channel.position)) + 1
  // `fields` comes after `position` so that a caller may set its own, and before the rest so that
  // the values worked out above for `id` and `createdAt` hold.
  const channel = { position, ...fields, id, createdAt, conversationId: conversation.id }
  community.channels.push(channel)
  return channel
}

function removeChannel(world: World, community: Community, channel: Channel) {
  community.channels = community.channels.filter((one) => one !== channel)
  // Fetched before it is deleted, since its members are the ones to tell.
  const conversation = world.conversations.get(channel.conversationId)
  world.conversations.delete(channel.conversationId)
  for (const userId of conversation?.members.keys() ?? [])
    tell(world, userId, 'chat.conversation.deleted', { conversation_id: channel.conversationId })
}

/**
 * Trims before it measures, so spaces alone count as no name. A name of 100 characters passes, one
 * of 101 does not.
 */
function readName(value: unknown): string {
  const name = text(value).trim()
  if (name === '' || name.length > maxName) throw new Refusal(400, 'invalid_name')
  return name
}

/**
 * Checks the request before the first `addChannel`, so a refusal leaves no half-made pair behind.
 * An announcement channel gets a text channel for its comments.
 */
function createChannel(world: World, community: Community, body: Record<string, unknown>): Channel {
  const name = readName(body.name)
  const type = channelTypes.find((known) => known === body.type)
  if (!type) throw new Refusal(400, 'invalid_type')
  const categoryId = text(body.category_id) || null
  if (categoryId && !community.categories.some(({ id }) => id === categoryId))
    throw new Refusal(400, 'category_not_found')
  if (type !== 'announcement') return addChannel(world, community, { type, name, categoryId })
  const posters = knownRoles(community, body.poster_role_ids)
  // Comes first because the announcement needs its id. With 4 as the highest position, the
  // comments get 5 and the announcement 6.
  const comments = addChannel(world, community, { type: 'text', name, categoryId })
  return addChannel(world, community, { type, name, categoryId, posters, commentsId: comments.id })
}

export const communityRoutes = [
  signedIn('GET /v1/communities', ({ world, me }) => ({
    data: [...communitiesIn(world).values()]
      .filter(({ members }) => members.has(me.id))
      .map((community) => communityFor(world, community, me)),
  })),
  signedIn('GET /v1/communities/:id', (call) => ({
    data: communityFor(call.world, ownCommunity(call).community, call.me),
  })),
  signedIn('PUT /v1/communities/:id', (call) => {
    const { world, body } = call
    const { community } = ownCommunity(call, may.edit)
    const name = readName(body.name ?? community.name)
    const description = text(body.description ?? community.description).trim()
    if (description.length > maxDescription) throw new Refusal(400, 'too_long')
    // Leaving `icon_url` out keeps the icon, and an empty one is stored as null below. Otherwise
    // it must be the id of an uploaded image; an unknown id fails the same way as a file of
    // another type.
    const icon = body.icon_url === undefined ? community.icon : text(body.icon_url)
    if (icon && !mediaIn(world).get(icon)?.mimeType.startsWith('image/'))
      throw new Refusal(400, 'picture_not_found')
    // All checks are done by now, so a refused request changes nothing.
    Object.assign(community, { name, description, icon: icon || null })
    tellCommunity(world, community, 'community.structure.changed')
  }),

  signedIn('GET /v1/communities/:id/channels', (call) => {
    const { community } = ownCommunity(call)
    return {
      data: {
        channels: community.channels.map((channel) => channelFor(community, channel, call.me)),
        categories: community.categories.map(({ id, name, position, createdAt }) => ({
          id,
          community_id: community.id,
          name,
          position,
          created_at: iso(createdAt),
        })),
      },
    }
  }),
  signedIn('POST /v1/communities/:id/channels', (call) => {
    const { world, me, body } = call
    const { community } = ownCommunity(call, may.channels)
    const channel = createChannel(world, community, body)
    tellCommunity(world, community, 'community.structure.changed')
    return { data: channelFor(community, channel, me) }
  }),
  signedIn('DELETE /v1/communities/:id/channels/:channelId', (call) => {
    const { world, params } = call
    const { community } = ownCommunity(call, may.channels)
    const channel = community.channels.find(({ id }) => id === params.channelId)
    if (!channel) throw new Refusal(404, 'channel_not_found')
    // When a comments channel is deleted by itself, its announcement channel stays and must not go
    // on pointing to it.
    for (const one of community.channels) if (one.commentsId === channel.id) one.commentsId = undefined
    const comments = findChannel(world, channel.commentsId ?? '')?.channel
    for (const one of [channel, comments]) if (one) removeChannel(world, community, one)
    tellCommunity(world, community, 'community.structure.changed')
  }),

  signedIn('PUT /v1/chat/communities/:id/mute', (call) => {
    // Kept with the membership rather than in each conversation, so it ends when the member goes:
    // `admit` starts everybody unmuted.
    ownCommunity(call).member.muted = true
  }),
  signedIn('DELETE /v1/chat/communities/:id/mute', (call) => {
    ownCommunity(call).member.muted = false
  }),
]
