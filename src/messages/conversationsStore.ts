// The chat list: from the cache at once, then from the service, then by event.
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { messageOf, RequestError } from '@/core/errors'
import { isNetworkOnline } from '@/core/platform/network'
import { getSessionUserId, holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import {
  conversationFromWire,
  lastMessageFields,
  lastMessageSummaryFromMessage,
  sortConversations,
  withLastMessage,
} from '@/data/conversationRecord'
import { deleteCachedConversation } from '@/data/messageDao/conversations'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { describeNameForLog, isPrivacyDebugEnabled, privacyDebugLog } from '@/data/privacyDebug'
import { usePresenceStore } from '@/data/stores/presence'
import { parseTimestampMs } from '@/data/timestamps'
import type { Conversation, Message } from '@/data/types'
import { fieldsOf, idOf, text } from '@/data/wireFields'
import { readChatListSnapshot } from './chatListSnapshot'
import { isSameRecord } from './messageRules'
import { cacheConversation, changeCache } from './repository/cacheQueue'
import { cacheSyncedRevision, isInStep } from './repository/continuity'
import {
  conversationFromRow,
  conversationRowFromWire,
  rowFromConversation,
} from './repository/conversationRows'
import * as repository from './repository/conversations'
import { takeBackMediaOf } from './repository/mediaSend'
import type { DeleteScope } from './repository/messages'
import { toleranceMs } from './repository/threadSync'
import { failedIn, isBeingRead, isLoaded, newestIdOf, seenUpToId } from './store/state'

export const maxPinnedConversations = 5

/** Somebody sees all of it. The last message may have yet to come, below what they read. */
const isSeen = ({ id, lastMessageId }: Conversation): boolean =>
  isBeingRead(id) && (lastMessageId ?? 0) <= seenUpToId.value

/** The service may time a chat a little after its last message, and write the same moment differently. */
function isLastOf(chat: Conversation, { id, createdAt }: Message): boolean {
  const apartMs = Math.abs(parseTimestampMs(chat.lastMessageAt) - parseTimestampMs(createdAt))
  // One that has come right behind it may not be the last by id yet.
  const isNewest = id === chat.lastMessageId && id >= newestIdOf(chat.id)
  return apartMs === 0 || (isNewest && apartMs <= toleranceMs)
}

export const useConversationsStore = defineStore('messenger.conversations', () => {
  const items = shallowRef<Conversation[]>([])
  const isLoading = ref(false)
  const isSyncing = ref(false)
  /** The service's own list has been here: a chat that it lacks does not exist. */
  const isComplete = ref(false)
  /** The whole list has been here, at least as the database had it last. */
  const isListed = ref(false)
  const error = ref<string | null>(null)
  const pinError = ref<string | null>(null)
  const isPinnedReorderMode = ref(false)

  const byId = computed(() => new Map(items.value.map((conversation) => [conversation.id, conversation])))
  /** As the lists show them: a newer message that failed keeps its chat in place. The service does not know of it. */
  const inOrder = computed(() => {
    if (!failedIn.size) return items.value
    const shown = items.value.map((one) => {
      const failed = failedIn.get(one.id)
      const isLast = parseTimestampMs(failed?.createdAt) > parseTimestampMs(one.lastMessageAt)
      return failed && isLast ? withLastMessage(one, failed) : one
    })
    return sortConversations(shown)
  })

  const communityConversations = computed(() => inOrder.value.filter(({ type }) => type === 'community'))
  const byChannelId = computed(
    () =>
      new Map(
        communityConversations.value.flatMap((conversation) =>
          conversation.channelId ? [[conversation.channelId, conversation] as const] : [],
        ),
      ),
  )
  const byCommunityId = computed(() => {
    const lists = new Map<string, Conversation[]>()
    for (const conversation of communityConversations.value)
      if (conversation.communityId)
        lists.set(conversation.communityId, [...(lists.get(conversation.communityId) ?? []), conversation])
    return lists
  })

  /** Replaces the record, or adds it, and writes it to the cache. */
  function put(conversation: Conversation): void {
    const held = byId.value.get(conversation.id)
    if (held && isSameRecord(held, conversation)) return
    const next = held
      ? items.value.map((one) => (one === held ? conversation : one))
      : [conversation, ...items.value]
    items.value = sortConversations(next)
    cacheConversation(conversation)
  }

  function change(id: number, changes: Partial<Conversation>): void {
    const held = byId.value.get(id)
    if (held) put({ ...held, ...changes })
  }

  /** The records that a list brought last: the next one may have been asked for before that. */
  let listedLast = new Map<number, Conversation>()

  /** A whole list that was asked for when the records were those in `before`. */
  function show(list: Conversation[], before: ReadonlyMap<number, Conversation>): void {
    const listed = new Map(list.map((conversation) => [conversation.id, conversation]))
    // What came by event meanwhile is newer than the list.
    const newer = items.value.filter((held) => {
      const revision = listed.get(held.id)?.historyRevision
      const known = before.get(held.id) ?? listedLast.get(held.id)
      // What the last list has brought is not newer than this one either.
      if (known === held || listedLast.get(held.id) === held) return false
      if (revision === undefined) return !known
      // A pin leaves the revision as it was.
      return known ? held.historyRevision >= revision : held.historyRevision > revision
    })
    for (const held of newer) {
      listed.set(held.id, held)
      cacheConversation(held)
    }
    const next = [...listed.values()].map((one) => {
      const conversation = isSeen(one) ? { ...one, unreadCount: 0 } : one
      const held = byId.value.get(conversation.id)
      return held && isSameRecord(held, conversation) ? held : conversation
    })
    items.value = newer.length ? sortConversations(next) : next
    listedLast = new Map(byId.value)
    for (const { id } of newer) listedLast.delete(id)
    void usePeerProfilesStore().ensureForConversations(next)
  }

  async function sync(): Promise<void> {
    const holds = holdSession()
    const before = byId.value
    isSyncing.value = true
    try {
      const list = await repository.syncConversationList()
      if (!holds()) return
      show(list, before)
      isComplete.value = isListed.value = true
    } finally {
      if (holds()) isSyncing.value = false
    }
  }

  async function load(): Promise<void> {
    const holds = holdSession()
    isLoading.value = true
    error.value = null
    try {
      const before = byId.value
      const cached = await repository.loadCachedConversations().catch(() => [])
      if (!holds()) return
      // Where there is no database, the first chats of last time are known all the same.
      const known = cached.length ? cached : readChatListSnapshot(getSessionUserId() ?? '')
      if (known.length) {
        show(known, before)
        isListed.value = cached.length > 0
        isLoading.value = false
      }
      if (await isNetworkOnline()) await sync()
    } catch (failure) {
      // With the cached list on screen nothing is missing yet.
      if (holds() && !items.value.length) error.value = messageOf(failure, 'load_failed')
    } finally {
      if (holds()) isLoading.value = false
    }
  }

  async function refresh(): Promise<void> {
    const holds = holdSession()
    error.value = null
    try {
      await sync()
    } catch (failure) {
      if (holds()) error.value = messageOf(failure, 'sync_failed')
    }
  }

  /** A conversation as the service sends it. Answers the record, or nothing when it is none. */
  function applyRemoteConversation(wire: unknown): Conversation | null {
    const held = byId.value.get(idOf(fieldsOf(wire)?.id) ?? 0)
    const row = conversationRowFromWire(wire, held ? rowFromConversation(held, null) : null)
    if (!row) return null
    const conversation = conversationFromRow(row)
    const { id, historyRevision } = conversation
    if (isPrivacyDebugEnabled())
      privacyDebugLog('conversation-map', 'ws-conversation-updated', {
        id,
        peerUserId: conversation.peerUserId,
        incoming: describeNameForLog(text(fieldsOf(wire)?.name)),
        mapped: describeNameForLog(conversation.name),
        previous: describeNameForLog(held?.name),
      })
    // Somebody is reading it: its mark is on the way to the service.
    if (isSeen(conversation)) Object.assign(conversation, { unreadCount: 0, lastReaction: null })
    put(conversation)
    if (!held) {
      void usePeerProfilesStore().ensureForConversations([conversation])
      // Only those who have a chat with somebody hear when they come.
      if (conversation.peerUserId) void usePresenceStore().ask([conversation.peerUserId])
    }
    if (isLoaded(id) && isInStep(id)) cacheSyncedRevision(id, historyRevision)
    return conversation
  }

  /** The conversation, asked for when it is not known yet. */
  async function ensureConversation(id: number): Promise<Conversation | null> {
    const held = byId.value.get(id)
    if (held && (held.type !== 'community' || held.communityId)) return held
    const wire = await repository.fetchConversation(id)
    return wire && applyRemoteConversation(wire)
  }

  async function createDirectConversation(userId: string): Promise<number> {
    const wire = await repository.postDirectConversation(userId)
    const id = Number(wire.id)
    // Two people have one chat: the service may have answered an old one, with messages in it.
    if (byId.value.has(id)) return id
    const { created_at: last_message_at } = wire
    applyRemoteConversation({ id, type: 'direct', peer_user_id: userId, unread_count: 0, last_message_at })
    void complete(id)
    return id
  }

  /** Only the service knows the viewer's own name for somebody, and who has blocked whom. A chat with a name has it all. */
  async function complete(id: number): Promise<void> {
    const holds = holdSession()
    const whole = conversationFromWire(await repository.fetchConversation(id).catch(() => null))
    if (!whole || !holds() || byId.value.get(id)?.name) return
    const { name, iBlocked, peerBlocked, peerDeleted, peerIsBot } = whole
    change(id, { name, iBlocked, peerBlocked, peerDeleted, peerIsBot })
  }

  const directChatWith = (userId: string | null | undefined): Conversation | undefined =>
    items.value.find(({ type, peerUserId }) => type === 'direct' && peerUserId === userId)

  /** The chat with somebody, begun when there is none. */
  const ensureDirectConversation = async (userId: string): Promise<number> =>
    directChatWith(userId)?.id ?? (await createDirectConversation(userId))

  async function createGroupConversation(
    name: string,
    participantIds: string[],
    isPublic: boolean,
  ): Promise<number> {
    const known = byId.value
    let wire
    try {
      wire = await repository.postGroupConversation(name, participantIds, isPublic)
    } catch (error) {
      // Perhaps only the answer was lost, and another try would make a second group.
      await sync().catch(() => {})
      const made = items.value.find((one) => !known.has(one.id) && one.type === 'group' && one.name === name)
      if (!made) throw error
      return made.id
    }
    const id = Number(wire.id)
    const whole = await repository.fetchConversation(id).catch(() => null)
    const { created_by, created_at: last_message_at } = wire
    applyRemoteConversation(
      whole ?? { id, type: 'group', name, created_by, unread_count: 0, last_message_at, participants: [] },
    )
    return id
  }

  /** Fails with a JoinConversationError. */
  async function joinPublicConversation(id: number): Promise<number> {
    const wire = await repository.joinConversation(id)
    applyRemoteConversation(wire)
    return Number(wire.id)
  }

  async function removeLocalConversation(id: number): Promise<void> {
    items.value = items.value.filter((conversation) => conversation.id !== id)
    void takeBackMediaOf(id)
    await changeCache(() => deleteCachedConversation(id))
  }

  /** Fails when the service refuses. */
  async function removeConversation(id: number, scope: DeleteScope): Promise<void> {
    await repository.deleteConversation(id, scope)
    await removeLocalConversation(id)
  }

  async function togglePin(id: number): Promise<void> {
    pinError.value = null
    const holds = holdSession()
    const conversation = byId.value.get(id)
    if (!conversation) return
    const pinned = items.value.filter(({ isPinned }) => isPinned)
    if (!conversation.isPinned && pinned.length >= maxPinnedConversations) {
      pinError.value = 'pin_limit'
      return
    }
    try {
      if (conversation.isPinned) {
        await repository.unpinConversation(id)
        isPinnedReorderMode.value = false
        change(id, { isPinned: false, pinOrder: null })
      } else {
        await repository.pinConversation(id)
        change(id, {
          isPinned: true,
          pinOrder: Math.max(-1, ...pinned.map(({ pinOrder }) => pinOrder ?? -1)) + 1,
        })
      }
    } catch (failure) {
      if (!holds()) return
      console.error('[Messenger] togglePin failed:', failure)
      const isLimit = failure instanceof RequestError && failure.response?.status === 409
      pinError.value = isLimit ? 'pin_limit' : 'pin_failed'
    }
  }

  /** `ids` are the pinned conversations in their new order. */
  async function reorderPinned(ids: number[]): Promise<void> {
    pinError.value = null
    const holds = holdSession()
    try {
      await repository.reorderPinnedConversations(ids)
      for (const [pinOrder, id] of ids.entries()) if (byId.value.get(id)?.isPinned) change(id, { pinOrder })
    } catch (failure) {
      if (!holds()) return
      console.error('[Messenger] reorderPinned failed:', failure)
      pinError.value = messageOf(failure, 'reorder_failed')
    }
  }

  /**
   * The message becomes the conversation's last one, unless a newer one is known. `replaced` is what was shown in its place
   * until now, if not itself: the copy of a message that is sent, timed by this device, or one that was deleted.
   */
  function applyLastMessageToConversation(message: Message, replaced = message): void {
    const held = byId.value.get(message.conversationId)
    if (!held) return
    const isOlder = parseTimestampMs(message.createdAt) < parseTimestampMs(held.lastMessageAt)
    if (isOlder && !isLastOf(held, replaced)) return
    put({
      ...held,
      ...lastMessageFields(lastMessageSummaryFromMessage(message)),
      lastMessageAt: message.createdAt,
      lastMessageType: message.type,
    })
  }

  const showNoLastMessage = (id: number): void =>
    change(id, { ...lastMessageFields(null), lastMessageType: 'text' })

  /** For a message that its reader deletes. `newest` is what the chat has without it. */
  function dropLastMessage(deleted: Message, newest?: Message): void {
    if (newest) return applyLastMessageToConversation(newest, deleted)
    const held = byId.value.get(deleted.conversationId)
    // Any message of the service has a status.
    if (held && (held.lastMessageStatus === null || isLastOf(held, deleted))) showNoLastMessage(held.id)
  }

  onUserDataReset(() => {
    items.value = []
    listedLast = new Map()
    for (const state of [isLoading, isSyncing, isComplete, isListed, isPinnedReorderMode]) state.value = false
    for (const state of [error, pinError]) state.value = null
  })

  return {
    items,
    isLoading,
    isSyncing,
    isComplete,
    isListed,
    error,
    pinError,
    isPinnedReorderMode,
    byId,
    byChannelId,
    byCommunityId,
    inOrder,
    load,
    refresh,
    applyRemoteConversation,
    applyLastMessageToConversation,
    dropLastMessage,
    showNoLastMessage,
    /** For what the device knows before the service says it, such as a read mark. */
    change,
    ensureConversation,
    createDirectConversation,
    directChatWith,
    ensureDirectConversation,
    createGroupConversation,
    joinPublicConversation,
    removeConversation,
    removeLocalConversation,
    togglePin,
    reorderPinned,
    enterPinnedReorderMode: (): void => void (isPinnedReorderMode.value = true),
    exitPinnedReorderMode: (): void => void (isPinnedReorderMode.value = false),
  }
})
