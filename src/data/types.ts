// The records that the data layer keeps and every screen reads. Records are replaced, never altered.

export type MessageType =
  | 'text'
  | 'image'
  | 'video'
  | 'voice'
  | 'video_circle'
  | 'file'
  | 'sticker'
  | 'system'
  | 'post_share'
  /** Only on this device; never comes from the service. */
  | 'poll'
export type AttachmentType = 'image' | 'video' | 'audio' | 'file' | 'sticker'
export type MessageStatus = 'sending' | 'sent' | 'read' | 'failed'

/** Messages that the service has not confirmed yet have ids from here upward; the service's own lie below. */
export const tempMessageIdBase = 8_000_000_000_000_000

export interface Message {
  id: number
  conversationId: number
  senderId: string
  senderName: string
  type: MessageType
  content: string | null
  status: MessageStatus
  isEdited: boolean
  isForwarded: boolean
  forwardedFromId: string | null
  forwardedFromName: string | null
  /** ISO time; may be empty */
  createdAt: string
  clientMessageId?: string
  replyTo: MessageReplyRef | null
  attachments: MessageAttachment[]
  reactions: MessageReaction[]
  linkPreview: LinkPreview | null
  postShare: PostShareRef | null
  mentions?: MentionSpan[]
  /** Counters of a channel post; not cached */
  comments?: MessageComments | null
  waveformPeaks: string | null
  durationSeconds: number | null
  mediaSize: number | null
  isListened: boolean
  transcript: string | null
  pinnedAt: string | null
  pinnedBy: string | null
  threadRootId: number | null
}

export interface MessageAttachment {
  id: number
  /** Empty for a voice note or circle that comes without a list of attachments */
  mediaId: string
  type: AttachmentType
  fileName: string
  fileSize: number
  mimeType: string
  width?: number
  height?: number
  durationSeconds?: number | null
  thumbnailMediaId?: string
  isVideoCircle: boolean
  /** The picked file of an unsent message; not cached */
  localUrl?: string
  localVideoUrl?: string
  localPreviewIsVideo?: boolean
}

export interface MessageReaction {
  emoji: string
  count: number
  userIds: string[]
  /** The viewer is among the reactors */
  self: boolean
}

export interface MessageReplyRef {
  id: number
  senderId: string | null
  senderName?: string
  body: string | null
  type?: MessageType | null
  hasAttachments: boolean
  attachmentType?: string
  attachmentThumbnail?: string
  quote: string | null
  /** The quoted message was edited after it was quoted */
  quoteStale: boolean
  deleted: boolean
}

export interface LinkPreview {
  url: string
  domain?: string
  title?: string
  description?: string
  image?: string
  provider?: string
  telegram: TelegramPostPreview | null
}

export interface TelegramPostPreview {
  channel: string
  channelTitle?: string
  postId: number
  publishedAt?: string
  viewsLabel?: string
  /** Comes from other people: never insert it as HTML */
  textHtml?: string
  media: TelegramPostMedia[]
}

export interface TelegramPostMedia {
  kind: string
  mediaId?: string
  title?: string
  sizeLabel?: string
  durationLabel?: string
  width?: number
  height?: number
}

export interface MentionSpan {
  userId: string
  /** Counted in UTF-16 units of the message's content, as `length` */
  offset: number
  length: number
  label?: string
}

export interface MessageComments {
  conversationId: number
  messageId: number
  count: number
  views: number
}

export interface PostShareRef {
  postId: string
}

/** A message of the service after its fields were checked; made by `normalizeWireMessage` alone. */
export interface WireMessage {
  id: number
  conversation_id: number
  sender_id: string
  user_id: string
  user: { id: string; name: string }
  type: MessageType
  has_media: boolean
  is_video_circle: boolean
  is_edited: boolean
  is_forwarded: boolean
  is_read: boolean
  read_by_others: boolean
  is_listened: boolean
  media_size?: number
  duration_seconds?: number
  mime_type: string
  forwarded_from_id?: string
  forwarded_from_name?: string
  client_message_id?: string
  waveform_peaks?: string
  transcript?: string
  created_at?: string
  body: string
  reply_to: WireReplyRef | null
  link_preview: LinkPreview | null
  post_share: PostShareRef | null
  attachments: MessageAttachment[]
  reactions: MessageReaction[]
  comments?: WireComments
  mentions?: WireMention[]
  thread_root_id?: number
  pinned_at: string | null
  pinned_by: string | null
}

export interface WireReplyRef {
  id: number
  sender_id: string
  user_name: string
  body?: string
  has_attachments: boolean
  attachment_type?: string
  attachment_thumbnail?: string
  quote?: string
  quote_stale: boolean
  deleted: boolean
}

export interface WireComments {
  conversation_id: number
  message_id: number
  count: number
  views: number
}

export interface WireMention {
  user_id: string
  offset: number
  length: number
  label?: string
}

