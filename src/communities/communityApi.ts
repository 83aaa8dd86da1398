// The service of communities, and where the chat service keeps the messages of a channel.
import { ChatApiError, chatRequest, createChatClient } from '@/data/chatTransport'
import {
  fieldsOf,
  finite,
  keyOf,
  line,
  listOf,
  numeric,
  recordsOf,
  trimmed,
  type Fields,
} from '@/data/wireFields'
import { essential, removal } from '@/core/errors'
import { pathSegment } from '@/core/pathSegment'
import { settings } from '@/core/settings'
import {
  channelTypeOf,
  type Community,
  type CommunityCategory,
  type CommunityChannel,
  type CommunityChannelDraft,
  type CommunityInvitePreview,
  type CommunityMember,
  type CommunityRole,
} from './records'

export const communityRequest = createChatClient(settings.communityApiBase)

/** Somebody lets nobody add them: they have to be sent an invite. */
export class CommunityAddNotAllowedError extends Error {
  /**
   * Replaces the inherited name "Error", so String(error) gives "CommunityAddNotAllowedError:
   * add_not_allowed".
   */
  override readonly name = 'CommunityAddNotAllowedError'
  constructor() {
    super('add_not_allowed')
  }
}

/** Some answers come in an envelope and some do not. */
const unwrapCommunityData = (answer: unknown): Fields | null =>
  fieldsOf(fieldsOf(answer)?.data) ?? fieldsOf(answer)

/**
 * Ids go through pathSegment before they enter a path, so the routes under a community start here
 * instead of putting the raw id into a string.
 */
const pathOf = (communityId: string) => `/v1/communities/${pathSegment(communityId)}`
const memberPath = (communityId: string, userId: string) =>
  `${pathOf(communityId)}/members/${pathSegment(userId)}`

/** Communities, roles, categories and channels have an id and a name. */
function named<Item>(value: unknown): Item | null {
  // The id and the name are set after the spread, so the values that were read win over the raw
  // ones from the wire. The other fields are carried over as they came. A caller that needs one in
  // a certain form sets it afterwards, as communityFromWire does with the description. A value
  // that is no record, or has no usable id, gives null.
  const wire = fieldsOf(value)
  const id = keyOf(wire?.id)
  return wire && id ? ({ ...wire, id, name: line(wire.name) } as Item) : null
}

/**
 * The description is trimmed first and cut afterwards, so blanks at the start take none of the 500
 * characters: of 620 that remain after trimming, the last 120 go. The invite preview and the
 * answer to a join are read by `named` alone and skip this step.
 */
function communityFromWire(value: unknown): Community | null {
  const community = named<Community>(value)
  return community && { ...community, description: trimmed(community.description).slice(0, 500) }
}

function channelFromWire(value: unknown): CommunityChannel | null {
  const channel = named<CommunityChannel>(value)
  return channel && { ...channel, type: channelTypeOf(channel.type) }
}

/**
 * A member has no id of its own: `user_id` is the key, and without it the record gives null. An
 * empty nickname becomes undefined, so a nickname that was cleared and one that was never set look
 * the same to the rest of the program.
 */
function memberFromWire(wire: Fields): CommunityMember | null {
  const user_id = keyOf(wire.user_id)
  const role_ids = listOf(wire.role_ids).map(keyOf)
  return user_id ? { user_id, role_ids, nickname: line(wire.nickname) || undefined } : null
}

/**
 * The list has to be under `data`; a bare list is not accepted here, unlike the single records
 * that go through unwrapCommunityData. `read` turns one record into an item and answers null for
 * one that cannot be used.
 */
async function listAt<Item>(path: string, read: (fields: Fields) => Item | null): Promise<Item[]> {
  return recordsOf(essential(fieldsOf(await communityRequest(path))?.data), read)
}

export const fetchCommunities = (): Promise<Community[]> => listAt('/v1/communities', communityFromWire)
export const fetchCommunityMembers = (id: string): Promise<CommunityMember[]> =>
  listAt(`${pathOf(id)}/members`, memberFromWire)
export const fetchCommunityRoles = (id: string): Promise<CommunityRole[]> =>
  listAt(`${pathOf(id)}/roles`, named<CommunityRole>)

/**
 * Null means that the answer held no community with a usable id. A request that fails still
 * rejects.
 */
export const fetchCommunity = async (id: string): Promise<Community | null> =>
  communityFromWire(fieldsOf(await communityRequest(pathOf(id)))?.data)

export interface CommunityChannels {
  channels: CommunityChannel[]
  categories: CommunityCategory[]
}

