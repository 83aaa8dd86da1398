// People, conversations and messages as one person sees them: this is what goes over the wire.
import { mediaIn } from './media'
import { isOnline } from './realtime'
import { isFriend, maySee, relationship } from './relations'
import { steamFor } from './steam'
import {
  findMessage,
  type Attachment,
  type Conversation,
  type Member,
  type Message,
  type Person,
  type VisibilityField,
  type World,
} from './world'

/** Stands in place of a name that the viewer may not see; the client knows it. */
const hiddenName = 'Пользователь скрыт'

/**
 * Takes milliseconds since 1970; a value that is no valid time makes toISOString throw.
 */
const iso = (time: number) => new Date(time).toISOString()

export function nameFor(world: World, personId: string, viewer: Person): string {
  const person = world.people.get(personId)
  // A deleted account has no name left, though its messages may still refer to it; callers get an
  // empty string.
  if (!person) return ''
  // The viewer's own alias comes before the visibility test, so it still shows when the person
  // hides their name.
  const alias = viewer.aliases.get(personId)
  if (alias) return alias
  if (!maySee('name', person, viewer)) return hiddenName
  // trim covers a missing half: "Ann" with an empty last name gives "Ann". If both are empty, the
  // nickname stands in.
  return `${person.firstName} ${person.lastName}`.trim() || person.nickname
}

/** Nothing tells what is hidden from the viewer from what the person has left empty. */
export function personFor(world: World, person: Person, viewer: Person) {
  // false, null and an empty string all become undefined, and JSON leaves such keys out. That is
  // how a hidden value and an empty one come to look the same.
  const seen = (field: VisibilityField, value: string | null) =>
    (maySee(field, person, viewer) && value) || undefined
  // Whoever is online gets no `last_seen_at`. `is_online` is false for a visible person who is
  // away, but missing when the profile is hidden.
  const isHere = isOnline(world, person.id)
  return {
    id: person.id,
    first_name: seen('name', person.firstName),
    last_name: seen('name', person.lastName),
    nickname: seen('nickname', person.nickname),
    phone: seen('phone', person.phone),
    avatar_media_id: seen('avatar', person.avatar),
    is_online: maySee('profile', person, viewer) ? isHere : undefined,
    last_seen_at: seen('profile', isHere ? null : iso(person.lastSeenAt)),
    is_friend: isFriend(person, viewer),
    is_self: person === viewer,
    relationship: relationship(world, viewer, person),
    profile_visibility: person.visibility.profile,
    steam: steamFor(person, viewer),
  }
}

function attachmentFor(world: World, attachment: Attachment) {
  // The stored file may be gone: the attachment is then still listed, with size 0 and an empty
  // type. The size is measured by reading the content each time.
  const media = mediaIn(world).get(attachment.mediaId)
  return {
    id: attachment.id,
    media_id: attachment.mediaId,
    type: attachment.type,
    file_name: attachment.fileName,
    file_size: media?.read().length ?? 0,
    mime_type: media?.mimeType ?? '',
    width: attachment.width,
    height: attachment.height,
    duration_seconds: attachment.seconds,
    thumbnail_media_id: attachment.thumbnailId,
  }
}

export const isRecording = ({ type }: Message) => type === 'voice' || type === 'video_circle'

/**
 * The same for every viewer; messageFor adds `self`. `user_ids` is the stored array and not a
 * copy, so it must not be changed by those who receive it.
 */
export const reactionsOf = (message: Message) =>
  [...(message.reactions ?? [])].map(([emoji, people]) => ({ emoji, count: people.length, user_ids: people }))

/**
 * Clearing is a position and includes its own message: with `clearedUpTo` 10, message 10 is hidden
 * and 11 is seen. Somebody who is no member counts as 0, so nothing is cleared for them.
 */
export const isVisibleTo = (message: Message, conversation: Conversation, viewer: Person) =>
  message.id > (conversation.members.get(viewer.id)?.clearedUpTo ?? 0) && !message.deletedFor?.has(viewer.id)

