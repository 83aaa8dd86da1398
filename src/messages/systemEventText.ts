// What happened in a chat, in one line.
import type { t } from '@/core/i18n'
import { formatCallDuration, parseSystemMessageContent, type SystemEvent } from '@/data/messageDisplay'
import { finite, text } from '@/data/wireFields'

type Translate = typeof t
type FindName = (userId: string) => string | null | undefined
/**
 * Taken from the keys the translator accepts, so a name in the tables below that has no text fails
 * the type check.
 */
type Texts = Extract<Parameters<Translate>[0], `messenger.systemEvents.${string}`>
type TextName = Texts extends `messenger.systemEvents.${infer Name}` ? Name : never

/**
 * Being a full Record, it has to gain an entry whenever SystemEvent gains an event.
 */
const textNames: Record<SystemEvent['event'], TextName> = {
  group_created: 'groupCreated',
  member_joined: 'memberJoined',
  member_left: 'memberLeft',
  member_added: 'memberAdded',
  member_removed: 'memberRemoved',
  member_banned: 'memberBanned',
  member_unbanned: 'memberUnbanned',
  role_changed: 'roleChanged',
  nickname_changed: 'nicknameChanged',
  community_invited: 'communityInvitedYou',
  guest_joined: 'guestJoined',
  guest_left: 'guestLeft',
  chat_renamed: 'chatRenamed',
  avatar_changed: 'avatarChanged',
  message_pinned: 'messagePinned',
  call_started: 'callStarted',
  call_ended: 'callEnded',
  call_missed: 'callMissed',
  call_declined: 'callDeclined',
  unknown: 'unknown',
}
/**
 * Events without an entry keep their ordinary text: a declined video call is worded by
 * callDeclined.
 */
const videoTextNames: Partial<Record<SystemEvent['event'], TextName>> = {
  call_started: 'videoCallStarted',
  call_ended: 'videoCallEnded',
  call_missed: 'videoCallMissed',
}

/**
 * Special wordings come before the tables. The viewer id is tested first because a missing actor
 * would otherwise equal a missing viewer and read as the viewer's own invitation.
 */
function textNameOf({ event, actor_id: actorId, params }: SystemEvent, viewerId: string | null): TextName {
  if (event === 'nickname_changed' && !text(params.nickname)) return 'nicknameReset'
  if (event === 'community_invited' && viewerId && actorId === viewerId) return 'communityInvitedByYou'
  return (params.call_type === 'video' && videoTextNames[event]) || textNames[event]
}

export function systemEventText(
  event: SystemEvent,
  findName: FindName,
  viewerId: string | null,
  translate: Translate,
): string {
  const { actor_id: actorId, target_ids: targetIds, params } = event
  const someone = translate('messenger.systemEvents.someone')
  // Missing ids and "system" are settled before the comparison with the viewer, so null never
  // turns into "you" when nobody is signed in. A name that is not found, or is empty, also ends as
  // "someone".
  const nameOf = (userId: string | null | undefined): string => {
    if (!userId || userId === 'system') return someone
    return userId === viewerId ? translate('messenger.systemEvents.you') : findName(userId) || someone
  }
  // Undefined when the event has no targets, which nameOf turns into "someone".
  const target = nameOf(targetIds[0])
  const isAboutGuest = event.event === 'guest_joined' || event.event === 'guest_left'
  // One set of values serves whichever text was chosen. For ['eve', 'anna'] seen by anna,
  // `targets` is "Eve, Вы"; an empty list joins to nothing and falls back to "someone". `name` is
  // the guest's nickname or else the first target for guest events, and the community or chat name
  // otherwise.
  return translate(`messenger.systemEvents.${textNameOf(event, viewerId)}`, {
    actor: nameOf(actorId),
    target,
    targets: targetIds.map(nameOf).join(', ') || someone,
    nickname: text(params.nickname),
    name: isAboutGuest ? text(params.nickname) || target : text(params.community_name ?? params.name),
    duration: formatCallDuration(finite(params.duration_sec)),
  })
}

/** `content` is that of a system message. */
export function systemMessageText(
  content: string | null,
  findName: FindName,
  viewerId: string | null,
  translate: Translate,
): string {
  const parsed = parseSystemMessageContent(content)
  if (parsed.kind === 'event') return systemEventText(parsed.event, findName, viewerId, translate)
  // Content that is no event is shown as its own text, or under a general label when none is left.
  return parsed.text || translate('messenger.conversation.messageType.system')
}
