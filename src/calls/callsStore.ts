// The one call that the user can have at a time: it rings, connects, runs and ends.
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, toRefs, watch } from 'vue'
import { beginCall, ownCall } from '@/core/onCall'
import { quietPage } from '@/core/quietPage'
import { getSessionUserId } from '@/core/session/generation'
import { onSignOut } from '@/core/session/signOut'
import { messengerRealtime } from '@/data/realtime/client'
import type { CallSignal } from '@/data/realtime/protocol'
import { line, listOf, text } from '@/data/wireFields'
import { tellIncomingCall, type CallHandlers } from '@/runtime/callEvents'
import { createCallElsewhere } from './callElsewhere'
import { CallMediaRoom, mediaErrorText, type CallVideoTrack, type CameraFacing } from './CallMediaRoom'
import { fetchCallToken } from './callToken'
import { isRefusal } from './OwnDevice'

export type CallState = 'idle' | 'dialing' | 'incoming' | 'active' | 'ended'
export type CallMode = 'audio' | 'video'
export type CallMediaState = 'idle' | 'connecting' | 'connected' | 'failed'
export type CallEndReason =
  | 'completed'
  | 'cancelled'
  | 'declined'
  | 'declinedByMe'
  | 'missed'
  | 'busy'
  | 'timeout'
  | 'notAllowed'
  | 'micDenied'
  | 'error'

interface Call {
  direction: 'outgoing' | 'incoming' | 'none'
  mode: CallMode
  callId: string | null
  callerId: string | null
  calleeId: string | null
  /** Of the media room */
  roomName: string | null
  callerName: string | null
  calleeName: string | null
  participants: readonly string[]
  /** When the media connected, by the page's own clock: the device's may be set while its user talks. */
  startedAt: number | null
  endedReason: CallEndReason | null
  endedDurationMs: number | null
  micMuted: boolean
  /** Only matters in a video call */
  cameraOn: boolean
  /** It went off by itself, or never came on. */
  isCameraLost: boolean
  cameraFacing: CameraFacing
  mediaState: CallMediaState
  /** No screen shows it. */
  mediaError: string | null
  localVideoTrack: CallVideoTrack | null
  remoteVideoTracks: ReadonlyMap<string, CallVideoTrack>
}

const endedMs = 6000
/** The service ends a ring sooner. A device without a line does not hear of it, and would ring for ever. */
const longestRingMs = 60_000

const noCall = (): Call => ({
  direction: 'none',
  mode: 'audio',
  callId: null,
  callerId: null,
  calleeId: null,
  roomName: null,
  callerName: null,
  calleeName: null,
  participants: [],
  startedAt: null,
  endedReason: null,
  endedDurationMs: null,
  micMuted: false,
  cameraOn: true,
  isCameraLost: false,
  cameraFacing: 'user',
  mediaState: 'idle',
  mediaError: null,
  localVideoTrack: null,
  remoteVideoTracks: new Map(),
})

const peopleIn = ({ participants }: CallSignal): string[] =>
  listOf(participants).flatMap((id) => text(id) || [])

