// The chat list, groups and their members.
import { changed, ownConversation, postMessage, requireRight, right, systemMessage } from './chat'
import { communitiesIn, findChannel } from './communityRights'
import { isOnline, tell } from './realtime'
import { numbers, Refusal, signedIn, text, texts, type SignedCall } from './router'
import { maySee } from './relations'
import { conversationFor, nameFor } from './views'
import { addConversation, newMember, type Conversation, type Member, type Person, type World } from './world'

/**
 * How many chats one person may have pinned at a time, counted over all their conversations.
 */
const pinLimit = 5

/**
 * Gives undefined for people outside the conversation, so filters written with `?.` drop foreign
 * conversations without a separate check.
 */
const memberIn = (conversation: Conversation, person: Person) => conversation.members.get(person.id)

/**
 * Ignores `hidden`, so a chat that one side has put away is still found and used again instead of
 * getting a twin.
 */
export function findDirect(world: World, me: Person, peer: Person) {
  return [...world.conversations.values()].find(
    ({ type, members }) => type === 'direct' && members.has(me.id) && members.has(peer.id),
  )
}

/** The chat of two people, made when there is none. */
export function openDirect(world: World, me: Person, peerId: string): Conversation {
  const peer = world.people.get(peerId)
  if (!peer || peer === me) throw new Refusal(404, 'user_not_found')
  const known = findDirect(world, me, peer)
  if (known) {
    // Only the caller's side reappears. A chat that exists is opened without asking `maySee`, so a
    // person who closes their messages later stops new chats, not this one.
    memberIn(known, me)!.hidden = false
    return known
  }
  if (!maySee('dm', peer, me)) throw new Refusal(403, 'messages_closed')
  // The peer hears of the chat with its first message.
  const members = new Map([
    [me.id, newMember()],
    [peer.id, { ...newMember(), hidden: true }],
  ])
  return addConversation(world, { type: 'direct', createdBy: me.id, members })
}

function createGroup(world: World, me: Person, body: Record<string, unknown>): Conversation {
  const name = text(body.name).trim()
  if (name === '') throw new Refusal(400, 'name_required')
  // The caller must be dropped from the list: in a Map the later entry for a key wins, and a plain
  // member would replace the owner. The Map also folds repeated ids, so a list of b, b and the
  // caller gives two members.
  const others = texts(body.participant_ids).filter((id) => id !== me.id && world.people.has(id))
  const members = new Map([[me.id, newMember('owner')], ...others.map((id) => [id, newMember()] as const)])
  const isPublic = body.is_public === true
  const group = addConversation(world, { type: 'group', name, isPublic, createdBy: me.id, members })
  postMessage(world, group, systemMessage(me, 'group_created'))
  return group
}

/** Takes somebody out; the last one out closes the door. */
function removeMember(world: World, group: Conversation, personId: string) {
  // The member is read before the delete, because the role decides below whether ownership passes
  // on. The person is told directly, being no longer among the members. The heir is the first one
  // left in the Map, which keeps the order of joining: if owner A leaves B, a member, and C, an
  // admin who came later, B becomes the owner.
  const leaving = group.members.get(personId)
  group.members.delete(personId)
  tell(world, personId, 'chat.conversation.deleted', { conversation_id: group.id })
  const [heir] = group.members.values()
  if (!heir) world.conversations.delete(group.id)
  else if (leaving?.role === 'owner') heir.role = 'owner'
}

/**
 * The conversation leaves the world before anybody is told, so a client that reloads its list on
 * the event no longer finds it. The object in hand still has its members for the loop.
 */
function deleteForEveryone(world: World, conversation: Conversation) {
  world.conversations.delete(conversation.id)
  for (const id of conversation.members.keys())
    tell(world, id, 'chat.conversation.deleted', { conversation_id: conversation.id })
}

/**
 * Clears the history for one member without deleting a message: the id of the newest one is noted
 * as the border, or 0 in an empty chat. `readUpTo` may only rise here, so with 7 read and no
 * messages left it stays 7.
 */
function hideHistory(conversation: Conversation, member: Member) {
  member.clearedUpTo = conversation.messages.at(-1)?.id ?? 0
  member.readUpTo = Math.max(member.readUpTo, member.clearedUpTo)
  member.reaction = null
}

/** Who is in a channel, its name and its end are the business of its community. */
function ownChat(call: SignedCall<'id'>) {
  const found = ownConversation(call)
  if (found.conversation.type === 'community') throw new Refusal(400, 'not_for_channels')
  return found
}

/**
 * Adds one more refusal to those of `ownChat`, so its callers get neither a channel nor a direct
 * chat. Being a member is all it asks for; rights are checked by the callers.
 */