function replyFor(world: World, conversation: Conversation, message: Message, viewer: Person) {
  if (!message.replyTo) return null
  const original = findMessage(conversation, message.replyTo)
  // The original is gone, but the reply keeps its id and quote, so that there is still something
  // to draw.
  if (!original) return { id: message.replyTo, deleted: true, quote: message.quote }
  // Only the first attachment is shown in a reply. Its type is taken from the original message,
  // and without a thumbnail the file itself serves as one. A quote goes stale when the original no
  // longer contains it: "at noon" after an edit to "at one".
  const attachment = original.attachments?.[0]
  return {
    id: original.id,
    sender_id: original.senderId,
    user_name: nameFor(world, original.senderId, viewer),
    body: original.body,
    has_attachments: attachment !== undefined,
    attachment_type: attachment && original.type,
    attachment_thumbnail: attachment?.thumbnailId ?? attachment?.mediaId,
    quote: message.quote,
    quote_stale: message.quote !== undefined && !original.body.includes(message.quote),
    deleted: false,
  }
}

/**
 * `views` counts members whose read position has reached the message, the author included. Both
 * numbers are worked out by walking the whole conversation, and they are the same for every
 * viewer.
 */
export const commentsOf = (conversation: Conversation, message: Message) => ({
  conversation_id: conversation.id,
  message_id: message.id,
  count: conversation.messages.filter(({ threadRoot }) => threadRoot === message.id).length,
  views: [...conversation.members.values()].filter(({ readUpTo }) => readUpTo >= message.id).length,
})

/**
 * Reading is one position per member, not a mark on each message: `readUpTo` 7 means that
 * everything up to id 7 is read. Ids therefore have to grow with time.
 */
const isReadBy = (conversation: Conversation, personId: string, message: Message) =>
  (conversation.members.get(personId)?.readUpTo ?? 0) >= message.id

export function messageFor(world: World, conversation: Conversation, message: Message, viewer: Person) {
  // Built for recordings too, although their list is left out of the answer, because the first
  // attachment still supplies `has_media`, `mime_type` and `media_size`.
  const attachments = message.attachments?.map((attachment) => attachmentFor(world, attachment)) ?? []
  const [first] = attachments
  // One other reader is enough. The sender is passed over, or their own read position would make
  // the message look read.
  const readByOthers = [...conversation.members.keys()].some(
    (id) => id !== message.senderId && isReadBy(conversation, id, message),
  )
  return {
    id: message.id,
    conversation_id: message.conversationId,
    sender_id: message.senderId,
    user_id: message.senderId,
    user: { id: message.senderId, name: nameFor(world, message.senderId, viewer) },
    type: message.type,
    body: message.body,
    created_at: iso(message.createdAt),
    // The sender knows their message by it; nobody else needs it.
    client_message_id: message.senderId === viewer.id ? message.clientId : undefined,
    is_edited: message.edited === true,
    is_forwarded: message.forwardedFrom !== undefined,
    forwarded_from_id: message.forwardedFrom,
    forwarded_from_name: message.forwardedFrom && nameFor(world, message.forwardedFrom, viewer),
    is_read: message.senderId === viewer.id || isReadBy(conversation, viewer.id, message),
    read_by_others: readByOthers,
    is_listened: message.listened === true,
    reply_to: replyFor(world, conversation, message, viewer),
    // The one file of a recording is read from the message's own address.
    attachments: isRecording(message) ? undefined : attachments,
    has_media: first !== undefined,
    is_video_circle: message.type === 'video_circle',
    mime_type: first?.mime_type,
    media_size: first?.file_size,
    duration_seconds: message.seconds,
    waveform_peaks: message.peaks,
    transcript: message.transcript,
    reactions: reactionsOf(message).map((one) => ({ ...one, self: one.user_ids.includes(viewer.id) })),
    link_preview: message.linkPreview ?? null,
    post_share: message.postId ? { postId: message.postId } : null,
    mentions: message.mentions?.map((mention) => ({
      ...mention,
      label: message.body.slice(mention.offset, mention.offset + mention.length),
    })),
    comments: conversation.channel?.type === 'announcement' ? commentsOf(conversation, message) : undefined,
    thread_root_id: message.threadRoot,
    pinned_at: message.pinned ? iso(message.pinned.at) : null,
    pinned_by: message.pinned?.by ?? null,
  }
}

