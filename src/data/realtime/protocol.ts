// What the service says over the socket, in the client's words, and what the client may say back.
import type { MessageReaction } from '../types'
import { fieldsOf, idOf, keyOf, listOf, numeric, orZero, text, type Fields } from '../wireFields'
import { commentsFromWire, normalizeComments, normalizeReactions } from '../wireMessage'

/**
 * Anything that is no text becomes '', so the client gets a string in any case: a user_id of 42
 * reads as '', not as '42'.
 */
const word = (value: unknown): string => text(value) ?? ''
/**
 * Numbers are turned into text here, unlike in `word`, and empty entries go: [1, '', 'ben'] gives
 * ['1', 'ben']. A bare 'ben' is no list and gives [].
 */
const wordsOf = (value: unknown): string[] => listOf(value).map(keyOf).filter(Boolean)
/**
 * Only the boolean counts: 'yes', 'true' and 1 all read as false, so a malformed flag grants
 * nothing.
 */
const isTrue = (value: unknown): boolean => value === true

/**
 * The same object goes on, neither copied nor checked, so whoever handles the event has to read
 * its fields with care. For reactions normalizeReactionEvent does that.
 */
const whole = (data: Fields): Fields => data

/**
 * An id that cannot be read stays NaN, which equals no number, so it matches no message. Do not
 * wrap these in orZero: a deletion with a null message_id would then name message 0.
 */
const message = (data: Fields) => ({
  conversationId: numeric(data.conversation_id),
  messageId: numeric(data.message_id),
})

/**
 * Whether it is pinned follows from the event's name, not from its data, so two entries share this
 * reader. A pinned_by of 42 becomes '42', while a pinned_at that is no text, such as 7, becomes
 * null.
 */
const pin = (pinned: boolean) => (data: Fields) => ({
  ...message(data),
  pinned,
  pinnedBy: keyOf(data.pinned_by),
  pinnedAt: text(data.pinned_at) ?? null,
})

/**
 * A missing or numeric id does not drop the event: it arrives with userId '', which the receiver
 * has to expect.
 */
const user = (data: Fields) => ({ userId: word(data.user_id) })
const typist = (data: Fields) => ({ conversationId: numeric(data.conversation_id), ...user(data) })

/** The community events come in two spellings. */
const community = (data: Fields) => ({ communityId: text(data.communityId) ?? word(data.community_id) })
/**
 * The camelCase spelling wins when both are there: communityId 'new' beside community_id 'old'
 * gives 'new'. With neither, the field is ''.
 */
const communityMember = (data: Fields) => ({
  ...community(data),
  userId: text(data.userId) ?? word(data.user_id),
})

/**
 * A complete status and not a change to one: a flag that the service leaves out reads as false, so
 * { muted: true } also says that the user is not deafened.
 */
const voiceStatus = (data: Fields) => ({
  muted: isTrue(data.muted),
  deafened: isTrue(data.deafened),
  serverMuted: isTrue(data.server_muted),
  serverDeafened: isTrue(data.server_deafened),
  speakGranted: isTrue(data.speak_granted),
})
/**
 * Derived from the reader, so a flag added there appears in the type as well.
 */
export type VoiceStatus = ReturnType<typeof voiceStatus>

/**
 * Statuses by user id. A value that holds no fields gives an empty record, and one bad entry costs
 * only itself: { ben: { muted: true }, eve: null } keeps ben alone.
 */
function voiceStatuses(value: unknown): Record<string, VoiceStatus> {
  const statuses = Object.entries(fieldsOf(value) ?? {}).flatMap(([userId, entry]) => {
    const status = fieldsOf(entry)
    // flatMap takes away one level of arrays. The outer brackets are there for it, so that the
    // pair of id and status survives; the empty array leaves the entry out.
    return userId && status ? [[userId, voiceStatus(status)] as const] : []
  })
  return Object.fromEntries(statuses)
}

/** Passed on as it comes: the call that it belongs to decides what it needs. */
export interface CallSignal {
  /**
   * This and the fields below are optional because nothing checks them on arrival.
   */
  call_id?: string
  caller_id?: string
  callee_id?: string
  type?: string
  room_name?: string
  caller_name?: string
  participants?: string[]
  reason?: string
  user_id?: string
}
/**
 * A cast and no reading: the object stays as it came, further fields included, and a field may be
 * absent or of another type at run time.
 */
