// The one player of voice notes and video circles: whatever screen starts a note, every screen sees it, and a second note
// stops the first. The position changes with every frame, so only what shows the playing note may read it.
import { computed, nextTick, reactive, ref, shallowRef, watch } from 'vue'
import { isOnCall, isRefusedForCall } from '@/core/onCall'
import { inOneWindow } from '@/core/otherWindows'
import { hasNativeVoice } from '@/core/platform/nativeVoice'
import { quietPage } from '@/core/quietPage'
import { readLocal, writeLocal } from '@/core/localStore'
import { getSessionUserId, holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import type { Message } from '@/data/types'
import { compareMessages, isTempMessageId } from './messageRules'
import { createCircleHosts } from './playback/circleHosts'
import { elementOutput } from './playback/elementOutput'
import { nativeOutput } from './playback/nativeOutput'
import type { Output, OutputEvents, PlayableSource } from './playback/output'
import { markVoiceListened } from './repository/messages'
import { patchVoiceListenedLocal } from './store/remote'
import { sentCopyOf } from './store/state'
import { loadVoiceMedia } from './voiceLoader'
import { decodeWaveformPeaks, formatPlaybackTime, placeholderWaveformPeaks } from './waveform'

const kinds = ['voice', 'circle'] as const
type Kind = (typeof kinds)[number]

interface PlayOptions {
  startAtRatio?: number
  /** What goes on after this note, in any order; without it the last list stays. */
  playlist?: readonly Message[]
}

const rates = [1, 1.5, 2]
const rateKey = 'mw.voice.playbackRate'
const listenedShare = 0.75

const storedRate = (): number => rates.find((rate) => String(rate) === readLocal(rateKey)) ?? 1

const message = shallowRef<Message | null>(null)
const conversationId = ref<number | null>(null)
const kind = ref<Kind>('voice')
const playing = ref(false)
const loading = ref(false)
/** The current note has begun to sound. */
const hasLoaded = ref(false)
const positionSec = ref(0)
const durationSec = ref(0)
const progress = computed(() => (durationSec.value ? clampRatio(positionSec.value / durationSec.value) : 0))
const peaks = shallowRef<number[]>([])
const rate = ref(storedRate())
const playbackError = ref<'load_failed' | 'play_failed' | null>(null)
const scrollRequest = shallowRef<{ conversationId: number; messageId: number; nonce: number } | null>(null)
const circles = createCircleHosts()

/** Moves on with every start and stop: what was loaded for an earlier one is dropped. */
let turn = 0
let playlist: readonly Message[] = []
let objectUrl: string | undefined
/** A jump that was asked for before the note sounded */
let pendingSeek: { ratio: number; thenPlay: boolean } | null = null
let scrubbedFrom: { positionSec: number; wasPlaying: boolean } | null = null
let reportedId: number | null = null
let resolveCircle: (circle: Message) => Promise<string | null> = async () => null

const clampRatio = (ratio: number) => Math.min(Math.max(ratio, 0), 1)

const isCircleMessage = ({ type, attachments }: Message): boolean =>
  type === 'video_circle' || attachments[0]?.isVideoCircle === true

// What sounds

const outputs: Partial<Record<Kind, Output>> = {}

function outputOf(one: Kind): Output {
  if (one === 'circle') return (outputs.circle ??= elementOutput(circles.video(), eventsOf(one)))
  return (outputs.voice ??= hasNativeVoice()
    ? nativeOutput(eventsOf(one))
    : elementOutput(new Audio(), eventsOf(one)))
}

/** An output that was stopped may still have something to tell. */
const eventsOf = (one: Kind): OutputEvents => ({
  changed(state) {
    if (!message.value || kind.value !== one) return
    if (state === 'playing' && isRefusedForCall()) return pause() // a headset or the lock screen has started it
    playing.value = state === 'playing'
    loading.value = state === 'loading'
    if (state === 'playing') begin()
    if (state === 'stopped' || state === 'error') hasLoaded.value = false
    if (state === 'error') playbackError.value = 'play_failed'
  },
  moved(seconds, duration) {
    if (!message.value || kind.value !== one || scrubbedFrom) return
    positionSec.value = seconds
    if (duration) durationSec.value = duration
    if (progress.value >= listenedShare) reportListened()
  },
  ended() {
    if (!message.value || kind.value !== one) return
    reportListened() // a short note may end between two reports of its position
    playNext(message.value)
  },
})

function begin(): void {
  hasLoaded.value = true
  playbackError.value = null
  const jump = pendingSeek
  pendingSeek = null
  if (jump) seek(jump.ratio, jump.thenPlay)
}

function playNext(current: Message): void {
  const list = playlist.map((one) => sentCopyOf(one) ?? one).sort((a, b) => compareMessages(b, a))
  const place = list.findIndex(({ id }) => id === current.id)
  const next = place < 0 ? undefined : list[place + 1]
  if (next) void play(next, conversationId.value)
  else stop()
}

function reportListened(): void {
  const heard = message.value
  if (!heard || kind.value !== 'voice' || reportedId === heard.id) return
  reportedId = heard.id
  const isOwn = heard.senderId === getSessionUserId()
  if (isOwn || heard.isListened || isTempMessageId(heard.id)) return
  const holds = holdSession()
  markVoiceListened(heard.conversationId, heard.id).then(
    async () => {
      if (holds()) await patchVoiceListenedLocal(heard.conversationId, heard.id)
    },
    () => {}, // told again the next time it is played
  )
}

// Starting and stopping

/** Silence; the note stays the current one. */
function halt(): void {
  turn += 1
  outputs[kind.value]?.stop()
  if (objectUrl) URL.revokeObjectURL(objectUrl)
  objectUrl = undefined
  playing.value = loading.value = hasLoaded.value = false
  pendingSeek = scrubbedFrom = null
}

function stop(): void {
  halt()
  circles.show(null)
  kind.value = 'voice'
  message.value = conversationId.value = playbackError.value = null
  positionSec.value = durationSec.value = 0
  peaks.value = []
  playlist = []
}

async function play(
  next: Message,
  inConversation: number | null,
  { startAtRatio, playlist: list }: PlayOptions = {},
): Promise<void> {
  halt()
  const mine = turn
  const isCircle = isCircleMessage(next)
  kind.value = isCircle ? 'circle' : 'voice'
  // Safari plays what arrives late only if its element was touched within the tap. Circles and notes may follow each other.
  for (const one of kinds) outputOf(one).stop()
  message.value = next
  conversationId.value = inConversation ?? next.conversationId
  loading.value = isCircle
  positionSec.value = 0
  durationSec.value = next.durationSeconds || next.attachments[0]?.durationSeconds || 0
  peaks.value = isCircle ? [] : (decodeWaveformPeaks(next.waveformPeaks) ?? placeholderWaveformPeaks(next.id))
  playbackError.value = null
  reportedId = null
  if (list) playlist = list
  if (startAtRatio !== undefined && Number.isFinite(startAtRatio))
    pendingSeek = { ratio: clampRatio(startAtRatio), thenPlay: true }
  circles.show(isCircle ? next.id : null)

  const source = (isCircle ? findCircle(next) : findVoice(next, mine)).catch(() => null)
  await nextTick() // by then the bubble has lent its place
  if (isCircle && turn === mine && circles.inBubbleFor.value === null) requestScrollToCurrent()
  const found = await source
  if (turn !== mine) return
  if (!found) return fail('load_failed')
  try {
    await outputOf(kind.value).start(found, rate.value)
  } catch {
    if (turn === mine) fail('play_failed')
  }
}

function fail(error: 'load_failed' | 'play_failed'): void {
  playing.value = loading.value = false
  playbackError.value = error
}

async function findCircle(circle: Message): Promise<PlayableSource | null> {
  const address = await resolveCircle(circle)
  return address ? { address, mimeType: '', senderName: circle.senderName } : null
}

async function findVoice(note: Message, mine: number): Promise<PlayableSource | null> {
  const media = await loadVoiceMedia(note)
  const address = media?.nativeFileUri ?? media?.webObjectUrl
  if (!media || !address) return null
  if (turn === mine) {
    objectUrl = media.webObjectUrl
    loading.value = hasNativeVoice() && !media.fromCache
  } else if (media.webObjectUrl && message.value?.id !== note.id) {
    // Started twice, a note has one recording in memory, and the second start still needs it.
    URL.revokeObjectURL(media.webObjectUrl)
  }
  return { address, mimeType: media.mimeType, senderName: note.senderName }
}

/** One's own note may be sent while it plays: it goes on as the message that the service has now. */
watch(
  () => message.value && sentCopyOf(message.value),
  (sent) => {
    if (!sent) return
    message.value = sent
    if (kind.value === 'circle') circles.show(sent.id)
  },
)

/** Nobody hears what was deleted: one message, or all of a chat. */
function forget(inConversation: number, messageId?: number): void {
  const isGone = (one: Message) =>
    one.conversationId === inConversation && (messageId === undefined || one.id === messageId)
  playlist = playlist.filter((one) => !isGone(one))
  if (message.value && isGone(message.value)) stop()
}

function pause(): void {
  outputs[kind.value]?.pause()
  playing.value = false
}

/** Something else is to be heard, or records: no window's player and no film of another one may sound beside it. */
function makeWay(): void {
  pause()
  ownSound.begin()()
}

function toggle(): void {
  if (loading.value) halt()
  else if (playing.value) pause()
  else if (hasLoaded.value) outputs[kind.value]?.resume()
  else if (message.value) void play(message.value, conversationId.value)
}

// Moving within the note

function seek(ratio: number, thenPlay = true): void {
  if (!message.value || !durationSec.value) return
  positionSec.value = clampRatio(ratio) * durationSec.value
  if (hasLoaded.value) outputs[kind.value]?.seek(positionSec.value, thenPlay)
  else pendingSeek = { ratio, thenPlay }
}

function beginScrub(): void {
  if (!message.value) return
  scrubbedFrom = { positionSec: positionSec.value, wasPlaying: playing.value }
  if (playing.value) pause()
}

function updateScrubPreview(ratio: number): void {
  positionSec.value = clampRatio(ratio) * durationSec.value
}

function commitScrub(ratio: number, thenPlay = true): void {
  const wasPlaying = scrubbedFrom?.wasPlaying ?? false
  scrubbedFrom = null
  seek(ratio, thenPlay || wasPlaying)
}

function cancelScrub(): void {
  if (!scrubbedFrom) return
  const { wasPlaying } = scrubbedFrom
  positionSec.value = scrubbedFrom.positionSec
  scrubbedFrom = null
  if (wasPlaying) outputs[kind.value]?.resume()
}

function cycleRate(): void {
  rate.value = rates[rates.indexOf(rate.value) + 1] ?? 1
  outputs[kind.value]?.setRate(rate.value)
  writeLocal(rateKey, String(rate.value))
}

/** Asks the open conversation to show the playing message. */
function requestScrollToCurrent(): void {
  if (!message.value || !conversationId.value) return
  const nonce = (scrollRequest.value?.nonce ?? 0) + 1
  scrollRequest.value = { conversationId: conversationId.value, messageId: message.value.id, nonce }
}

export const voicePlaybackStore = reactive({
  message,
  conversationId,
  kind,
  playing,
  loading,
  hasLoaded,
  progress,
  positionSec,
  durationSec,
  elapsedLabel: computed(() => formatPlaybackTime(positionSec.value)),
  durationLabel: computed(() => formatPlaybackTime(durationSec.value)),
  peaks,
  rate,
  playbackError,
  scrollRequest,
  /** The circle is shown in the floating player. */
  circlePipActive: circles.isFloating,
  /** The message whose bubble shows its circle */
  circleInBubbleFor: circles.inBubbleFor,
  isActiveMessage: (messageId: number): boolean => message.value?.id === messageId,
  isCircleMessage,
  play,
  pause: makeWay,
  toggle,
  stop,
  forget,
  seek,
  beginScrub,
  updateScrubPreview,
  commitScrub,
  cancelScrub,
  cycleRate,
  requestScrollToCurrent,
  setCircleSourceResolver: (resolver: typeof resolveCircle) => void (resolveCircle = resolver),
  registerCircleBubbleHost: circles.register,
  setCircleBubbleVisible: circles.setVisible,
  unregisterCircleBubbleHost: circles.unregister,
  setCirclePipHost: circles.setFloatingHost,
})

const ownSound = inOneWindow('parlivo-player')
watch(playing, (isOn, _before, onCleanup) => void (isOn && onCleanup(ownSound.begin())), { flush: 'sync' })
watch(
  () => isOnCall.value || ownSound.isElsewhere.value,
  (isOn) => isOn && (loading.value ? halt() : pause()),
  { flush: 'sync' },
)

watch(ownSound.isElsewhere, (isOn) => void (isOn && quietPage()()), { flush: 'sync' })

// Safari keeps the page for a way back, and silences it without a word.
globalThis.addEventListener?.('pagehide', pause)

onUserDataReset(stop)
