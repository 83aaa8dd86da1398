// Loading a chat: what this device has at once, then what the service says, then older messages page by page.
import { computed, shallowReactive } from 'vue'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { isRefusal } from '@/data/chatTransport'
import { setMessagesSyncedRevision } from '@/data/messageDao/conversations'
import { getAllUnsentCachedMessages, getCachedMessagesBefore } from '@/data/messageDao/messages'
import { deleteCachedMessagesBetween } from '@/data/messageDao/outdated'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import type { Conversation, ConversationRow, Message } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { prefetchMessagesMedia } from '../mediaCache'
import { findCopy, isTempMessageId, mergeMessageLists, receivePage } from '../messageRules'
import { cacheMessages, changeCache } from '../repository/cacheQueue'
import { cacheSyncedRevision, holdStep, isInStep, setInStep, unbrokenUpTo } from '../repository/continuity'
import { fetchMessagesPage, pageSize, type MessagePage } from '../repository/messages'
import { hydrateFromOutbox } from '../repository/outbox'
import { loadCachedThread, needsSync, windowSize } from '../repository/threadSync'
import { prefetchVoiceMedia } from '../voiceLoader'
import { endAnnouncement, newestGates, pageGates } from './gate'
import { takeKeptMessages } from './leavingPage'
import { cacheLocalCopy, cacheUnsent } from './localCopy'
import { markConversationRead } from './marks'
import {
  activeConversationId,
  addLocalCopy,
  awaited,
  findMessage,
  gaps,
  hasMore,
  hasMoreNewer,
  isDetachedFromLatest,
  isScrolledBack,
  listOf,
  sentCopyOf,
  setList,
  setReceived,
  admit,
  stretches,
} from './state'

/** A chat that was left alone for longer gets its older messages back as they are scrolled to. */
const maxCatchUpPages = 4

/** The newest load of each chat: the answers of earlier ones lose. */
const loads = new Map<number, symbol>()
const queues = new Map<number, Promise<void>>()
const firstLoads = shallowReactive(new Set<number>())

/** The open chat has nothing to show yet. */
export const isLoading = computed(() => firstLoads.has(activeConversationId.value ?? 0))

const isOnService = ({ id }: Message): boolean => !isTempMessageId(id)
export const serverIdsOf = (messages: readonly Message[]): number[] =>
  messages.filter(isOnService).map(({ id }) => id)

export function prefetchMedia(messages: Message[]): void {
  void prefetchMessagesMedia(messages)
  prefetchVoiceMedia(messages)
}

/**
 * Reads the chat anew. One load after another: each begins with what the one before left. Answers whether the list shows
 * what the service has.
 */
export function loadThread(
  conversationId: number,
  viewerId: string | null,
  { forceSync = false }: { forceSync?: boolean } = {},
): Promise<boolean> {
  const openGate = newestGates.shut(conversationId)
  const openPages = pageGates.shut(conversationId)
  const wasDetached = isDetachedFromLatest(conversationId)
  // Its reader may have jumped somewhere while it waited for its turn, and stays there.
  const isOverdue = () => !wasDetached && isDetachedFromLatest(conversationId)
  const run = (queues.get(conversationId) ?? Promise.resolve())
    .then(() => !isOverdue() && load(conversationId, viewerId, forceSync, openGate))
    .finally(() => {
      openGate()
      openPages()
      endAnnouncement(conversationId)
    })
  queues.set(
    conversationId,
    run.then(() => {}),
  )
  return run
}

/** Reads the open chat anew, and its reader has read what came. */
export async function reloadThread(conversationId: number, viewerId: string | null): Promise<void> {
  const isLoaded = await loadThread(conversationId, viewerId, { forceSync: true })
  if (isLoaded) void markConversationRead(conversationId)
}

