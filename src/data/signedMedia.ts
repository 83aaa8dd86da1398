// Media are read from signed addresses that live for an hour. They are kept here, so that a picture is signed once and
// not each time it is drawn. Reading an address is reactive: whoever shows it redraws when it arrives.
import { shallowReactive, toRaw } from 'vue'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { isOutage } from './chatTransport'
import { signMedia, type SignedMediaAccess, type SignOptions } from './mediaApi'
import { tryAgainWhileConnected } from './realtime/tryAgain'

export type MediaVariant = 'file' | 'thumbnail' | 'preview96' | 'preview128'

const signOptions: Record<MediaVariant, SignOptions> = {
  file: {},
  thumbnail: { thumbnail: true },
  preview96: { previewEdge: 96 },
  preview128: { previewEdge: 128 },
}

const lifetimeMs = 3_600_000
/** An address with less time left could run out before the picture is loaded. */
const marginMs = 60_000
const maxAddresses = 1024

interface Address extends SignedMediaAccess {
  /** By the page's own clock: that of the device may be set back. */
  expiresAtPageMs: number
}

/** Ordered by when they were signed. */
const addresses = shallowReactive(new Map<string, Address>())
const underWay = new Map<string, Promise<boolean>>()
/** What could not be signed or loaded, and when */
const refused = new Map<string, number>()
/** Of these, what an outage kept from being signed, and how often */
const unanswered = new Map<string, number>()
/** What has a picture that did not load tried again */
const broken = new Set<() => void>()

const keyOf = (mediaId: string, variant: MediaVariant) => `${variant} ${mediaId}`

/** By both clocks: the page's own may stand still while the device sleeps. */
const lastsFor = (address: Address | undefined, ms: number): address is Address =>
  address !== undefined &&
  address.expiresAtMs > Date.now() + ms &&
  address.expiresAtPageMs > performance.now() + ms

/** Completes with true once there is an address to read. */
export async function ensureSignedUrl(mediaId: string, variant: MediaVariant = 'file'): Promise<boolean> {
  if (!mediaId) return false
  const key = keyOf(mediaId, variant)
  if (lastsFor(toRaw(addresses).get(key), marginMs)) return true
  const run = underWay.get(key) ?? sign(mediaId, variant).finally(() => underWay.delete(key))
  underWay.set(key, run)
  return run
}

async function sign(mediaId: string, variant: MediaVariant): Promise<boolean> {
  const holds = holdSession()
  const key = keyOf(mediaId, variant)
  try {
    const address = await signMedia(mediaId, signOptions[variant])
    keep(key, { ...address, expiresAtMs: expiryHere(address.expiresAtMs) })
    refused.delete(key)
    unanswered.delete(key)
    return true
  } catch (error) {
    if (!holds()) return false
    refused.set(key, Date.now())
    const tries = (unanswered.get(key) ?? 0) + 1
    unanswered.delete(key) // the next time it is the others' turn
    if (isOutage(error)) {
      unanswered.set(key, tries)
      tryAgainWhileConnected(signUnanswered)
    }
    return false
  }
}

/**
 * The clock of a device may be hours off that of the service: a new address would seem to have run out, and be signed
 * again and again.
 */
function expiryHere(expiresAtMs: number): number {
  const latest = Date.now() + lifetimeMs
  return expiresAtMs > Date.now() + marginMs && expiresAtMs < latest ? expiresAtMs : latest
}

function keep(key: string, address: SignedMediaAccess): void {
  // Nobody is told of a deletion: a picture on screen stays there, and does not ask for its address again.
  const quiet = toRaw(addresses)
  quiet.delete(key)
  const left = address.expiresAtMs - Date.now()
  addresses.set(key, { ...address, expiresAtPageMs: performance.now() + left })
  const [oldest] = quiet.keys()
  if (quiet.size > maxAddresses) quiet.delete(oldest!)
}

/** What was signed last, or nothing; `ensureSignedUrl` brings it up to date. */
export const signedUrl = (mediaId: string, variant: MediaVariant = 'file'): string | null =>
  addresses.get(keyOf(mediaId, variant))?.accessUrl ?? null
/** Whether that address still works. */
export const isSigned = (mediaId: string, variant: MediaVariant = 'file'): boolean =>
  lastsFor(toRaw(addresses).get(keyOf(mediaId, variant)), 0)
