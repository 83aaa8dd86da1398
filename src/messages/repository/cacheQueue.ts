// The cache follows the screen: what changes is shown first and written here, in the order in which it happened. A write
// that fails decides nothing: what it lacks then is read again later.
import { holdSession } from '@/core/session/generation'
import { getCachedConversation, upsertCachedConversations } from '@/data/messageDao/conversations'
import { upsertCachedMessages } from '@/data/messageDao/messages'
import { createListeners } from '@/data/realtime/listeners'
import type { Conversation, Message } from '@/data/types'
import { rowFromConversation } from './conversationRows'

/** A single change is written at once: the page may be reloaded next. Those of a burst are written together. */
const burstMs = 100

let queue: Promise<void> = Promise.resolve()
let conversations = new Map<number, Conversation>()
let messages = new Map<number, Message>()
let lastWords = new Map<number, () => Promise<unknown>>()
let timer: ReturnType<typeof setTimeout> | undefined
let lastWrite = 0

const writeSoon = (): void =>
  void (timer ??= setTimeout(writeBurst, Math.max(0, lastWrite + burstMs - performance.now())))

const failures = createListeners<[]>('[messages] cache failure listener:')
/** Calls back when something could not be written, as on a full disk. */
export const onCacheFailure = failures.add

function enqueue(write: () => Promise<unknown>): Promise<void> {
  const holds = holdSession()
  queue = queue.then(async () => {
    try {
      if (holds()) await write()
    } catch (error) {
      console.warn('[messages] cache not written:', error)
      failures.call()
    }
  })
  return queue
}

function writeBurst(): void {
  clearTimeout(timer)
  timer = undefined
  lastWrite = performance.now()
  const changed = [...conversations.values()]
  const received = [...messages.values()]
  const last = [...lastWords.values()]
  conversations = new Map()
  messages = new Map()
  lastWords = new Map()
  // A message needs the row of its chat.
  if (changed.length) void enqueue(() => writeConversations(changed))
  // Chat by chat: one without a row refuses its messages, and only those.
  for (const id of new Set(received.map(({ conversationId }) => conversationId)))
    void enqueue(() => upsertCachedMessages(received.filter(({ conversationId }) => conversationId === id)))
  for (const write of last) void enqueue(write)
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

/** For what is to be written of a chat after its messages. Of several such writes the last one is enough. */
export function cacheAfterMessages(conversationId: number, write: () => Promise<unknown>): void {
  lastWords.set(conversationId, write)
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
