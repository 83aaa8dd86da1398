// What stands at the top of an open chat.
import { computed, watch } from 'vue'
import { channelSign, chatTitle } from '@/communities/channelLabel'
import { useCommunitiesStore } from '@/communities/communitiesStore'
import { getInitials } from '@/core/ui/avatar'
import { t, translator } from '@/core/i18n'
import { formatLastSeen } from '@/core/texts/moments'
import { currentUser } from '@/core/session/useAuth'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { hiddenUserNameMarker, isHiddenUserName } from '@/data/specialUsers'
import { usePresenceStore } from '@/data/stores/presence'
import { useTypingStore } from '@/data/stores/typing'
import type { Conversation, PeerProfile } from '@/data/types'
import { pluralCategory } from '@/messages/pluralCategory'
import { useMessengerRuntimeStore } from '@/runtime/runtime'

/**
 * Getters instead of values, so that the computed parts of the header follow what the panel shows.
 */
interface Shown {
  /**
   * Null while there is no conversation to show.
   */
  conversation: () => Conversation | null
  /** The comments of one message are on screen. */
  isThread: () => boolean
  peerProfile: () => PeerProfile | null
  /**
   * Null when unknown; not asked for when the conversation belongs to a community.
   */
  memberCount: () => number | null
}

/** "Anna is typing…" for the members of a group */
export function typingLine(names: readonly string[]): string {
  const [first = '', second = ''] = names
  if (!names.length) return ''
  if (names.length === 1) return t('messenger.conversation.typingOne', { name: first })
  if (names.length === 2) return t('messenger.conversation.typingTwo', { a: first, b: second })
  // The count leaves out the one who is named: four names give the first and 3.
  return t('messenger.conversation.typingMany', { name: first, count: names.length - 1 })
}

/**
 * Answers a single computed object for the whole header. Call it in a component's set-up or an
 * effect scope, which then owns the watcher and ends it.
 */
export function useConversationHeader({ conversation, isThread, peerProfile, memberCount }: Shown) {
  const profiles = usePeerProfilesStore()
  const presence = usePresenceStore()
  const typing = useTypingStore()

  const isDirect = computed(() => conversation()?.type === 'direct')
  const name = computed(() => {
    const shown = conversation()
    // Without a conversation the marker makes the chat count as one with a hidden user, so no
    // presence is looked up.
    return shown ? chatTitle(shown) : hiddenUserNameMarker
  })
  const isHiddenUser = computed(() => isHiddenUserName(name.value))
  /** Of whom the viewer may know when they were here */
  const visiblePeerId = computed(() =>
    isDirect.value && !isHiddenUser.value ? (conversation()?.peerUserId ?? null) : null,
  )

  // The checks for a hidden user go by `name` and not by this, so the heading of a thread does not
  // affect them.
  const title = computed(() => (isThread() ? t('messenger.communities.announcement.comments') : name.value))

  const runtime = useMessengerRuntimeStore()
  /** Without a connection nobody knows who is online. */
  const isConnected = () => runtime.wsConnectionState !== 'reconnecting'
  const showOnline = computed(
    () => isConnected() && visiblePeerId.value !== null && presence.isUserOnline(visiblePeerId.value),
  )
  const lastSeen = computed(() => {
    const seen = visiblePeerId.value === null ? undefined : presence.byUserId.get(visiblePeerId.value)
    const time = formatLastSeen(seen?.lastSeenAt, t, translator.locale.value)
    // An empty time is passed on as it is, so that no sentence with a gap appears.
    return time && t('messenger.conversation.status.lastSeen', { time })
  })

  // The viewer is left out, so that nobody reads of their own typing.
  const typists = computed(() =>
    typing.typingUserIds(conversation()?.id ?? 0).filter((id) => id !== currentUser.value?.id),
  )
  // Only the group line names its typists, so a direct chat needs no profiles for this. Until a
  // name is there, groupSubtitle shows the anonymous one.
  watch(typists, (ids) => void (isDirect.value || profiles.ensure(ids)))

  // The order is the priority: a lost connection goes before all else, then typing, then the badge
  // of a bot, and only then online or last seen.
  const directSubtitle = (): string => {
    if (!isConnected()) return t('messenger.header.wsReconnecting')
    if (typists.value.length) return t('messenger.conversation.typing')
    if (peerProfile()?.isBot) return t('messenger.profile.botBadge')
    return showOnline.value ? t('messenger.conversation.status.online') : lastSeen.value
  }
  const communities = useCommunitiesStore()
  /** A channel is read by the whole community. */
  const readerCount = (): number | null => {
    const { communityId } = conversation() ?? {}
    return communityId ? communities.memberCount(communityId) : memberCount()
  }
  // Typists go before the number of members. With nobody typing and no number known, typingLine
  // gets an empty list and the subtitle is empty. The plural form depends on the language: in
  // English 1 gives "1 member" and 5 gives "5 members".
  const groupSubtitle = (): string => {
    const names = typists.value.map((id) => profiles.nameOr(id, t('messenger.conversation.mentionAnonymous')))
    const count = readerCount()
    if (names.length || count === null) return typingLine(names)
    return t(`messenger.conversation.members.${pluralCategory(translator.locale.value, count)}`, { count })
  }

  // Copes with a missing conversation: conversationId is then undefined, the ids of peer and
  // avatar are null, and the subtitle takes the path of a group, since isDirect is false.
  return computed(() => ({
    title: title.value,
    subtitle: isDirect.value ? directSubtitle() : groupSubtitle(),
    isTyping: typists.value.length > 0,
    initials: getInitials(title.value),
    channelIcon: isThread() ? 'comments' : conversation() && channelSign(conversation()!),
    conversationId: conversation()?.id,
    peerUserId: conversation()?.peerUserId ?? null,
    avatarMediaId: conversation()?.avatarMediaId ?? null,
    isHiddenUser: isHiddenUser.value,
    isBlocked: conversation()?.iBlocked ?? false,
    isDirect: isDirect.value,
    showOnline: showOnline.value,
  }))
}