const signal = (data: Fields) => data as CallSignal

/**
 * Makes one entry of the table below: first the client's name and the reader, later the data of
 * each frame. Type is inferred as the literal name and not as string; that is what lets a check of
 * `type` narrow the payload.
 */
const event =
  <Type extends string, Payload>(type: Type, read: (data: Fields) => Payload) =>
  (data: Fields) => ({ type, payload: read(data) })

/** By the service's names. */
const events = {
  'chat.message.created': event('message.created', whole),
  'chat.message.updated': event('message.updated', whole),
  /** The message 0 stands for the whole history. */
  'chat.message.deleted': event('message.deleted', message),
  'chat.message.read': event('message.read', (data) => ({ ...message(data), ...user(data) })),
  'chat.message.listened': event('message.listened', message),
  'chat.message.pinned': event('message.pinned', pin(true)),
  'chat.message.unpinned': event('message.unpinned', pin(false)),
  'chat.reaction.updated': event('reaction.updated', whole),
  'chat.comments.updated': (data: Fields) => {
    // Without an object under `comments` this is empty, and the event is dropped further down.
    const counters = fieldsOf(data.comments)
    // The counters may come without ids, so those of the frame are laid underneath; where both
    // have a field, the counters win. { count: '7' } in message 6 of conversation 5 becomes count
    // 7 and views 0 with those two ids.
    const comments = counters && normalizeComments({ ...data, ...counters })
    if (!comments) return null
    const payload = { ...message(data), comments: commentsFromWire(comments) }
    // This entry can answer null and so is not built with `event`; `as const` keeps the literal
    // type that `event` would have given.
    return { type: 'comments.updated' as const, payload }
  },
  'chat.conversation.updated': event('conversation.updated', whole),
  'chat.conversation.deleted': event('conversation.deleted', (data) => ({
    conversationId: numeric(data.conversation_id),
  })),
  'chat.user.online': event('user.online', user),
  'chat.user.offline': event('user.offline', (data) => ({
    ...user(data),
    lastSeenAt: text(data.last_seen_at),
  })),
  'chat.user.typing': event('typing.started', typist),
  'chat.user.stopped_typing': event('typing.stopped', typist),
  'user.profile.updated': event('user.profile.updated', user),

  'voice.participants.update': event('voice.participants.update', (data) => ({
    channelId: word(data.channel_id),
    users: wordsOf(data.users),
    streamers: wordsOf(data.streamers),
    statuses: voiceStatuses(data.statuses),
  })),
  'voice.user.status': event('voice.user.status', (data) => ({
    channelId: word(data.channel_id),
    ...user(data),
    ...voiceStatus(data),
  })),
  'voice.move': event('voice.move', (data) => ({
    fromChannelId: word(data.from_channel_id),
    toChannelId: word(data.to_channel_id),
    byUserId: word(data.by_user_id),
  })),
  'voice.move_failed': event('voice.move_failed', (data) => ({
    fromChannelId: word(data.from_channel_id),
    toChannelId: word(data.to_channel_id),
    ...user(data),
    reason: word(data.reason),
  })),
  'voice.mute': event('voice.mute', (data) => ({
    channelId: word(data.channel_id),
    muted: isTrue(data.muted),
    byUserId: word(data.by_user_id),
    speakGranted: isTrue(data.speak_granted),
  })),
  'voice.deafen': event('voice.deafen', (data) => ({
    channelId: word(data.channel_id),
    deafened: isTrue(data.deafened),
    byUserId: word(data.by_user_id),
  })),
  'voice.kicked': event('voice.kicked', (data) => ({
    channelId: word(data.channel_id),
    byUserId: word(data.by_user_id),
  })),

  'community.member.cover': event('community.member.cover', (data) => ({
    ...communityMember(data),
    coverId: text(data.coverId) ?? word(data.cover_id),
  })),
  'community.nickname.updated': event('community.nickname.updated', (data) => ({
    ...communityMember(data),
    nickname: word(data.nickname),
  })),
  'community.structure.changed': event('community.structure.changed', community),
  'community.permissions.changed': event('community.permissions.changed', community),

  'contacts.book.invalidate': () => ({ type: 'contacts.book.invalidate' as const }),
  'contacts.request.incoming': event('contacts.request.incoming', (data) => ({
    requestId: numeric(data.request_id),
  })),
  'contacts.edge.incoming': event('contacts.edge.incoming', (data) => ({ ownerId: word(data.owner_id) })),

  'call.invite': event('call.invite', signal),
  'call.ringing': event('call.ringing', signal),
  'call.accept': event('call.accept', signal),
  'call.reject': event('call.reject', signal),
  'call.hang_up': event('call.hang_up', signal),
  'call.timeout': event('call.timeout', signal),
  'call.busy': event('call.busy', signal),
  'call.error': event('call.error', signal),
  'call.participant_joined': event('call.participant_joined', signal),
  'call.participant_left': event('call.participant_left', signal),

  'chat.app.update': event('app.update.available', (data) => ({
    channel: word(data.channel),
    versionCode: orZero(numeric(data.version_code)),
    versionName: word(data.version_name),
    releaseNotes: word(data.release_notes),
  })),
  'chat.app.announcement': event('app.announcement', (data) => ({
    id: orZero(numeric(data.id)),
    text: word(data.text),
    color: text(data.color) ?? 'violet',
    active: isTrue(data.active),
  })),
}