export const signedMimeType = (mediaId: string, variant: MediaVariant = 'file'): string | null =>
  addresses.get(keyOf(mediaId, variant))?.mimeType ?? null

export async function signedThumbnailUrl(mediaId: string | null | undefined): Promise<string | null> {
  const id = mediaId?.trim()
  return id && (await ensureSignedUrl(id, 'thumbnail')) ? signedUrl(id, 'thumbnail') : null
}

let thumbnailFile: (mediaId: string) => Promise<string | null> = async () => null

/** Called once by wiring.ts: phones keep thumbnails as files and answer the address of one, or nothing. */
export const provideThumbnailFiles = (lookUp: typeof thumbnailFile): void => void (thumbnailFile = lookUp)

/** Files that were found already: looking for one again takes a moment, in which initials would flash by. */
const thumbnailFiles = new Map<string, string>()

/** An address of somebody's picture for a page that shows this one person. Never fails. */
export async function resolveAvatarUrl(mediaId: string | null | undefined): Promise<string | null> {
  const id = mediaId?.trim()
  if (!id) return null
  const holds = holdSession()
  const file = await thumbnailFile(id).catch(() => null)
  if (file && holds()) thumbnailFiles.set(id, file)
  return file ?? signedThumbnailUrl(id)
}

/** The same as far as it is known without asking. */
export const knownAvatarUrl = (mediaId: string): string | null =>
  thumbnailFiles.get(mediaId) ?? signedUrl(mediaId, 'thumbnail')

// A list of chats draws hundreds of avatars at once. They are signed a few at a time, or the messages of the chat that
// is opened meanwhile would wait behind them.
const signersAtOnce = 4
const retryMs = 30_000
const wanted = new Set<string>()
let signers = 0

/**
 * For drawing one avatar of many: its address, or nothing until it is signed. Drawing it is what gets it signed, and
 * signed again when the address has run out.
 */
export function drawnAvatarUrl(mediaId: string): string | null {
  const key = keyOf(mediaId, 'thumbnail')
  const address = addresses.get(key)
  if (!lastsFor(address, marginMs) && Date.now() - (refused.get(key) ?? 0) > retryMs) want(key)
  return lastsFor(address, 0) ? address.accessUrl : null
}

function want(key: string): void {
  wanted.add(key)
  if (signers < signersAtOnce) void signWanted()
}

async function signWanted(): Promise<void> {
  signers += 1
  for (const key of wanted) {
    wanted.delete(key)
    await ensureKey(key)
  }
  signers -= 1
}

function ensureKey(key: string): Promise<boolean> {
  const space = key.indexOf(' ')
  return ensureSignedUrl(key.slice(space + 1), key.slice(0, space) as MediaVariant)
}

/** Some can never be signed: after ten quick tries they are left alone for longer and longer. */
function isDue(key: string): boolean {
  const slowTries = unanswered.get(key)! - 10
  return slowTries < 0 || Date.now() - (refused.get(key) ?? 0) > Math.min(4000 * 2 ** slowTries, retryMs)
}

/** A few go ahead: an ill service is not asked for hundreds again and again. */
async function signUnanswered(): Promise<void> {
  const first = [...unanswered.keys()].filter(isDue).slice(0, signersAtOnce)
  await Promise.all(first.map(ensureKey))
  if (first.some((key) => !unanswered.has(key))) unanswered.forEach((_, key) => want(key))
  else if (unanswered.size) tryAgainWhileConnected(signUnanswered)
}

/** A picture did not load from this address: it gets another one, and is tried again, once the connection is back. */
export function reportBroken(address: string | null, again?: () => void): void {
  if (again) broken.add(again)
  for (const [key, { accessUrl }] of toRaw(addresses)) if (accessUrl === address) refused.set(key, Date.now())
}

/** For the moment at which the connection is back: pictures on screen that its loss kept away appear. */
export function signRefused(): void {
  const again = [...refused.keys()]
  refused.clear()
  unanswered.clear()
  for (const key of again) {
    toRaw(addresses).delete(key)
    want(key)
  }
  broken.forEach((tryAgain) => tryAgain())
  broken.clear()
}

onUserDataReset(() => {
  addresses.clear()
  thumbnailFiles.clear()
  underWay.clear()
  wanted.clear()
  refused.clear()
  unanswered.clear()
  broken.clear()
})
