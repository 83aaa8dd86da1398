// Who belongs to a community: roles, adding and removing people, invitations.
import { randomUUID } from 'node:crypto'
import { postMessage, systemMessage } from './chat'
import { communityFor } from './communities'
import {
  communitiesIn,
  knownRoles,
  may,
  ownCommunity,
  roleIdsOf,
  standingIn,
  tellCommunity,
  type Community,
  type CommunityMember,
} from './communityRights'
import { openDirect } from './conversations'
import { tell } from './realtime'
import { maySee } from './relations'
import { Refusal, signedIn, text, type SignedCall } from './router'
import { newMember, records, type Person, type World } from './world'

interface Invite {
  communityId: string
  expiresAt: number
}

/**
 * `validInvite` leaves expired invitations in place, so their codes answer with 410 and not 404.
 * Nothing counts the uses: one code lets in as many as come before it expires.
 */
export const invitesIn = records(() => new Map<string, Invite>())
/** People who join by themselves or not at all. */
export const unaddableIn = records(() => new Set<string>())

/**
 * Seven days in milliseconds, 604,800,000, to be added to `Date.now()`.
 */
const inviteLifetime = 7 * 24 * 60 * 60 * 1000

const memberFor = (community: Community, userId: string, member: CommunityMember) => ({
  user_id: userId,
  role_ids: roleIdsOf(community, member),
  nickname: member.nickname,
})

/** Somebody else than the caller and the owner. */
function otherMember(call: SignedCall<'id' | 'userId'>, needed: number) {
  // The right is checked first, so a caller without it is refused whether or not the member
  // exists.
  const { community } = ownCommunity(call, needed)
  const { userId } = call.params
  const member = community.members.get(userId)
  if (!member) throw new Refusal(404, 'not_a_member')
  if (userId === call.me.id || userId === community.ownerId) throw new Refusal(403, 'forbidden')
  return { community, member, userId }
}

/**
 * A channel whose conversation is gone yields an empty list, which `flatMap` drops.
 */
const conversationsOf = (world: World, { channels }: Community) =>
  channels.flatMap(({ conversationId }) => world.conversations.get(conversationId) ?? [])

/** Lets somebody in; what was written before counts as read. Nobody tells them of the chats: their client asks. */
function admit(world: World, community: Community, person: Person) {
  // Membership comes first, as `standingIn` is asked about this person below. Call this for
  // newcomers only: for a member, it would wipe their roles and their mute.
  community.members.set(person.id, { roles: [], muted: false })
  for (const conversation of conversationsOf(world, community)) {
    // With message ids 3, 8 and 12 this is 12, so nothing is unread; without messages it is 0.
    const readUpTo = conversation.messages.at(-1)?.id ?? 0
    conversation.members.set(person.id, { ...newMember(standingIn(community, person.id)), readUpTo })
  }
  tellCommunity(world, community, 'community.structure.changed')
}

/**
 * Serves both removal and leaving. The conversations stay for the others; the person goes from
 * each and is told so once per channel. As they are off the list of members by then, the news
 * about their rights is sent to them directly.
 */
function dismiss(world: World, community: Community, userId: string) {
  community.members.delete(userId)
  for (const conversation of conversationsOf(world, community)) {
    conversation.members.delete(userId)
    tell(world, userId, 'chat.conversation.deleted', { conversation_id: conversation.id })
  }
  tell(world, userId, 'community.permissions.changed', { community_id: community.id })
  tellCommunity(world, community, 'community.structure.changed')
}

/**
 * An unknown code and a community that is gone give the same 404. The moment of expiry itself
 * still counts as valid.
 */
function validInvite(world: World, code: string): Community {
  const invite = invitesIn(world).get(code)
  const community = communitiesIn(world).get(invite?.communityId ?? '')
  if (!invite || !community) throw new Refusal(404, 'invite_not_found')
  if (invite.expiresAt < Date.now()) throw new Refusal(410, 'invite_expired')
  return community
}

export const communityMemberRoutes = [
  signedIn('GET /v1/communities/:id/roles', (call) => ({
    data: ownCommunity(call).community.roles.map(({ id, name, position, color, isEveryone }) => ({
      id,
      name,
      position,
      color,
      is_everyone: isEveryone,
    })),
  })),
  signedIn('GET /v1/communities/:id/members', (call) => {
    const { community } = ownCommunity(call)
    return { data: [...community.members].map(([id, member]) => memberFor(community, id, member)) }
  }),
  signedIn('POST /v1/communities/:id/members', (call) => {
    const { world, me, body } = call
    // Either right is enough: in the tests ben may add people, though the route that needs
    // `may.edit` alone refuses him.
    const { community } = ownCommunity(call, may.invite | may.edit)
    const person = world.people.get(text(body.user_id))
    if (!person) throw new Refusal(404, 'user_not_found')
    // Adding a member again is no error: the answer holds their present entry, and no second
    // message goes out.
    if (!community.members.has(person.id)) {
      if (unaddableIn(world).has(person.id) || person.blocked.has(me.id))
        throw new Refusal(403, 'add_not_allowed')
      admit(world, community, person)
      const params = { community_id: community.id, community_name: community.name }
      // This decides about the message only; the person has been admitted by then.
      if (maySee('dm', person, me))
        postMessage(
          world,
          openDirect(world, me, person.id),
          systemMessage(me, 'community_invited', [person.id], params),
        )
    }
    return { data: memberFor(community, person.id, community.members.get(person.id)!) }
  }),
  signedIn('PUT /v1/communities/:id/members/:userId/roles', (call) => {
    const { community, member, userId } = otherMember(call, may.roles)
    member.roles = knownRoles(community, call.body.role_ids)
    // Each conversation holds its own copy of the member's standing, which `can` goes by, so it
    // has to follow the roles. The `!` relies on every member being in every channel's
    // conversation, as `addChannel` and `admit` see to.
    for (const { members } of conversationsOf(call.world, community))
      members.get(userId)!.role = standingIn(community, userId)
    tellCommunity(call.world, community, 'community.permissions.changed')
  }),
  signedIn('DELETE /v1/communities/:id/members/:userId', (call) => {
    const { community, userId } = otherMember(call, may.remove)
    dismiss(call.world, community, userId)
  }),

  signedIn('POST /v1/communities/:id/invites', (call) => {
    const { community } = ownCommunity(call, may.invite | may.edit)
    // The first eight characters of a UUID are the hex digits before its first hyphen, so the code
    // fits into a path as it is.
    const code = randomUUID().slice(0, 8)
    const expiresAt = Date.now() + inviteLifetime
    invitesIn(call.world).set(code, { communityId: community.id, expiresAt })
    return { url: `${call.world.origin}/join/${code}` }
  }),
  signedIn('GET /v1/invites/:code', ({ world, me, params }) => {
    // No `ownCommunity` here, since an invitation has to open for people who are not members yet.
    const community = validInvite(world, params.code)
    const { id, name, icon_url } = communityFor(world, community, me)
    const { members } = community
    return { community: { id, name, icon_url }, member_count: members.size, is_member: members.has(me.id) }
  }),
  signedIn('POST /v1/invites/:code/join', ({ world, me, params }) => {
    const community = validInvite(world, params.code)
    if (!community.members.has(me.id)) admit(world, community, me)
    return { data: communityFor(world, community, me) }
  }),
  signedIn('POST /v1/communities/:id/leave', (call) => {
    const { community } = ownCommunity(call)
    // `ownerId` would otherwise name somebody who is no longer a member.
    if (community.ownerId === call.me.id) throw new Refusal(403, 'owner_stays')
    dismiss(call.world, community, call.me.id)
  }),
]