type ServerEvent = keyof typeof events
/**
 * The union of what the readers return, so a new entry in the table extends it by itself.
 * NonNullable takes out the null of the comments entry.
 */
export type RealtimeEvent = NonNullable<ReturnType<(typeof events)[ServerEvent]>>

/**
 * Own keys only: with `in`, a frame named 'toString' would pass and an inherited function would be
 * called as its reader.
 */
const isKnown = (name: string): name is ServerEvent => Object.hasOwn(events, name)

/** Reads one frame of the service; nothing when it is none, or not for this client. */
export function decodeServerEvent(frame: unknown): RealtimeEvent | null {
  // A frame that is no object, or whose name is no text, ends at the next line without a log
  // entry.
  const name = text(fieldsOf(frame)?.event)
  if (!name) return null
  if (!isKnown(name)) {
    // A name without a reader is no error: it is mentioned and the connection carries on.
    console.info(`[chat-core] unhandled ws event: ${name}`)
    return null
  }
  const data = fieldsOf(fieldsOf(frame)?.data)
  // This one says only that something changed; every other event is about the fields it brings.
  if (!data && name !== 'contacts.book.invalidate') return null
  // The empty object can only reach contacts.book.invalidate, whose reader ignores it; the others
  // have returned by now if their data was missing.
  return events[name](data ?? {})
}

/**
 * Keeps the service's spelling for the ids, unlike the payloads that the table above builds.
 */
export interface ReactionUpdate {
  conversation_id: number
  message_id: number
  reactions: MessageReaction[]
}

/** Reads the payload of `reaction.updated`; nothing when it does not say which message. */
export function normalizeReactionEvent(payload: unknown): ReactionUpdate | null {
  const data = fieldsOf(payload)
  // Stricter than `numeric`: '5' becomes 5, but 0 and a missing id give null, so a change of
  // reactions cannot land on no message in particular.
  const conversationId = idOf(data?.conversation_id)
  const messageId = idOf(data?.message_id)
  if (conversationId === null || messageId === null) return null
  // A missing list of reactions gives [], the same as a message that has none left.
  return {
    conversation_id: conversationId,
    message_id: messageId,
    reactions: normalizeReactions(data?.reactions),
  }
}

/**
 * An invitation names the callee and no call_id, and call_cancel carries nothing at all; the other
 * commands name their call.
 */
export type CallCommand =
  | { action: 'call_invite'; payload: { callee_id: string; type: 'audio' | 'video' } }
  | { action: 'call_accept' | 'call_hang_up'; payload: { call_id: string } }
  | { action: 'call_reject'; payload: { call_id: string; reason?: string } }
  | { action: 'call_cancel' }
  | { action: 'call_add_participant'; payload: { call_id: string; new_participant_id: string } }
  | { action: 'call_remove_participant'; payload: { call_id: string; user_id: string } }

/**
 * What ConnectionCore.sendJson accepts and writes out as JSON, hence the service's spelling.
 * Conversations go by number, voice channels by text.
 */
export type ClientFrame =
  | CallCommand
  | { action: 'subscribe' | 'unsubscribe'; conversation_id: number }
  /** The service calls the voice channel's id `community_id`. */
  | { action: 'subscribe_voice_channel' | 'unsubscribe_voice_channel'; community_id: string }
  | { action: 'voice_status'; community_id: string; payload: { muted: boolean; deafened: boolean } }
