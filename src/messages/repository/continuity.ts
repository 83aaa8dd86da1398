// The cache holds one unbroken stretch of each chat, up to the newest message it knows. What comes in while the device is
// not connected is missing, and the next message to come would hide that. The chat's row therefore remembers, in
// `messages_synced_revision`, one of three things: the revision at which nothing was missing; below zero, the last message
// before a gap; or null when nothing is known to be missing, but the messages are to be read again.
import { getMessagesSyncedRevision, setMessagesSyncedRevision } from '@/data/messageDao/conversations'
import { getLatestCachedMessages } from '@/data/messageDao/messages'
import { messengerRealtime } from '@/data/realtime/client'
import type { Message } from '@/data/types'
import { isTempMessageId } from '../messageRules'
import { cacheAfterMessages, cacheMessages, changeCache, onCacheFailure } from './cacheQueue'

let connection: symbol | null = null
/** Chats of which nothing was missed since the connection stands, and whether the cache has all of their history */
let followed = new Map<number, 'in step' | 'after a gap'>()

/** What the cache has of the messages is to be read again, in every chat. */
export function loseStep(): void {
  followed = new Map()
}

messengerRealtime.onConnectionStateChange((state) => {
  connection = state === 'connected' ? Symbol() : null
  loseStep()
})
onCacheFailure(loseStep)

/**
 * Ask the result, once an answer of the service is there, whether everything since the question has come by event and
 * was written.
 */
export function holdStep(): () => boolean {
  const held = connection && followed
  return () => held !== null && held === followed
}

/** The cached messages are the service's, and every change from now on comes by event. */
export const setInStep = (conversationId: number): void => void followed.set(conversationId, 'in step')
export const isInStep = (conversationId: number): boolean => followed.get(conversationId) === 'in step'

/** Up to this revision the cache has all messages of the chat, those that are about to be written included. */
export const cacheSyncedRevision = (conversationId: number, revision: number): void =>
  cacheAfterMessages(conversationId, async () => {
    if (isInStep(conversationId)) await setMessagesSyncedRevision(conversationId, revision)
  })

/** A message just written or come by event. */
export function cacheNewMessage(message: Message): void {
  const { conversationId } = message
  if (!followed.has(conversationId)) {
    void changeCache(() => rememberGap(conversationId))
    if (connection) followed.set(conversationId, 'after a gap')
  }
  cacheMessages([message])
}

async function rememberGap(conversationId: number): Promise<void> {
  const revision = await getMessagesSyncedRevision(conversationId)
  if (revision !== null && revision < 0) return
  const latest = await getLatestCachedMessages(conversationId, 20)
  const last = latest.find(({ id }) => !isTempMessageId(id))
  await setMessagesSyncedRevision(conversationId, last ? -last.id : null)
}

/** The newest message up to which nothing is missing among these, newest first; 0 when there is none. */
export const unbrokenUpTo = (syncedRevision: number | null, cached: readonly Message[]): number =>
  syncedRevision !== null && syncedRevision < 0
    ? -syncedRevision
    : (cached.find(({ id }) => !isTempMessageId(id))?.id ?? 0)