function ownGroup(call: SignedCall<'id'>) {
  const found = ownChat(call)
  if (found.conversation.type === 'direct') throw new Refusal(400, 'not_a_group')
  return found
}

/**
 * Finds the member whom a route acts upon. Acting on oneself needs no right, which is how people
 * leave a group, so a route where that would be wrong must refuse it itself, as the one for roles
 * does. Nobody else can act on the owner, whatever their rights.
 */
function targetMember(call: SignedCall<'id' | 'userId'>, needed: number) {
  const { conversation, member } = ownGroup(call)
  const { userId } = call.params
  const target = conversation.members.get(userId)
  if (!target) throw new Refusal(404, 'not_a_member')
  if (userId !== call.me.id) {
    requireRight(conversation, member, needed)
    if (target.role === 'owner') throw new Refusal(403, 'forbidden')
  }
  return { conversation, target, userId }
}

/** Clients say once that their user types, and believe it of others for a short while only. */
const repeatTypingMs = 2000
/**
 * Keyed by the Member object, which stands for one person in one conversation, so typing in two
 * chats runs two timers. The weak map does not keep members alive after they have left.
 */
const typists = new WeakMap<Member, NodeJS.Timeout>()

/**
 * Looks the conversation up anew on each call, so it reaches those who are members at that moment.
 * The lookup can refuse, which the timer of the typing route has to prevent beforehand.
 */
function tellTyping(call: SignedCall, event: 'chat.user.typing' | 'chat.user.stopped_typing') {
  const { id, members } = ownConversation(call).conversation
  for (const reader of members.keys())
    if (reader !== call.me.id) tell(call.world, reader, event, { conversation_id: id, user_id: call.me.id })
}

/**
 * In the chat list, pinned chats come first by their order, and the others follow with the latest
 * message on top. A missing order counts as Infinity: pins 0 and 1 differ by -1, a pinned and an
 * unpinned chat by -Infinity, but two unpinned ones give NaN, which is falsy and lets the dates
 * decide.
 */
