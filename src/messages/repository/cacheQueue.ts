// The cache follows the screen: what changes is shown first and written here, in the order in which it happened. A write
// that fails is noted and decides nothing.
import { holdSession } from '@/core/session/generation'
import {
  getCachedConversation,
  setMessagesSyncedRevision,
  upsertCachedConversations,
} from '@/data/messageDao/conversations'
import { upsertCachedMessages } from '@/data/messageDao/messages'
import type { Conversation, Message } from '@/data/types'
import { rowFromConversation } from './conversationRows'

/** A single change is written at once: the page may be reloaded next. Those of a burst are written together. */
const burstMs = 100

let queue: Promise<void> = Promise.resolve()
let conversations = new Map<number, Conversation>()
let messages = new Map<number, Message>()
let syncedRevisions = new Map<number, number>()
let timer: ReturnType<typeof setTimeout> | undefined
let lastWrite = 0

const writeSoon = (): void =>
  void (timer ??= setTimeout(writeBurst, Math.max(0, lastWrite + burstMs - Date.now())))

function enqueue(write: () => Promise<unknown>): Promise<void> {
  const holds = holdSession()
  queue = queue.then(async () => {
    try {
      if (holds()) await write()
    } catch (error) {
      console.warn('[messages] cache not written:', error)
    }
  })
  return queue
}

function writeBurst(): void {
  clearTimeout(timer)
  timer = undefined
  lastWrite = Date.now()
  const changed = [...conversations.values()]
  const received = [...messages.values()]
  const revisions = [...syncedRevisions]
  conversations = new Map()
  messages = new Map()
  syncedRevisions = new Map()
  // A message needs the row of its chat.
  if (changed.length) void enqueue(() => writeConversations(changed))
  // Chat by chat: one without a row refuses its messages, and only those.
  for (const id of new Set(received.map(({ conversationId }) => conversationId)))
    void enqueue(() => upsertCachedMessages(received.filter(({ conversationId }) => conversationId === id)))
  for (const [id, revision] of revisions) void enqueue(() => setMessagesSyncedRevision(id, revision))
}

async function writeConversations(changed: Conversation[]): Promise<void> {
  const rows = changed.map(async (conversation) =>
    rowFromConversation(conversation, await getCachedConversation(conversation.id)),
  )
  await upsertCachedConversations(await Promise.all(rows))
}

export function cacheConversation(conversation: Conversation): void {
  conversations.set(conversation.id, conversation)
  writeSoon()
}

export function cacheMessages(changed: readonly Message[]): void {
  for (const message of changed) messages.set(message.id, message)
  writeSoon()
}

/** Up to this revision the cache has all messages of the chat, those that are about to be written included. */
export function cacheSyncedRevision(conversationId: number, revision: number): void {
  syncedRevisions.set(conversationId, revision)
  writeSoon()
}

/** Any other change of the cache, after everything before it. Never fails. */
export function changeCache(write: () => Promise<unknown>): Promise<void> {
  writeBurst()
  return enqueue(write)
}

/** Completes when all of that is written: whoever reads the cache waits for it. */
export function cacheWritten(): Promise<void> {
  writeBurst()
  return queue
}