export async function fetchCommunityChannels(id: string): Promise<CommunityChannels> {
  // Here `data` is a record with two lists in it, not a list itself, so listAt cannot read it.
  // Either list may be absent without taking the other one with it.
  const data = fieldsOf(essential(fieldsOf(await communityRequest(`${pathOf(id)}/channels`))?.data))
  return {
    channels: recordsOf(data?.channels, channelFromWire),
    categories: recordsOf(data?.categories, named<CommunityCategory>),
  }
}

export async function createCommunityChannel(
  id: string,
  draft: CommunityChannelDraft,
): Promise<CommunityChannel> {
  const answer = fieldsOf(await communityRequest(`${pathOf(id)}/channels`, { method: 'POST', body: draft }))
  // An id at the top level decides that the answer is the channel itself: { id: 'k' } is read as
  // it is, { data: { id: 'k' } } by way of `data`.
  const channel = channelFromWire(answer?.id ? answer : answer?.data)
  // The caller is promised a channel, so an answer without a usable one is a failure even though
  // the request went through.
  if (!channel) throw new Error('create_channel_failed')
  return channel
}

export async function deleteCommunityChannel(id: string, channelId: string): Promise<void> {
  // The promise is handed over without being awaited, so a rejected request reaches `removal`
  // first instead of leaving this function directly.
  await removal(communityRequest(`${pathOf(id)}/channels/${pathSegment(channelId)}`, { method: 'DELETE' }))
}

/** What is left out stays as it is. */
export interface CommunityPatch {
  name?: string
  description?: string
  /** The media id of a picture that was uploaded for it */
  icon_url?: string
}

export async function putCommunity(id: string, patch: CommunityPatch): Promise<void> {
  await communityRequest(pathOf(id), { method: 'PUT', body: patch })
}

export async function putCommunityMemberRoles(id: string, userId: string, roleIds: string[]): Promise<void> {
  await communityRequest(`${memberPath(id, userId)}/roles`, { method: 'PUT', body: { role_ids: roleIds } })
}

export async function kickCommunityMember(id: string, userId: string): Promise<void> {
  await removal(communityRequest(memberPath(id, userId), { method: 'DELETE' }))
}

/** Fails with a CommunityAddNotAllowedError when this person does not want it. */
export async function addCommunityMember(id: string, userId: string): Promise<void> {
  try {
    await communityRequest(`${pathOf(id)}/members`, { method: 'POST', body: { user_id: userId } })
  } catch (error) {
    // The reason may come as the code of the error or somewhere within its message, so both are
    // looked at. Other errors are thrown on as they are, and a caller can still tell a lost
    // connection from a refusal.
    const isNotAllowed =
      error instanceof ChatApiError &&
      (error.code === 'add_not_allowed' || error.message.includes('add_not_allowed'))
    throw isNotAllowed ? new CommunityAddNotAllowedError() : error
  }
}

/** Answers the link. */
export async function createCommunityInvite(id: string): Promise<string> {
  const url = unwrapCommunityData(await communityRequest(`${pathOf(id)}/invites`, { method: 'POST' }))?.url
  // An empty link counts as none, so whoever gets an answer has text to share.
  if (typeof url !== 'string' || !url) throw new Error('invite_link_failed')
  return url
}

export async function fetchCommunityInvitePreview(code: string): Promise<CommunityInvitePreview> {
  const invite = unwrapCommunityData(await communityRequest(`/v1/invites/${pathSegment(code)}`))
  // In a preview the community is one field beside the count and the membership, while the answer
  // to a join is the community itself.
  const community = named<Community>(invite?.community)
  if (!community) throw new Error('invite_invalid')
  // A count that cannot be read shows as 0. Only a real `true` makes the viewer a member; 1 or
  // 'true' does not.
  return { community, member_count: finite(invite?.member_count) ?? 0, is_member: invite?.is_member === true }
}

export async function joinCommunityByInvite(code: string): Promise<Community> {
  const joined = await communityRequest(`/v1/invites/${pathSegment(code)}/join`, { method: 'POST' })
  const community = named<Community>(unwrapCommunityData(joined))
  if (!community) throw new Error('join_failed')
  return community
}

export async function leaveCommunity(id: string): Promise<void> {
  await communityRequest(`${pathOf(id)}/leave`, { method: 'POST' })
}

/** The conversation that carries a channel's messages. */
export async function fetchChannelConversationId(communityId: string, channelId: string): Promise<number> {
  // This goes to the chat service through chatRequest, not through communityRequest, and the ids
  // travel in the query instead of the path.
  const answer = await chatRequest('/v1/chat/conversations/by-channel', {
    query: { community_id: communityId, channel_id: channelId },
  })
  const id = numeric(fieldsOf(answer)?.id)
  // Conversation ids are numbers above 0. NaN, 0 and negative numbers are refused here, before
  // they can be used as the key of a conversation.
  if (!Number.isFinite(id) || id <= 0) throw new Error('invalid_channel_conversation')
  return id
}