export const conversationRoutes = [
  signedIn('GET /v1/chat/conversations', ({ world, me }) => ({
    data: [...world.conversations.values()]
      .filter((conversation) => memberIn(conversation, me)?.hidden === false)
      .map((conversation) => conversationFor(world, conversation, me))
      .sort(
        (a, b) =>
          (a.pin_order ?? Infinity) - (b.pin_order ?? Infinity) ||
          b.last_message_at.localeCompare(a.last_message_at),
      ),
  })),
  signedIn('POST /v1/chat/conversations', ({ world, me, body }) => {
    // Any other type makes a group. For a direct chat only the first participant counts, and a
    // known chat is returned instead of a new one.
    const direct = body.type === 'direct'
    const created = direct
      ? openDirect(world, me, texts(body.participant_ids)[0] ?? '')
      : createGroup(world, me, body)
    const { id, createdBy, createdAt } = created
    return { id, created_by: createdBy, created_at: new Date(createdAt).toISOString() }
  }),
  // These two stand before the route with an id, which would take their names for one.
  signedIn('GET /v1/chat/conversations/by-channel', (call) => {
    const found = findChannel(call.world, call.query.get('channel_id') ?? '')
    // This also covers a channel that was not found: its community id is undefined, while the
    // query gives a string or null, so the two never agree and `found` is set from here on.
    if (found?.community.id !== call.query.get('community_id')) throw new Refusal(404, 'channel_not_found')
    // The channel's conversation is passed off as the one in the path, so `ownConversation`
    // applies the same checks as for any other route. Params are strings, hence the conversion.
    const params = { id: String(found.channel.conversationId) }
    return conversationFor(call.world, ownConversation({ ...call, params }).conversation, call.me)
  }),
  signedIn('GET /v1/chat/conversations/search', ({ world, query }) => {
    // Searches the public conversations of everybody, not just the caller's, and therefore returns
    // a few fields instead of the full view. An empty search finds nothing.
    const wanted = (query.get('q') ?? '').trim().toLowerCase()
    return {
      data: [...world.conversations.values()]
        .filter(({ isPublic, name }) => isPublic && wanted !== '' && name.toLowerCase().includes(wanted))
        .slice(0, Number(query.get('limit') ?? 20))
        .map(({ id, type, name, avatar }) => ({ id, type, name, avatar_media_id: avatar })),
    }
  }),
  signedIn('GET /v1/chat/conversations/:id', (call) =>
    conversationFor(call.world, ownConversation(call).conversation, call.me),
  ),
  signedIn('PATCH /v1/chat/conversations/:id', (call) => {
    const { world, me, body } = call
    const { conversation, member } = ownGroup(call)
    requireRight(conversation, member, right.rename)
    const name = text(body.name).trim()
    // A blank or absent name leaves the old one. The picture differs: only an absent field leaves
    // it, while an empty one removes it. A call that changes both posts two messages.
    if (name !== '') {
      conversation.name = name
      postMessage(world, conversation, systemMessage(me, 'chat_renamed', [], { name }))
    }
    if (body.avatar_media_id !== undefined) {
      conversation.avatar = text(body.avatar_media_id) || null
      postMessage(world, conversation, systemMessage(me, 'avatar_changed'))
    }
  }),
  signedIn('DELETE /v1/chat/conversations/:id', (call) => {
    const { world, me, body, query } = call
    const { conversation, member } = ownChat(call)
    // The scope may come in the body or the query, and the body wins. Without it, a direct chat is
    // only put away for the caller, who remains a member so that `findDirect` can bring the same
    // chat back, while a group is really left.
    if ((text(body.scope) || query.get('scope')) === 'for_everyone') {
      requireRight(conversation, member, right.clear)
      deleteForEveryone(world, conversation)
    } else if (conversation.type === 'direct') {
      hideHistory(conversation, member)
      member.hidden = true
    } else {
      removeMember(world, conversation, me.id)
      postMessage(world, conversation, systemMessage(me, 'member_left'))
    }
  }),
  signedIn('POST /v1/chat/conversations/:id/clear', (call) => {
    const { world, me } = call
    const { conversation, member } = ownChat(call)
    requireRight(conversation, member, right.clear)
    // In a direct chat everybody clears their own copy.
    const cleared = conversation.type === 'direct' ? [me.id] : [...conversation.members.keys()]
    for (const id of cleared) {
      hideHistory(conversation, conversation.members.get(id)!)
      tell(world, id, 'chat.message.deleted', { conversation_id: conversation.id, message_id: 0 })
    }
    changed(world, conversation)
  }),
  signedIn('POST /v1/chat/conversations/:id/join', ({ world, me, params }) => {
    // The caller is usually not a member yet, so `ownConversation` cannot be used and the type is
    // checked here.
    const group = world.conversations.get(Number(params.id))
    if (!group || group.type !== 'group') throw new Refusal(404, 'conversation_not_found')
    // Members skip this whole block: a new entry would cost them their role and settings, and they
    // may open a group that has been closed to newcomers since.
    if (!group.members.has(me.id)) {
      if (!group.isPublic) throw new Refusal(403, 'closed')
      group.members.set(me.id, newMember())
      postMessage(world, group, systemMessage(me, 'member_joined'))
    }
    return conversationFor(world, group, me)
  }),

  signedIn('PUT /v1/chat/conversations/:id/read', (call) => {
    const { world, me } = call
    const { conversation, member } = ownConversation(call)
    // One's own messages need no reading. With message 4 from somebody else and 5 from the caller,
    // reading up to 4 is enough.
    const last = conversation.messages.findLast(({ senderId }) => senderId !== me.id)?.id ?? 0
    // Nothing new means no events, so clients may repeat the call freely. A waiting reaction still
    // has to be cleared, even when every message is read.
    if (member.readUpTo >= last && !member.reaction) return
    member.readUpTo = last
    member.reaction = null
    for (const id of conversation.members.keys())
      tell(world, id, 'chat.message.read', {
        conversation_id: conversation.id,
        message_id: last,
        user_id: me.id,
      })
    changed(world, conversation)
  }),
  signedIn('PUT /v1/chat/conversations/pins/order', ({ world, me, body }) => {
    // The place in the list becomes the order. Chats that are not pinned, or not the caller's, are
    // skipped but still use up their place: with 9, 4, 7 and 4 unpinned, 9 gets 0 and 7 gets 2.
    // Such gaps do no harm, as orders are only compared.
    for (const [order, id] of numbers(body.conversation_ids).entries()) {
      const member = world.conversations.get(id)?.members.get(me.id)
      if (member?.pinOrder != null) member.pinOrder = order
    }
  }),
  signedIn('PUT /v1/chat/conversations/:id/pin', (call) => {
    const { member } = ownConversation(call)
    const orders = [...call.world.conversations.values()]
      .map((conversation) => memberIn(conversation, call.me)?.pinOrder)
      .filter((order) => order != null)
    // Must come before the limit, or pinning a pinned chat again would be refused to somebody who
    // has five.
    if (member.pinOrder !== null) return
    if (orders.length >= pinLimit) throw new Refusal(409, 'pin_limit')
    // A new pin goes last. The -1 makes the first one 0, since the maximum of nothing would be
    // -Infinity; after 0, 2 and 5 comes 6.
    member.pinOrder = Math.max(-1, ...orders) + 1
  }),
  signedIn('DELETE /v1/chat/conversations/:id/pin', (call) => {
    ownConversation(call).member.pinOrder = null
  }),
  signedIn('PUT /v1/chat/conversations/:id/mute', (call) => {
    ownConversation(call).member.muted = true
  }),
  signedIn('DELETE /v1/chat/conversations/:id/mute', (call) => {
    ownConversation(call).member.muted = false
  }),
  signedIn('GET /v1/chat/notifications/mutes', ({ world, me }) => ({
    data: [
      ...[...world.conversations.values()]
        .filter((conversation) => memberIn(conversation, me)?.muted)
        .map(({ id }) => ({ scope: 'conversation', target_id: String(id) })),
      ...[...communitiesIn(world).values()]
        .filter(({ members }) => members.get(me.id)?.muted)
        .map(({ id }) => ({ scope: 'community', target_id: id })),
    ],
  })),

  signedIn('POST /v1/chat/conversations/:id/typing', (call) => {
    const { world, me } = call
    const { conversation, member } = ownConversation(call)
    tellTyping(call, 'chat.user.typing')
    // A repeated call replaces the running timer, otherwise each one would add another stream of
    // events. When there is none, clearing undefined does nothing.
    clearInterval(typists.get(member))
    // Goes on until the typist stops, goes offline or is gone from the chat. Comparing the Member
    // object also ends the timer of somebody who left and came back, as they have a new one. The
    // test precedes `tellTyping`, because a refusal thrown inside a timer has no request to
    // answer. `unref` lets the process end while somebody types.
    const timer = setInterval(() => {
      // Who types may be taken out of the chat meanwhile, and the chat may end.
      const isThere = world.conversations.get(conversation.id)?.members.get(me.id) === member
      if (isThere && isOnline(world, me.id)) tellTyping(call, 'chat.user.typing')
      else clearInterval(timer)
    }, repeatTypingMs).unref()
    typists.set(member, timer)
  }),
  signedIn('DELETE /v1/chat/conversations/:id/typing', (call) => {
    clearInterval(typists.get(ownConversation(call).member))
    tellTyping(call, 'chat.user.stopped_typing')
  }),

  signedIn('GET /v1/chat/conversations/:id/participants', (call) => ({
    data: [...ownConversation(call).conversation.members].map(([id, { role }]) => ({
      id,
      name: nameFor(call.world, id, call.me),
      role,
      is_online: isOnline(call.world, id),
    })),
  })),
  signedIn('POST /v1/chat/conversations/:id/participants', (call) => {
    const { world, me, body } = call
    const { conversation, member } = ownGroup(call)
    requireRight(conversation, member, right.add)
    // Present members must be left out, because setting them again would reset an owner or admin
    // to a plain member.
    const added = texts(body.participant_ids).filter(
      (id) => world.people.has(id) && !conversation.members.has(id),
    )
    if (added.length === 0) return
    for (const id of added) conversation.members.set(id, newMember())
    postMessage(world, conversation, systemMessage(me, 'member_added', added))
  }),
  signedIn('PATCH /v1/chat/conversations/:id/participants/:userId', (call) => {
    const { conversation, target, userId } = targetMember(call, right.roles)
    // `targetMember` lets everybody act on themselves without a right, so without this line a
    // plain member could become an admin, and an owner could step down and leave the group without
    // one.
    if (userId === call.me.id) throw new Refusal(403, 'forbidden')
    const { role } = call.body
    // The owner's role cannot be given here; it passes on in `removeMember`.
    if (role !== 'admin' && role !== 'member') throw new Refusal(400, 'invalid_role')
    target.role = role
    postMessage(call.world, conversation, systemMessage(call.me, 'role_changed', [userId], { role }))
  }),
  signedIn('DELETE /v1/chat/conversations/:id/participants/:userId', (call) => {
    // For oneself this works as leaving, with no right needed, and the event below is named
    // accordingly.
    const { conversation, userId } = targetMember(call, right.remove)
    removeMember(call.world, conversation, userId)
    const event = userId === call.me.id ? 'member_left' : 'member_removed'
    postMessage(call.world, conversation, systemMessage(call.me, event, [userId]))
  }),
  signedIn('GET /v1/chat/conversations/:id/admin-permissions', (call) => ({
    permissions: ownConversation(call).conversation.adminPermissions,
  })),
  signedIn('PUT /v1/chat/conversations/:id/admin-permissions', (call) => {
    const { conversation, member } = ownGroup(call)
    // Asks for the role itself and not for a right, since this route sets what the admins' rights
    // are.
    if (member.role !== 'owner') throw new Refusal(403, 'forbidden')
    conversation.adminPermissions = Number(call.body.permissions)
    return { permissions: conversation.adminPermissions }
  }),
]