export interface PinnedMessageItem {
  id: number
  conversationId: number
  senderId: string
  type: MessageType
  body: string
  hasMedia: boolean
  createdAt: string
  pinnedAt: string
  pinnedBy: string
  attachment: {
    mediaId: string
    type: AttachmentType
    thumbnailMediaId: string | null
    fileName: string
  } | null
}

export type ConversationType = 'direct' | 'group' | 'community'

export interface Conversation {
  id: number
  type: ConversationType
  name: string
  peerUserId: string | null
  peerDeleted: boolean
  peerIsBot: boolean
  peerBlocked: boolean
  iBlocked: boolean
  avatarMediaId: string | null
  unreadCount: number
  isPinned: boolean
  pinOrder: number | null
  lastMessageAt: string | null
  lastMessagePreview: string
  lastMessagePhotoCount: number
  lastMessageVideoCount: number
  lastMessageVoiceCount: number
  lastMessageFileCount: number
  lastMessageSenderId: string | null
  lastMessageSenderName: string | null
  lastMessageStatus: 'read' | 'sent' | null
  lastMessageIsReply: boolean
  lastMessageId: number | null
  lastMessageType: MessageType
  lastMessageReadByOthers: boolean
  lastMessageIsListened: boolean
  lastReaction: ConversationLastReaction | null
  /** Rises with every change of the history, so that a chat knows whether its cached messages are current */
  historyRevision: number
  communityId: string | null
  channelId: string | null
}

export interface ConversationLastReaction {
  emoji: string
  userId: string
  userName: string
  messageId: number
  messageKind: MessageType
  messagePreview: string
  createdAt: string
}

export interface LastMessageSummary {
  preview: string
  photoCount: number
  videoCount: number
  voiceCount: number
  fileCount: number
  senderId: string | null
  senderName: string | null
  status: 'read' | 'sent' | null
  isReply: boolean
}

/** One row of the table `conversations`. Flags are 0 or 1. */
export interface ConversationRow {
  id: number
  type: ConversationType
  name: string | null
  peer_user_id: string | null
  peer_deleted: number
  peer_is_bot: number
  peer_blocked: number
  i_blocked: number
  avatar_media_id: string | null
  unread_count: number
  is_pinned: number
  pin_order: number | null
  is_muted: number
  last_message_at: string | null
  last_message_preview: string | null
  last_message_photo_count: number
  last_message_video_count: number
  last_message_voice_count: number
  last_message_file_count: number
  last_message_sender_id: string | null
  last_message_sender_name: string | null
  last_message_status: string | null
  last_message_is_reply: number
  last_message_id: number | null
  last_message_type: string | null
  last_message_read_by_others: number
  last_message_is_listened: number
  last_reaction_emoji: string | null
  last_reaction_user_name: string | null
  last_reaction_message_kind: string | null
  last_reaction_preview: string | null
  last_reaction_at: string | null
  history_revision: number
  /** The revision up to which this device has the messages, or what it misses: see messages/repository/continuity.ts */
  messages_synced_revision: number | null
  community_id: string | null
  channel_id: string | null
  /** When this device first stored the row */
  created_at: string
  updated_at: string
}

export type Relationship =
  'none' | 'mutual' | 'added' | 'request_outgoing' | 'request_incoming' | 'incoming_added'

export interface PeerProfile {
  id: string
  /** "User" when the service gives no name, empty in a placeholder; screens show `profileDisplayName` */
  name: string
  /** The nickname, without a leading at sign */
  username: string | null
  avatarUrl: string | null
  avatarMediaId: string | null
  phone: string | null
  isOnline: boolean
  lastSeenAt: string | null
  /** The viewer's own name for this user */
  localAlias: string | null
  isBot: boolean
  /** Nothing for one that the device has kept: only the service knows */
  isFriend: boolean | null
  relationship: Relationship | null
  /** The viewer may open the full profile */
  profileAccessible: boolean
  steam: SteamProfile | null
  nameHidden: boolean
}

export interface UserPresence {
  isOnline: boolean
  lastSeenAt: string | null
}

export type Visibility = 'everyone' | 'friends' | 'nobody'

/** Passed on as the service sends it: missing lists mean empty ones. Only the viewer's own has the visibilities. */
export interface SteamProfile {
  link?: SteamLink | null
  favorite_games?: SteamGame[]
  showcase?: SteamShowcaseItem[]
  profile_visibility?: Visibility
  games_visibility?: Visibility
  showcase_visibility?: Visibility
}

export interface SteamLink {
  steam_id64: string
  persona_name?: string | null
  profile_url?: string | null
  avatar_url?: string | null
  inventory_public?: boolean
}

export interface SteamGame {
  appid: number
  name: string
  playtime_forever?: number
  header_url: string
  ach_unlocked?: number | null
  ach_total?: number | null
}

export interface SteamShowcaseItem {
  appid: number
  context_id?: string
  class_id: string
  instance_id?: string
  name: string
  image_url: string
  rarity_color: string
  price_cents?: number | null
  price_currency?: string
}
