// What the screens print for a message: its kind in words, what it answers, what happened, when.
import { avatarColorClass } from '@/core/ui/avatar'
import type { t } from '@/core/i18n'
import { parsed } from '@/core/json'
import { keptToday } from '@/core/texts/clock'
import { daysSince, formatMoment, parseMoment } from '@/core/texts/moments'
import { personName } from './chatName'
import './senderName.css'
import { visibleName } from './specialUsers'
import type { Message, MessageType } from './types'
import { fieldsOf, listOf, numeric, text, type Fields } from './wireFields'

type Translate = typeof t

const systemEventNames = [
  'group_created',
  'member_joined',
  'member_left',
  'member_added',
  'member_removed',
  'member_banned',
  'member_unbanned',
  'role_changed',
  'nickname_changed',
  'guest_joined',
  'guest_left',
  'community_invited',
  'chat_renamed',
  'avatar_changed',
  'message_pinned',
  'call_started',
  'call_ended',
  'call_missed',
  'call_declined',
] as const
export type SystemEventName = (typeof systemEventNames)[number]

export interface SystemEvent {
  v: number
  event: SystemEventName | 'unknown'
  actor_id: string | null
  target_ids: string[]
  params: Record<string, unknown>
}

export type SystemMessageContent =
  { kind: 'event'; event: SystemEvent } | { kind: 'legacy_text'; text: string }

/** System messages carry what happened as JSON; old ones a ready sentence. */
export function parseSystemMessageContent(content: string | null | undefined): SystemMessageContent {
  const written = content?.trim() ?? ''
  const data = written.startsWith('{') ? fieldsOf(parsed(written)) : null
  const event = data && (oldPinEvent(data) ?? systemEvent(data))
  return event ? { kind: 'event', event } : { kind: 'legacy_text', text: written }
}

function oldPinEvent(data: Fields): SystemEvent | null {
  if (data.type !== 'pin') return null
  const pinned = numeric(data.pinned_msg_id)
  return {
    v: 0,
    event: 'message_pinned',
    actor_id: text(data.author_id) || null,
    target_ids: [],
    params: pinned > 0 ? { pinned_message_id: pinned } : {},
  }
}

function systemEvent(data: Fields): SystemEvent | null {
  const name = text(data.event)
  if (name === undefined) return null
  return {
    v: typeof data.v === 'number' ? data.v : 1,
    event: systemEventNames.find((known) => known === name) ?? 'unknown',
    actor_id: text(data.actor_id) || null,
    target_ids: listOf(data.target_ids).flatMap((id) => text(id) || []),
    params: fieldsOf(data.params) ?? {},
  }
}

/** Everybody whose name the event's sentence needs. */
export function systemEventUserIds({ actor_id: actor, target_ids: targets }: SystemEvent): string[] {
  return [...new Set(actor && actor !== 'system' ? [actor, ...targets] : targets)]
}

/** 59.6 seconds are 1:00, an hour more is 1:01:00. */
export function formatCallDuration(seconds: number | null | undefined): string {
  const total = Math.max(0, Math.round(seconds ?? 0))
  const padded = (value: number) => String(value).padStart(2, '0')
  const [hours, minutes, rest] = [Math.floor(total / 3600), Math.floor(total / 60) % 60, padded(total % 60)]
  return hours ? `${hours}:${padded(minutes)}:${rest}` : `${minutes}:${rest}`
}

const kindLabels = {
  image: 'messenger.conversation.messageType.image',
  video: 'messenger.conversation.messageType.video',
  voice: 'messenger.conversation.messageType.voice',
  video_circle: 'messenger.conversation.messageType.videoCircle',
  file: 'messenger.conversation.messageType.file',
  sticker: 'messenger.conversation.messageType.sticker',
  system: 'messenger.conversation.messageType.system',
  post_share: 'messenger.conversation.messageType.postShare',
  poll: 'polls.bubble.poll',
} as const satisfies Record<Exclude<MessageType, 'text'>, string>

/** A message in one line: its text, or what it is. */
export const messageTypePreviewText = (
  { type, content }: Pick<Message, 'type' | 'content'>,
  translate: Translate,
): string => (type === 'text' ? (content?.trim() ?? '') : translate(kindLabels[type]))

type Named = { name: string } | null | undefined

/** `fallback` is a direct conversation: it has its other member's name. */
export function replySenderLabel(
  sender: { senderId: string | null; senderName?: string },
  viewerId: string | null,
  fallback: Named,
  translate: Translate,
): string {
  if (viewerId && sender.senderId === viewerId) return translate('messenger.conversation.composer.replyToYou')
  return (
    visibleName(sender.senderName) ||
    personName(sender.senderId, fallback?.name) ||
    translate('messenger.conversation.composer.replyToUnknown')
  )
}

export interface ReplyPreview {
  replyToId: number
  senderName: string
  content: string
  type: MessageType | null
  quote: string | null
  quoteStale: boolean
  deleted: boolean
}

/** The block above a reply. A loaded original is shown as it is now, any other as it was when it was answered. */
export function resolveReplyPreview(
  { replyTo }: Pick<Message, 'replyTo'>,
  findLoaded: (id: number) => Message | undefined,
  fallback: Named,
  viewerId: string | null,
  translate: Translate,
): ReplyPreview | null {
  if (!replyTo) return null
  const original = findLoaded(replyTo.id)
  const type = original?.type ?? replyTo.type ?? null
  const quote = replyTo.quote?.trim() || null
  return {
    replyToId: replyTo.id,
    senderName: replySenderLabel(original ?? replyTo, viewerId, fallback, translate),
    content: original
      ? messageTypePreviewText(original, translate)
      : replyTo.body?.trim() || messageTypePreviewText({ type: type ?? 'text', content: '' }, translate),
    type,
    quote,
    quoteStale: quote !== null && replyTo.quoteStale,
    deleted: replyTo.deleted,
  }
}

/** A list of messages writes hundreds of times, and writing one takes longer than finding it. */
const clockTimes = keptToday(() => new Map<number, string>())

/** The time of day as the device writes it; empty for an unreadable time, like the two below. */
export function formatMessageTime(time: string): string {
  const moment = parseMoment(time)
  if (!moment) return ''
  const minute = moment.getHours() * 60 + moment.getMinutes()
  const known = clockTimes.value.get(minute) ?? formatMoment(moment, undefined, 'clock')
  clockTimes.value.set(minute, known)
  return known
}

/** Equal for messages of the same day. */
export function messageDayKey(time: string): string {
  const moment = parseMoment(time)
  return moment ? `${moment.getFullYear()}-${moment.getMonth()}-${moment.getDate()}` : ''
}

export function messageDayLabel(time: string, translate: Translate): string {
  const moment = parseMoment(time)
  if (!moment) return ''
  const days = daysSince(moment)
  if (days === 0) return translate('messenger.conversation.date.today')
  if (days === 1) return translate('messenger.conversation.date.yesterday')
  return formatMoment(moment, undefined, 'day')
}

/** The class that colours somebody's name: the colour of their avatar. */
export const senderNameColorClass = (userId: string): string =>
  avatarColorClass(userId).replace('avatar', 'sender-name')