/** For the chat on screen, after what nobody could tell of. Whoever reads far back in its history stays there. */
export async function refreshOpenThread(viewerId: string | null): Promise<void> {
  const open = activeConversationId.value
  if (open !== null && !isDetachedFromLatest(open)) await reloadThread(open, viewerId)
}

/** What a load still has to say counts for nothing. */
export function dropLoads(conversationId: number): void {
  for (const known of [loads, firstLoads, awaited, gaps]) known.delete(conversationId)
}

async function load(
  conversationId: number,
  viewerId: string | null,
  forceSync: boolean,
  openGate: () => void,
): Promise<boolean> {
  const mine = Symbol()
  loads.set(conversationId, mine)
  const isCurrent = () => loads.get(conversationId) === mine
  awaited.add(conversationId)
  if (isDetachedFromLatest(conversationId)) leaveList(conversationId)
  // A reload of the open chat must not take away what its reader has scrolled back to.
  else if (!forceSync) keepNewest(conversationId)
  if (!listOf(conversationId).some(isOnService)) firstLoads.add(conversationId)
  try {
    const cached = await loadCachedThread(conversationId)
    if (!isCurrent()) return false
    // The list may reach further than the cache knows: then it has no gap, and its reader may have gone back in it.
    const reliable = Math.max(
      unbrokenUpTo(cached.conversation?.messages_synced_revision ?? null, cached.messages),
      stretches.get(conversationId)?.newest ?? 0,
    )
    if (cached.messages.length) {
      showCached(conversationId, cached.messages, reliable)
      firstLoads.delete(conversationId)
    }
    // The revision known here may be as old as the cache.
    if (forceSync || !isInStep(conversationId) || needsSync(cached, revisionOf(conversationId)))
      await sync(conversationId, viewerId, reliable, isCurrent, openGate, cached.conversation)
    else prefetchMedia(listOf(conversationId))
    if (!isCurrent()) return false
    awaited.delete(conversationId)
    return true
  } catch (error) {
    if (!isCurrent()) return false
    console.error('[messagesStore] loadThread sync failed:', error)
    if (!isRefusal(error))
      tryAgainWhileConnected(async () => {
        const isOpen = activeConversationId.value === conversationId
        if (isOpen && isCurrent()) await reloadThread(conversationId, viewerId)
      })
    return false
  } finally {
    if (isCurrent()) firstLoads.delete(conversationId)
  }
}

const revisionOf = (conversationId: number): number | null =>
  useConversationsStore().byId.get(conversationId)?.historyRevision ?? null

/** For the start of the messenger: what was not sent is remembered in every chat, before any is opened. */
export async function showUnsent(): Promise<void> {
  const holds = holdSession()
  const kept = takeKeptMessages()
  kept.forEach(cacheLocalCopy)
  const unsent = await getAllUnsentCachedMessages()
    .then(hydrateFromOutbox)
    .catch(() => [])
  if (holds())
    for (const copy of admit([...kept, ...unsent]))
      if (!findMessage(copy.conversationId, copy.id) && !sentCopyOf(copy)) addLocalCopy(copy)
}

/** Empties the list but for what was not sent yet, which may be nowhere else. */
export function leaveList(conversationId: number): void {
  setList(
    conversationId,
    listOf(conversationId).filter((message) => !isOnService(message)),
  )
  for (const map of [stretches, hasMore, hasMoreNewer]) map.delete(conversationId)
}

function keepNewest(conversationId: number): void {
  const stretch = stretches.get(conversationId)
  const list = listOf(conversationId)
  if (!stretch || list.length <= windowSize) return
  const kept = list.filter((message, index) => index < windowSize || !isOnService(message))
  setList(conversationId, kept)
  stretches.set(conversationId, {
    ...stretch,
    oldest: Math.max(stretch.oldest, Math.min(...serverIdsOf(kept))),
  })
  hasMore.set(conversationId, true)
}