function unreadFor(conversation: Conversation, member: Member, viewer: Person): number {
  let count = 0
  // Walks back from the newest message and stops at the first one already read, so a long history
  // costs nothing. This needs the messages in ascending order of id. With ids 5 to 8, `readUpTo` 6
  // and 7 written by the viewer, the count is 1.
  for (let index = conversation.messages.length - 1; index >= 0; index -= 1) {
    const message = conversation.messages[index]!
    if (message.id <= member.readUpTo) break
    if (message.senderId !== viewer.id && isVisibleTo(message, conversation, viewer)) count += 1
  }
  return count
}

function lastReactionFor(world: World, conversation: Conversation, member: Member, viewer: Person) {
  // The member keeps only the message's id, so the message may have gone since; then there is no
  // last reaction to show.
  const message = member.reaction && findMessage(conversation, member.reaction.messageId)
  if (!member.reaction || !message) return null
  return {
    emoji: member.reaction.emoji,
    user_id: member.reaction.by,
    user_name: nameFor(world, member.reaction.by, viewer),
    message_id: message.id,
    message_kind: message.type,
    message_preview: message.body.slice(0, 100),
    created_at: iso(member.reaction.at),
  }
}

export function conversationFor(world: World, conversation: Conversation, viewer: Person) {
  // Undefined for somebody who is no member: they get 0 unread, no pin and no last reaction. A
  // `pinOrder` of 0 still counts as pinned, since only null and undefined are ruled out.
  const member = conversation.members.get(viewer.id)
  const peerId =
    conversation.type === 'direct'
      ? [...conversation.members.keys()].find((id) => id !== viewer.id)
      : undefined
  // A direct chat outlives the other person's account: `peerId` is still known but finds nobody,
  // which sets `peer_deleted` and leaves the name empty unless the viewer has an alias... no
  // longer applies, as nameFor returns before it looks at aliases.
  const peer = world.people.get(peerId ?? '')
  // The last message this viewer can see, not the last one there is. After clearing the history
  // there may be none, and `last_message_at` falls back to the time the conversation was created.
  const last = conversation.messages.findLast((message) => isVisibleTo(message, conversation, viewer))
  return {
    id: conversation.id,
    type: conversation.type,
    name: peerId ? nameFor(world, peerId, viewer) : conversation.name,
    created_by: conversation.createdBy,
    created_at: iso(conversation.createdAt),
    community_id: conversation.channel?.communityId,
    channel_id: conversation.channel?.id,
    // A community has hundreds of them, in each of its channels.
    participants: conversation.channel
      ? []
      : [...conversation.members.keys()]
          .filter((id) => id !== viewer.id)
          .map((id) => ({ id, name: nameFor(world, id, viewer) })),
    peer_user_id: peerId,
    peer_deleted: peerId !== undefined && !peer,
    peer_is_bot: false,
    peer_blocked: peer?.blocked.has(viewer.id) ?? false,
    i_blocked: peerId !== undefined && viewer.blocked.has(peerId),
    is_public: conversation.isPublic,
    avatar_media_id: peer ? (maySee('avatar', peer, viewer) ? peer.avatar : null) : conversation.avatar,
    unread_count: member ? unreadFor(conversation, member, viewer) : 0,
    is_pinned: member?.pinOrder != null,
    pin_order: member?.pinOrder ?? null,
    last_message_at: iso(last?.createdAt ?? conversation.createdAt),
    last_message: last ? messageFor(world, conversation, last, viewer) : null,
    last_reaction: member ? lastReactionFor(world, conversation, member, viewer) : null,
    history_revision: conversation.revision,
  }
}
