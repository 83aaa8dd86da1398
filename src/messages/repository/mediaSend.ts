// Messages with files between the moment of sending and the service's answer. What is not delivered is held here and can
// be sent again under the same id; the outbox has it too and brings it back after a restart.
import { statusOf } from '@/core/errors'
import { isNetworkOnline } from '@/core/platform/network'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { isOutage } from '@/data/chatTransport'
import type { Message } from '@/data/types'
import { cacheWritten } from './cacheQueue'
import * as outbox from './outbox'
import { Parcel, type ParcelFile, type ParcelLabel, type ReportProgress } from './parcel'

/** Nothing when others look after the message now: its sender took it back, or a newer attempt is under way. */
export type SendOutcome =
  | { state: 'sent'; message: Message }
  /** Goes out by itself as soon as it can */
  | { state: 'queued' }
  /** "isLost": the files are gone, as they are after a restart without an outbox. */
  | { state: 'failed'; isLost: boolean }
  | null

interface Held {
  parcel: Parcel
  /** The addresses under which its message shows the files */
  previews: string[]
  /** Settles when the outbox has it, or cannot have it. */
  saved: Promise<unknown>
  /** The next page finds it: its files in the outbox, and the message in its chat. */
  isSaved: boolean
}

/** By temporary id */
const held = new Map<number, Held>()

/** Keeps the files of a message that is shown already until they are delivered. Nothing is sent yet. */
export function holdMedia(label: ParcelLabel, files: ParcelFile[], previews: string[]): void {
  const parcel = new Parcel(label, files)
  const saved = outbox.saveParcel(parcel)
  const entry: Held = { parcel, previews, saved, isSaved: false }
  void Promise.all([saved, cacheWritten()]).then(([isSaved]) => (entry.isSaved = isSaved))
  held.set(label.tempId, entry)
}

/** Whether the end of the page would take files along that were not sent yet. */
export const hasUnsavedMedia = (): boolean => [...held.values()].some(({ isSaved }) => !isSaved)

export const isMediaHeld = (tempId: number): boolean => held.has(tempId)

/** One attempt to send a message that is held, or waits in the outbox. */
export async function sendHeldMedia(
  tempId: number,
  report: ReportProgress,
  isHopeful: boolean,
): Promise<SendOutcome> {
  const holds = holdSession()
  try {
    await outbox.noteAttempt(tempId)
    const parcel = held.get(tempId)?.parcel ?? (await restore(tempId))
    if (!holds()) return null
    if (!parcel) return { state: 'failed', isLost: true }
    const message = await parcel.deliver(report)
    if (!message) return null
    void releaseMedia(tempId)
    return { state: 'sent', message }
  } catch (error) {
    if (!holds()) return null
    console.warn('[messageRepository] media not sent:', error)
    const isRefused = !isOutage(error) && (await isNetworkOnline())
    await held.get(tempId)?.saved
    const counts = isRefused || isHopeful || statusOf(error) !== undefined
    const waits = await outbox.noteFailure(tempId, error, { isRefused, counts })
    return waits ? { state: 'queued' } : { state: 'failed', isLost: false }
  }
}

/** What is being read from the outbox. Whoever takes back something of it waits until it can be told. */
const restoring = new Map<number, Promise<Parcel | null>>()

function restore(tempId: number): Promise<Parcel | null> {
  const run = restoring.get(tempId) ?? readParcel(tempId).finally(() => restoring.delete(tempId))
  restoring.set(tempId, run)
  return run
}

async function readParcel(tempId: number): Promise<Parcel | null> {
  const parcel = await outbox.restoreParcel(tempId)
  if (parcel) held.set(tempId, { parcel, previews: [], saved: Promise.resolve(), isSaved: true })
  return parcel
}

/** For a message that the service has. */
export async function releaseMedia(tempId: number): Promise<void> {
  const saved = held.get(tempId)?.saved
  held.delete(tempId)
  await saved
  await outbox.crossOut(tempId)
}

/** For a message that its sender deletes: its files go no further, and leave the service again. */
export async function takeBackMedia(tempId: number): Promise<void> {
  await restoring.get(tempId)?.catch(() => {})
  const { parcel, previews = [] } = held.get(tempId) ?? {}
  parcel?.takeBack()
  previews.forEach(URL.revokeObjectURL)
  await releaseMedia(tempId)
}

/** For a chat that is deleted: what still waits would bring it back. */
export async function takeBackMediaOf(conversationId: number): Promise<void> {
  const here = [...held.values()].map(({ parcel }) => parcel.label)
  const unsent = here.filter((label) => label.conversationId === conversationId).map(({ tempId }) => tempId)
  const tempIds = new Set([...unsent, ...(await outbox.listIdsOf(conversationId))])
  await Promise.all([...tempIds].map(takeBackMedia))
}

/** Single files stay in a message that the service has, or may have. */
export const canTakeBackFile = (tempId: number): boolean => !held.get(tempId)?.parcel.mayBePosted

/** Answers whether the file goes no further. */
export function takeBackFile(tempId: number, attachmentId: number): boolean {
  const reading = restoring.get(tempId)
  if (reading) {
    void reading.catch(() => {}).then(() => takeBackFile(tempId, attachmentId))
    return true
  }
  const { parcel, saved } = held.get(tempId) ?? {}
  if (parcel && !parcel.takeBack(attachmentId)) return false
  void Promise.resolve(saved).then(() => outbox.crossOutFile(tempId, attachmentId))
  return true
}

onUserDataReset(() => {
  for (const { parcel, previews } of held.values()) {
    parcel.stop()
    previews.forEach(URL.revokeObjectURL)
  }
  held.clear()
})