function showCached(conversationId: number, cached: Message[], newest: number): void {
  const merged = mergeMessageLists(admit(cached), listOf(conversationId))
  const sent = merged.filter(isOnService)
  setList(
    conversationId,
    merged.filter((message) => isOnService(message) || !findCopy(sent, message)),
  )
  const { oldest = Infinity } = stretches.get(conversationId) ?? {}
  const start = Math.min(oldest, ...serverIdsOf(cached))
  if (start < Infinity) stretches.set(conversationId, { oldest: start, newest })
  if (cached.length >= pageSize && !hasMore.has(conversationId)) hasMore.set(conversationId, true)
}

/**
 * The newest page, and older ones until they reach `reliable`, the last message up to which nothing is missing here. After
 * a time without connection any of the messages shown may have changed, so then all of them are read again.
 */
async function sync(
  conversationId: number,
  viewerId: string | null,
  reliable: number,
  isCurrent: () => boolean,
  openGate: () => void,
  row: ConversationRow | null,
): Promise<void> {
  const isFollowed = holdStep()
  const conversation = row ?? introduceToCache(conversationId)
  const { oldest = Infinity } = stretches.get(conversationId) ?? {}
  const wasInStep = isInStep(conversationId)
  const end = wasInStep ? reliable : Math.min(reliable, ...serverIdsOf(listOf(conversationId)))
  let from = Infinity
  let newest = 0
  // Whoever had gone back before the answer came may be reading what lies before the gap: it stays until that is filled.
  let isHeld = reliable > 0
  const most = reliable ? maxCatchUpPages : 1
  for (let pages = 0; from > end && (pages < most || (isHeld && from > reliable)); pages += 1) {
    // All that is new is here. Its reader may leave before the rest has been read again.
    if (from <= reliable && awaited.delete(conversationId)) void markConversationRead(conversationId)
    const known = listOf(conversationId)
    const query = { limit: pageSize, before_id: pages ? from : undefined }
    const page = await fetchMessagesPage(conversationId, query, viewerId)
    await conversation
    if (!isCurrent()) return
    // An app that is closed before the older pages are here must find out what it misses.
    if (reliable && startOf(page) > reliable)
      void changeCache(() => setMessagesSyncedRevision(conversationId, -reliable))
    // The newest may have been deleted since.
    if (!pages) newest = Math.max(reliable, ...serverIdsOf(known), ...serverIdsOf(page.messages))
    isHeld &&= isScrolledBack(conversationId)
    from = showPage(conversationId, page, known, from)
    if (from <= reliable) gaps.delete(conversationId)
    else if (!pages && !isHeld) gaps.set(conversationId, from)
    openGate()
  }
  gaps.delete(conversationId)
  if (from > reliable) forgetOlder(conversationId, from)
  else if (wasInStep) from = Math.min(from, oldest)
  stretches.set(conversationId, { oldest: from, newest })
  // 0 stands for the beginning of the chat, which may have been reached before.
  hasMore.set(conversationId, from > 0)
  if (!(await conversation) || !isFollowed()) return
  setInStep(conversationId)
  const revision = revisionOf(conversationId)
  if (revision !== null) cacheSyncedRevision(conversationId, revision)
}

/** Opened from a link, a chat may be new to this device: the cache refuses its messages until it knows the chat. */
async function introduceToCache(conversationId: number): Promise<Conversation | null> {
  const { ensureConversation } = useConversationsStore()
  const conversation = await ensureConversation(conversationId).catch(() => null)
  cacheUnsent()
  return conversation
}

/** The service has no other messages from this one up to the newest of the page. */
const startOf = ({ messages, hasMore: hasOlder }: MessagePage): number =>
  hasOlder && messages.length ? Math.min(...serverIdsOf(messages)) : 0

