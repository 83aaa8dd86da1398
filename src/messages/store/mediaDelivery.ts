// What a chat shows of a message with files from the first byte to the service's answer, whoever started the attempt: its
// sender, a second try, or the outbox once the connection is back.
import { isNetworkOnline } from '@/core/platform/network'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { setCachedMessageStatus } from '@/data/messageDao/messages'
import { useConversationsStore } from '../conversationsStore'
import { prefetchMessagesMedia } from '../mediaCache'
import { isTempMessageId } from '../messageRules'
import { previewsOf, revokePreviews } from '../pendingAttachment'
import { changeCache } from '../repository/cacheQueue'
import { cacheNewMessage } from '../repository/continuity'
import { releaseMedia, sendHeldMedia, type SendOutcome } from '../repository/mediaSend'
import { nextWaiting, reopenOutbox } from '../repository/outbox'
import { cacheLocalCopy } from './localCopy'
import { findMessage, listOf, settleSend } from './state'
import { endUpload, showSent, trackUpload } from './uploadProgress'

/**
 * One attempt to send what is held, or waits in the outbox, under this temporary id. It is hopeful when something says that
 * there is a connection now.
 */
export async function deliverMedia(
  conversationId: number,
  tempId: number,
  { isHopeful = false } = {},
): Promise<SendOutcome> {
  const holds = holdSession()
  const before = findMessage(conversationId, tempId)
  const outcome = await sendHeldMedia(tempId, trackUpload(conversationId, tempId), isHopeful)
  if (!holds()) return null
  const copy = findMessage(conversationId, tempId) ?? (outcome && before)
  // A newer attempt goes on showing how far it is.
  if (outcome || !copy) endUpload(tempId)
  if (!outcome) return null
  if (outcome.state !== 'failed') flushLater(outcome.state === 'sent')
  const { applyLastMessageToConversation } = useConversationsStore()

  if (outcome.state === 'sent') {
    const isWaiting = findMessage(conversationId, tempId) !== undefined
    const shown = settleSend(conversationId, tempId, outcome.message)
    if (!shown) return null
    if (isWaiting) showSent(shown.id) // its ring would come back if the message had come by event before
    cacheNewMessage(shown)
    applyLastMessageToConversation(shown, copy ?? undefined)
    void prefetchMessagesMedia([shown])
    if (copy) revokePreviews(previewsOf(copy), listOf(conversationId))
    return outcome
  }

  const status = outcome.state === 'queued' ? 'sending' : 'failed'
  if (!copy) {
    // Its chat was not opened since the app started.
    void changeCache(() => setCachedMessageStatus(tempId, status))
    return outcome
  }
  const shown = settleSend(conversationId, tempId, { ...copy, status })
  if (!shown) return null
  if (isTempMessageId(shown.id)) {
    cacheLocalCopy(shown)
    applyLastMessageToConversation(shown)
    return outcome
  }
  // Only the answer was lost: the message has come in meanwhile.
  void releaseMedia(tempId)
  return { state: 'sent', message: shown }
}

async function flush(isHopeful: boolean): Promise<void> {
  const holds = holdSession()
  if (!(await isNetworkOnline())) return
  const tried: number[] = []
  const findNext = () => nextWaiting(tried, isHopeful)
  for (let next = await findNext(); next && holds(); next = await findNext()) {
    const { tempId, conversationId, isDelivered } = next
    tried.push(tempId)
    await (isDelivered ? releaseMedia(tempId) : deliverMedia(conversationId, tempId, { isHopeful }))
  }
}

let flushing: Promise<void> | null = null

/** For every moment at which a connection may be back. Sends what waits, the oldest first. */
export function flushMediaOutboxQueue({ isHopeful = true } = {}): Promise<void> {
  const run = (flushing ??= flush(isHopeful).finally(() => {
    if (flushing === run) flushing = null
  }))
  return run
}

const pauseMs = { first: 2000, longest: 120_000 }
/** Grows until something gets through */
let pause = pauseMs.first
let timer: ReturnType<typeof setTimeout> | undefined

/** No event tells that a service which did not take a message works again, or that there is room in a crowded line. */
function flushLater(isThrough: boolean): void {
  if (isThrough) stopWaiting()
  timer ??= setTimeout(() => {
    timer = undefined
    pause = Math.min(4 * pause, pauseMs.longest)
    void flushMediaOutboxQueue({ isHopeful: false })
  }, pause)
}

function stopWaiting(): void {
  clearTimeout(timer)
  timer = undefined
  pause = pauseMs.first
}

/** For the start of the messenger, once the database is open: what the end of the app cut off goes on. */
export async function resumeMediaOutbox(): Promise<void> {
  await reopenOutbox()
  await flushMediaOutboxQueue({ isHopeful: false })
}

onUserDataReset(() => {
  flushing = null
  stopWaiting()
})