export const useCallsStore = defineStore('calls', () => {
  const stage = ref<CallState>('idle')
  const call = shallowReactive(noCall())
  /** What is still said about these comes too late. */
  const pastCallIds = new Set<string>()
  let endedTimer: ReturnType<typeof setTimeout> | undefined
  /** Changes with each call's media: the token of an earlier one lets nobody in any more. */
  let join: symbol | null = null

  const isLive = () => ['dialing', 'incoming', 'active'].includes(stage.value)
  watch(
    isLive,
    (isOn, _before, onCleanup) => {
      if (!isOn) return
      const ends = [beginCall(), quietPage()]
      onCleanup(() => ends.forEach((end) => end()))
    },
    { flush: 'sync' },
  )

  const isTalking = computed(() => stage.value === 'dialing' || stage.value === 'active')
  watch(isTalking, (isOn, _before, onCleanup) => void (isOn && onCleanup(ownCall.begin())), { flush: 'sync' })
  const elsewhere = createCallElsewhere()
  watch(ownCall.isElsewhere, (isOn) => void (isOn && stage.value === 'incoming' && reset()), {
    flush: 'sync',
  })
  /** Answered or declined in one window, a call rings in no other one, though its invitation may come there later. */
  const settled = new BroadcastChannel('parlivo-settled-call')
  settled.onmessage = ({ data }) => {
    pastCallIds.add(data)
    // Its end may have been heard of first.
    if (['incoming', 'ended'].includes(stage.value) && data === call.callId) reset()
  }

  // Media

  const room = new CallMediaRoom({
    onConnected() {
      call.mediaState = 'connected'
      call.startedAt ??= performance.now()
    },
    onReconnecting: () => void (call.mediaState = 'connecting'),
    onDisconnected: () => failMedia('disconnected'),
    onError: failMedia,
    onMicLost: () => void (call.micMuted = true),
    onCameraLost: () => void Object.assign(call, { cameraOn: false, isCameraLost: true }),
    onLocalVideo: (track) => void (call.localVideoTrack = track),
    onRemoteVideo(identity, track) {
      const tracks = new Map(call.remoteVideoTracks)
      if (track) tracks.set(identity, track)
      else tracks.delete(identity)
      call.remoteVideoTracks = tracks
      if (!track || call.mode === 'video') return
      // The other one has turned the camera on; that is no reason to show oneself.
      call.mode = 'video'
      call.cameraOn = false
    },
  })

  /** The other one may be in the room already, and would wait there for nobody. */
  function failMedia(error: unknown): void {
    call.mediaError = mediaErrorText(error)
    sayGoodbye()
    endCall(isRefusal(error) ? 'micDenied' : 'error')
  }

  async function connectMedia(): Promise<void> {
    if (call.mediaState !== 'idle' || !call.roomName) return
    const mine = (join = Symbol())
    call.mediaState = 'connecting'
    call.mediaError = null
    try {
      const { token, url } = await fetchCallToken(call.roomName)
      if (join !== mine) return
      if (!token || !url) throw new Error('пустой токен звонка')
      void room.connect(url, token, {
        micEnabled: !call.micMuted,
        cameraEnabled: call.mode === 'video' && call.cameraOn,
      })
    } catch (error) {
      if (join === mine) failMedia(error)
    }
  }

  function stopMedia(): void {
    join = null
    if (call.callId) pastCallIds.add(call.callId)
    void room.disconnect()
    call.mediaState = 'idle'
    call.localVideoTrack = call.startedAt = null
    call.remoteVideoTracks = new Map()
  }

  // From one stage to the next

  function clearCall(): void {
    clearTimeout(endedTimer)
    stopMedia()
    Object.assign(call, noCall())
  }

  function reset(): void {
    clearCall()
    stage.value = 'idle'
  }

  function activateCall(): void {
    stage.value = 'active'
    void connectMedia()
  }

  function endCall(reason: CallEndReason): void {
    if (!isLive()) return
    const duration = call.startedAt === null ? null : performance.now() - call.startedAt
    stopMedia()
    call.endedDurationMs = duration
    call.endedReason = reason
    stage.value = 'ended'
    endedTimer = setTimeout(reset, endedMs)
  }

  /** The other side hears it, too. */
  function sayGoodbye(): void {
    if (call.callId) messengerRealtime.sendCallHangUp(call.callId)
    else messengerRealtime.sendCallCancel()
  }

  function stopRinging(): void {
    if (stage.value === 'incoming') return endCall('missed')
    sayGoodbye()
    endCall('timeout')
  }
  watch(
    stage,
    (now, _before, onCleanup) => {
      if (now !== 'dialing' && now !== 'incoming') return
      const timer = setTimeout(stopRinging, longestRingMs)
      onCleanup(() => clearTimeout(timer))
    },
    { flush: 'sync' },
  )

  /** Whoever leaves the messenger leaves the call; a phone that only rings goes on ringing elsewhere. */
  function leave(): void {
    if (isTalking.value) sayGoodbye()
    reset()
  }
  onSignOut(leave)
  addEventListener('pagehide', () => {
    const ringing = stage.value === 'incoming' && call.callId
    leave()
    if (ringing) pastCallIds.delete(ringing) // it rings again if the page comes back in time
  })

  // What the service says

  const isPast = ({ call_id }: CallSignal) => call_id !== undefined && pastCallIds.has(call_id)
  /** Before the own call has its id, news of another one may still arrive. */
  function isAbout(signal: CallSignal): boolean {
    const { caller_id, callee_id } = signal
    if (isPast(signal)) return false
    const peer = call.direction === 'outgoing' ? call.calleeId : call.callerId
    return !caller_id || !callee_id || caller_id === peer || callee_id === peer
  }
  const matches = (signal: CallSignal): boolean =>
    signal.call_id && call.callId ? signal.call_id === call.callId : isAbout(signal)

  function adopt(signal: CallSignal): void {
    call.callId = signal.call_id || call.callId
    call.roomName = signal.room_name || call.roomName
    if (stage.value === 'active') void connectMedia() // it may have waited for the room's name
  }

  const on = (stages: CallState[], act: (signal: CallSignal) => void) => (signal: CallSignal) => {
    if (stages.includes(stage.value) && matches(signal)) act(signal)
  }

  /** Elsewhere the caller is told that the user is busy. If that device has died, they still wait when this is known. */
  function ringLater(signal: CallSignal): void {
    const latest = Date.now() + longestRingMs
    const ring = () => void (Date.now() < latest && handlers.onCallInvite(signal))
    watch(elsewhere.isElsewhere, ring, { once: true })
    void elsewhere.lookAgain()
  }

  const handlers: CallHandlers = {
    onCallInvite(signal) {
      const { call_id: id, caller_id: callerId, callee_id: calleeId } = signal
      const ownId = getSessionUserId()
      if (!ownId) return // signed out: the connection closes in a moment
      if (callerId === ownId || (call.direction === 'outgoing' && calleeId !== ownId)) {
        if (call.direction !== 'outgoing' || !isLive() || !isAbout(signal)) return
        const people = peopleIn(signal)
        if (people.length) call.participants = people
        return adopt(signal)
      }
      if (isPast(signal) || (id && id === call.callId)) return
      if (isLive()) {
        if (id) messengerRealtime.sendCallReject(id, 'busy')
        return
      }
      if (elsewhere.isElsewhere.value) return ringLater(signal)
      clearCall()
      const people = peopleIn(signal)
      Object.assign(call, {
        direction: 'incoming',
        mode: signal.type === 'video' ? 'video' : 'audio',
        callId: id ?? null,
        callerId: callerId ?? null,
        calleeId: calleeId ?? null,
        roomName: signal.room_name || null,
        callerName: line(signal.caller_name) || null,
        participants: people.length ? people : callerId ? [callerId] : [],
      } satisfies Partial<Call>)
      stage.value = 'incoming'
      tellIncomingCall()
    },
    onCallRinging(signal) {
      if (stage.value === 'dialing' && isAbout(signal)) adopt(signal)
    },
    onCallAccepted(signal) {
      const isOwn = isLive() && matches(signal)
      if (!isOwn || stage.value === 'incoming') {
        // Another device of the user has answered. This one must not listen in, nor throw it out of the room.
        if (!isPast(signal)) elsewhere.begin(signal.call_id ?? call.callId)
        if (isOwn) reset()
      } else if (stage.value === 'dialing') {
        adopt(signal)
        activateCall()
      } else if (call.mediaState === 'idle') adopt(signal)
    },
    onCallRejected: on(['dialing'], () => endCall('declined')),
    onCallHangUp(signal) {
      if (isLive() && matches(signal)) endCall(stage.value === 'active' ? 'completed' : 'cancelled')
      if (signal.call_id) pastCallIds.add(signal.call_id)
      elsewhere.end(signal.call_id)
    },
    onCallTimeout: on(['dialing'], () => endCall('timeout')),
    onCallBusy: on(['dialing'], () => endCall('busy')),
    onCallError: on(['dialing', 'incoming', 'active'], ({ reason }) => {
      if (isTalking.value && call.callId) sayGoodbye()
      endCall(reason === 'not_allowed' ? 'notAllowed' : 'error')
    }),
    onParticipantJoined: on(['active'], ({ user_id: id }) => {
      if (id && !call.participants.includes(id)) call.participants = [...call.participants, id]
    }),
    onParticipantLeft: on(['active'], ({ user_id: id }) => {
      call.participants = call.participants.filter((one) => one !== id)
    }),
  }

  return {
    stage,
    ...toRefs(call),
    isTalking,
    /** The user talks in another window, or on another device. */
    isElsewhere: elsewhere.isElsewhere,
    isRefused: elsewhere.isRefused,
    remoteVideoTrack: computed(() => call.remoteVideoTracks.values().next().value ?? null),
    ...handlers,

    startCall(calleeId: string, mode: CallMode = 'audio', calleeName?: string | null): void {
      if (stage.value !== 'idle' || !calleeId || elsewhere.isRefused()) return
      clearCall()
      Object.assign(call, { direction: 'outgoing', mode, calleeId, calleeName: calleeName?.trim() || null })
      stage.value = 'dialing'
      messengerRealtime.sendCallInvite(calleeId, mode)
    },
    cancelCall(): void {
      if (stage.value !== 'dialing') return
      sayGoodbye()
      reset()
    },
    acceptCall(mode?: CallMode): void {
      if (stage.value !== 'incoming' || !call.callId) return
      if (mode) call.mode = mode
      settled.postMessage(call.callId)
      messengerRealtime.sendCallAccept(call.callId)
      activateCall()
    },
    rejectCall(): void {
      if (stage.value !== 'incoming') return
      settled.postMessage(call.callId)
      if (call.callId) messengerRealtime.sendCallReject(call.callId, 'declined')
      endCall('declinedByMe')
    },
    hangUp(): void {
      if (stage.value !== 'active') return
      sayGoodbye()
      endCall('completed')
    },

    toggleMic(): void {
      call.micMuted = !call.micMuted
      void room.setMicEnabled(!call.micMuted)
    },
    toggleCamera(): void {
      call.cameraOn = !call.cameraOn
      call.isCameraLost = false
      void room.setCameraEnabled(call.mode === 'video' && call.cameraOn)
    },
    async switchCamera(): Promise<void> {
      const facing = await room.switchCamera()
      if (facing) call.cameraFacing = facing
    },
    /** An audio call becomes a video call. */
    enableVideo(): void {
      if (stage.value !== 'active' || call.mode !== 'audio') return
      call.mode = 'video'
      call.cameraOn = true
      void room.setCameraEnabled(true)
    },

    dismissEnded: reset,
    reset,
  }
})