/** List and cache take over what the service has below `upTo`. Answers where the page starts. */
function showPage(conversationId: number, page: MessagePage, known: Message[], upTo: number): number {
  const from = startOf(page)
  // The cache holds no islands: what lies around an old message stays out of it.
  const isKept = !isDetachedFromLatest(conversationId)
  const shown = takeRange(conversationId, page.messages, known, from, upTo, isKept)
  stretches.set(conversationId, { oldest: from, newest: stretches.get(conversationId)?.newest ?? 0 })
  hasMore.set(conversationId, from > 0)
  const begin = gaps.get(conversationId)
  if (begin) gaps.set(conversationId, Math.min(begin, from))
  prefetchMedia(shown)
  return from
}

/**
 * The service has these messages, and no others, from one id up to another. `known` is the list as it was when they were
 * asked for. Answers them as the list shows them.
 */
export function takeRange(
  conversationId: number,
  received: Message[],
  known: Message[],
  from: number,
  upTo: number,
  isKept = true,
): Message[] {
  const messages = admit(received)
  setReceived(conversationId, receivePage(listOf(conversationId), known, messages, from, upTo))
  const ids = new Set(serverIdsOf(messages))
  const shown = listOf(conversationId).filter(({ id }) => ids.has(id))
  if (isKept) cacheRange(conversationId, shown, known, from, upTo)
  return shown
}

function cacheRange(
  conversationId: number,
  shown: Message[],
  known: Message[],
  from: number,
  upTo: number,
): void {
  // Out of step the cache may lack what the list has.
  const unchanged = new Set(isInStep(conversationId) ? known : [])
  if (shown.some((message) => !unchanged.has(message))) cacheMessages(shown)
  // Messages that came in since the question have greater ids.
  const end = Math.min(upTo, Math.max(0, ...serverIdsOf(shown), ...serverIdsOf(known)) + 1)
  void changeCache(() => deleteCachedMessagesBetween(conversationId, from, end, serverIdsOf(shown)))
}

/** Between these and what the service has just shown others are missing: they come back page by page. */
export function forgetOlder(conversationId: number, from: number): void {
  setList(
    conversationId,
    listOf(conversationId).filter(({ id, threadRootId }) => id >= from || threadRootId !== null),
  )
  void changeCache(() => deleteCachedMessagesBetween(conversationId, 0, from))
}

export async function loadOlder(conversationId: number, viewerId: string | null): Promise<void> {
  if (gaps.has(conversationId)) {
    await queues.get(conversationId) // is filling it
    if (!gaps.has(conversationId)) return
  }
  const list = listOf(conversationId)
  const oldest = stretches.get(conversationId)?.oldest
  // What loads that failed have left open comes first.
  const anchor = gaps.get(conversationId) ?? oldest ?? serverIdsOf(list).at(-1)
  if (!anchor || hasMore.get(conversationId) === false) return
  const holds = holdSession()
  // A jump or another page may have moved the beginning of the list meanwhile.
  const isStillOldest = () => holds() && stretches.get(conversationId)?.oldest === oldest
  const openPages = pageGates.shut(conversationId)
  try {
    const page = await fetchMessagesPage(conversationId, { before_id: anchor, limit: pageSize }, viewerId)
    if (!isStillOldest()) return
    showPage(conversationId, page, list, anchor)
  } catch (error) {
    console.error('[messageRepository] loadOlder failed:', error)
    // Shown for now. The service is still asked for them from the same message on.
    const cached = await getCachedMessagesBefore(
      conversationId,
      Math.min(...serverIdsOf(list)),
      pageSize,
    ).catch(() => [])
    if (!isStillOldest()) return
    gaps.delete(conversationId)
    setList(conversationId, mergeMessageLists(admit(cached), listOf(conversationId)))
    return
  } finally {
    openPages()
  }
  // What the page brought was there from the cache: its reader waits for more.
  if (listOf(conversationId).length <= list.length) await loadOlder(conversationId, viewerId)
}

onUserDataReset(() => {
  loads.clear()
  queues.clear()
  firstLoads.clear()
})
