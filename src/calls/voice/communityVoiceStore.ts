// The voice channel that the user is in: joining and leaving it, and what they say, hear and show there.
import type { Room, TrackPublication } from 'livekit-client'
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef, toRaw, watch } from 'vue'
import { t } from '@/core/i18n'
import { beginCall, ownVoiceRoom } from '@/core/onCall'
import { platform } from '@/core/platform/device'
import { listenTo } from '@/core/platform/listener'
import type { ScreenShareLabels } from '@/core/platform/nativeScreenShare'
import { mayNotify } from '@/core/platform/push'
import { VoiceCall } from '@/core/platform/voiceCall'
import { getSessionUserId } from '@/core/session/generation'
import { onSignOut } from '@/core/session/signOut'
import { toast } from '@/core/ui/toast'
import { onUserDataReset } from '@/core/userDataReset'
import { messengerRealtime } from '@/data/realtime/client'
import { loadRoomClient, soundWithTap, type CallVideoTrack } from '../CallMediaRoom'
import { useCallsStore } from '../callsStore'
import { fetchCallToken } from '../callToken'
import { isRefusal, OwnDevice } from '../OwnDevice'
import { createVoiceSounds } from './voiceAudio'
import { createVoiceDevices } from './voiceDevices'
import { voiceNotificationLabels } from './voiceLabels'
import { createVoiceRoster, isScreen, ownerOf } from './voiceRoster'
import { createOwnScreenShare, createShownScreens } from './voiceScreenShare'

/** From the tap on "join" to leaving. What is finished for another one than the present one counts for nothing. */
interface Stay {
  channelId: string
  /** From its making on; `isInside` when it has let the user in */
  room: Room | null
  isInside: boolean
  microphone: OwnDevice
  camera: OwnDevice
  ends: (() => void)[]
}

const ignore = () => {}
/** Reasons that the room client gives */
const left = { byUser: 1, onOtherDevice: 2 }
const nameless = 'Голосовой канал'
const noMicrophone = 'Не удалось переключить микрофон'

function joinErrorText(error: unknown): string {
  if (isRefusal(error)) return t('messenger.conversation.composer.voiceMicDenied')
  return (error instanceof Error && error.message) || 'Не удалось подключиться к голосовому каналу'
}

const isCamera = ({ source }: TrackPublication) => String(source) === 'camera'

/** Only who reads an entry that has changed is drawn again. */
function replaceEntries<Key, Value>(map: Map<Key, Value>, next: ReadonlyMap<Key, Value>): void {
  for (const key of [...toRaw(map).keys()]) if (!next.has(key)) map.delete(key)
  for (const [key, value] of next) if (toRaw(map).get(key) !== value) map.set(key, value)
}

export const useCommunityVoiceStore = defineStore('community-voice', () => {
  let stay: Stay | null = null

  const activeChannelId = ref<string | null>(null)
  const activeCommunityId = ref<string | null>(null)
  const callChannelName = ref(nameless)
  const connectingChannelId = ref<string | null>(null)
  /** The line is lost, and looked for. */
  const reconnecting = ref(false)
  const error = ref<string | null>(null)
  const callNotificationsEnabled = ref(true)
  const muted = ref(false)
  /** Said of the microphone itself, which is off without a sound, too */
  let isSilent = false
  const deafened = ref(false)
  const shareAudioMuted = ref(false)
  const cameraLoading = ref(false)
  const localCameraTrack = shallowRef<CallVideoTrack | null>(null)
  const remoteCameraTracks = shallowReactive(new Map<string, CallVideoTrack>())
  /** Changes several times a second while people talk: only their tiles may read it. */
  const speakingUserIds = shallowReactive(new Set<string>())
  const voiceScreenOpenRequest = ref(0)

  /** Wherever the user is meanwhile: the bar with the buttons is on every page. */
  function fail(text: string): void {
    error.value = text
    toast(text)
  }

  const roster = createVoiceRoster()
  const { participantsByChannel, setVoiceParticipants } = roster
  const devices = createVoiceDevices(() => stay?.room ?? null, fail)
  const screens = createShownScreens()
  const sounds = createVoiceSounds({
    all: () => deafened.value,
    screens: () => shareAudioMuted.value || !screens.isWatching(),
  })
  const ownScreen = createOwnScreenShare(() =>
    activeChannelId.value ? { id: activeChannelId.value, name: callChannelName.value } : null,
  )

  // What the room tells

  /** Everything that is shown of the room is read from it anew, at most once for all that it tells at a time. */
  function lookAround(here: Stay): void {
    const { room } = here
    // One that is being found again looks empty meanwhile.
    if (stay !== here || !here.isInside || !room || String(room.state) !== 'connected') return
    const others = [...room.remoteParticipants.values()].filter(({ identity }) => !isScreen(identity))
    if (activeChannelId.value) {
      const own = getSessionUserId()
      const present = new Set([...(own ? [own] : []), ...others.map(({ identity }) => identity)])
      // Those who are known keep their places: the service counts them in another order.
      const known = (participantsByChannel.get(here.channelId) ?? []).map(({ userId }) => userId)
      setVoiceParticipants(here.channelId, [...known.filter((id) => present.has(id)), ...present])
    }
    replaceEntries(
      remoteCameraTracks,
      new Map(
        others.flatMap(({ identity, trackPublications }) => {
          const camera = [...trackPublications.values()].find(isCamera)
          return camera?.track && !camera.isMuted ? [[identity, camera.track]] : []
        }),
      ),
    )
    screens.look(room)
    sounds.settle()
  }

  function listenToRoom(here: Stay, room: Room): void {
    let isDue = false
    const look = () => {
      if (isDue) return
      isDue = true
      queueMicrotask(() => {
        isDue = false
        lookAround(here)
      })
    }
    const loseLine = () => {
      reconnecting.value = true
      speakingUserIds.clear()
    }
    soundWithTap(room)
    room
      .on('participantConnected', look)
      .on('participantDisconnected', look)
      .on('trackPublished', look)
      .on('trackUnpublished', look)
      .on('trackUnmuted', look)
      .on('trackMuted', (publication, { isLocal }) => {
        if (!isLocal) return look()
        // Unplugged, forbidden, or taken by another app
        if (!isCamera(publication)) return void (here.microphone.isWanted && setMuted(true))
        showOwnCamera(here)
        if (here.camera.isWanted) fail(t('messenger.communities.voiceCameraFailed'))
        here.camera.isWanted = false
      })
      .on('trackSubscribed', (track, { source }, { identity }) => {
        if (String(track.kind) === 'audio')
          sounds.play(
            track as Parameters<typeof sounds.play>[0],
            here.channelId,
            ownerOf(identity),
            String(source) === 'screen_share_audio',
          )
        look()
      })
      .on('trackUnsubscribed', (track) => {
        sounds.stop(track as Parameters<typeof sounds.stop>[0])
        look()
      })
      .on('activeSpeakersChanged', (speakers) => {
        const now = new Set(speakers.map(({ identity }) => identity).filter((one) => !isScreen(one)))
        for (const id of [...toRaw(speakingUserIds)]) if (!now.has(id)) speakingUserIds.delete(id)
        for (const id of now) speakingUserIds.add(id)
      })
      .on('signalReconnecting', loseLine)
      .on('reconnecting', loseLine)
      .on('reconnected', () => {
        reconnecting.value = false
        look()
        tellStatus() // to the others it was somebody who left and somebody who came
      })
      .on('disconnected', (reason) => {
        if (stay !== here || !here.isInside) return // joining says itself why it failed
        const isElsewhere = reason === left.onOtherDevice
        const isLost = reason !== left.byUser && !isElsewhere
        void leave(isElsewhere)
        if (isLost) fail(t('messenger.communities.voiceUnavailable'))
      })
  }

  // What others and the phone are told

  /** The others hear of it by event. */
  function tellStatus(): void {
    const channelId = activeChannelId.value
    if (!channelId) return
    messengerRealtime.sendVoiceStatus(channelId, muted.value, deafened.value)
    const flags = { muted: muted.value, deafened: deafened.value }
    roster.setFlags(channelId, getSessionUserId() ?? '', flags)
  }
  messengerRealtime.onConnectionOpen(tellStatus) // what was said before is lost
  const notification = () => ({
    channelName: callChannelName.value,
    muted: muted.value,
    deafened: deafened.value,
    labels: voiceNotificationLabels(),
  })
  const updateNotification = () => void VoiceCall.update(notification()).catch(ignore)

  async function canShowNotification(): Promise<boolean> {
    if (platform() !== 'android') return true
    const { channelTitle, channelDescription } = notification().labels
    try {
      if (!(await mayNotify())) return false
      return (await VoiceCall.checkNotificationAccess({ channelTitle, channelDescription })).enabled
    } catch {
      return false
    }
  }

  // Joining and leaving

  /** Never fails: `error` tells what went wrong. Leaving at any moment of it leaves nothing behind. */
  async function connect(
    channelId: string,
    channelName?: string,
    communityId?: string,
    isMuted = muted.value,
  ): Promise<void> {
    if (stay?.channelId === channelId || calls.isTalking || calls.isRefused()) return
    void disconnect()
    isSilent = muted.value = isMuted
    activeCommunityId.value = communityId ?? null
    callChannelName.value = channelName || nameless
    connectingChannelId.value = channelId
    error.value = null
    const here: Stay = {
      channelId,
      room: null,
      isInside: false,
      microphone: new OwnDevice('audio', !isMuted),
      camera: new OwnDevice('video', false),
      ends: [beginCall(), ownVoiceRoom.begin()],
    }
    stay = here
    roster.listen()
    try {
      await enter(here)
    } catch (failure) {
      if (stay !== here) return
      void leave()
      fail(joinErrorText(failure))
    }
  }

  async function enter(here: Stay): Promise<void> {
    const isOver = () => stay !== here
    const mayShow = await canShowNotification()
    if (isOver()) return
    callNotificationsEnabled.value = mayShow
    void VoiceCall.start(notification()).catch(ignore)
    const [{ Room }, { url, token }] = await Promise.all([loadRoomClient(), fetchCallToken(here.channelId)])
    if (isOver()) return
    const room = new Room({
      disconnectOnPageLeave: false, // it would also leave for a mail link
      adaptiveStream: false,
      dynacast: true,
      webAudioMix: true,
      audioCaptureDefaults: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
      videoCaptureDefaults: { facingMode: 'user' },
    })
    here.room = room
    listenToRoom(here, room)
    await room.connect(url, token)
    if (isOver()) return
    here.isInside = true
    lookAround(here)
    room.startAudio().catch(ignore)
    await here.microphone.joined(room)
    if (isOver()) return
    void here.camera.joined(room)
    activeChannelId.value = here.channelId
    connectingChannelId.value = null
    lookAround(here)
    tellStatus()
    updateNotification()
    void devices.setVoiceMode(true).then(() => {
      if (!isOver()) void devices.refreshAudioDevices()
    })
  }

  /** The devices are off when this returns; the rest may take its time. */
  async function leave(isElsewhere = false): Promise<void> {
    const here = stay
    if (!here) return
    stay = null
    here.microphone.end()
    here.camera.end()
    sounds.stopAll()
    here.ends.forEach((end) => end())
    if (activeChannelId.value && !isElsewhere) sayGoodbye(activeChannelId.value)
    for (const state of [activeChannelId, activeCommunityId, connectingChannelId]) state.value = null
    for (const state of [muted, deafened, cameraLoading, reconnecting]) state.value = false
    isSilent = false
    localCameraTrack.value = null
    remoteCameraTracks.clear()
    speakingUserIds.clear()
    screens.forget()
    void devices.setVoiceMode(false)
    // All at once: the phone does them in this order, and a next room may begin meanwhile.
    here.room?.removeAllListeners()
    await Promise.all([
      here.room?.disconnect().catch(ignore),
      ownScreen.endScreenShare(),
      VoiceCall.stop().catch(ignore),
    ])
  }
  const disconnect = () => leave()

  function sayGoodbye(channelId: string): void {
    messengerRealtime.sendVoiceStatus(channelId, true, false)
    const own = getSessionUserId()
    const people = participantsByChannel.get(channelId) ?? []
    const others = people.map(({ userId }) => userId).filter((userId) => userId !== own)
    if (others.length < people.length) setVoiceParticipants(channelId, others)
  }

  // One microphone, one sound: a call ends the stay in a voice room, one that only rings does not.
  const calls = useCallsStore()
  const isCalled = () => calls.isTalking || calls.isElsewhere
  watch(isCalled, (isOn) => void (isOn && disconnect()), { flush: 'sync' })
  watch(ownVoiceRoom.isElsewhere, (isOn) => void (isOn && leave(true)), { flush: 'sync' })
  onSignOut(() => void disconnect())
  addEventListener('pagehide', () => void disconnect())

  // Speaking and hearing

  /** Also while joining: the microphone comes on as it is wanted then. */
  async function switchMicrophone(before: boolean): Promise<boolean> {
    const here = stay
    const wish = muted.value
    try {
      await here?.microphone.want(!wish)
      return true
    } catch {
      if (stay !== here || muted.value !== wish) return true
      muted.value = before
      void here?.microphone.want(!before).catch(ignore)
      fail(noMicrophone)
      return false
    }
  }

  /** The phone's notification shows by itself what was tapped there. */
  async function setMuted(value: boolean, tellsPhone = true): Promise<void> {
    const here = stay
    const before = muted.value
    isSilent = muted.value = value
    const hasWorked = await switchMicrophone(before)
    if (stay !== here || !activeChannelId.value) return
    tellStatus()
    if (tellsPhone || !hasWorked) updateNotification()
  }

  /** Whoever hears nothing says nothing; whoever listens again speaks again, unless they had been silent before. */
  async function setDeafened(value: boolean, tellsPhone = true): Promise<void> {
    const wasSilent = isSilent
    deafened.value = value
    sounds.settle()
    const change = setMuted(value || wasSilent, tellsPhone || wasSilent)
    isSilent = wasSilent
    await change
  }

  listenTo(() =>
    VoiceCall.addListener('controlAction', (control) => {
      if (control.action.endsWith('TOGGLE_MUTE')) void setMuted(control.muted, false)
      if (control.action.endsWith('TOGGLE_DEAFEN')) void setDeafened(control.deafened, false)
      if (control.action.endsWith('HANGUP')) void disconnect()
    }),
  )

  // The camera

  function showOwnCamera(here: Stay): void {
    if (stay === here) localCameraTrack.value = here.camera.live
  }

  /** Fails when there is no picture. */
  async function toggleCamera(): Promise<void> {
    const here = stay
    if (!here?.isInside || cameraLoading.value) return
    const on = !localCameraTrack.value
    cameraLoading.value = true
    try {
      await here.camera.want(on)
      if (stay === here && on && !here.camera.live) throw new Error('Не удалось включить фронтальную камеру')
    } catch (failure) {
      here.camera.isWanted = false
      if (stay === here) throw failure
    } finally {
      showOwnCamera(here)
      if (stay === here) cameraLoading.value = false
    }
  }

  onUserDataReset(() => {
    void disconnect()
    roster.forget()
    error.value = null
    for (const state of [muted, deafened]) state.value = false
  })

  return {
    participantsByChannel,
    subscribeChannel: roster.subscribeChannel,
    unsubscribeChannel: roster.unsubscribeChannel,
    activeChannelId,
    activeCommunityId,
    activeParticipants: computed(() => participantsByChannel.get(activeChannelId.value ?? '') ?? []),
    callChannelName,
    connecting: computed(() => connectingChannelId.value !== null),
    connectingChannelId,
    reconnecting,
    error,
    callNotificationsEnabled,
    connect,
    disconnect,

    muted,
    deafened,
    speakingUserIds,
    toggleMute: () => setMuted(!muted.value),
    toggleDeafen: () => setDeafened(!deafened.value),
    ...devices,

    cameraEnabled: computed(() => localCameraTrack.value !== null),
    cameraLoading,
    localCameraTrack,
    remoteCameraTracks,
    toggleCamera,

    screenShareEnabled: ownScreen.screenShareEnabled,
    screenShareLoading: ownScreen.screenShareLoading,
    toggleScreenShare: (texts: ScreenShareLabels) => ownScreen.toggleScreenShare(texts),
    remoteScreenShare: screens.remoteScreenShare,
    screenShareEndedRevision: screens.screenShareEndedRevision,
    shareAudioMuted,
    /** Of this person, when several show theirs */
    setStreamWatching(on: boolean, userId?: string): void {
      screens.watch(on, userId)
      if (stay) lookAround(stay)
    },
    toggleShareAudio(): void {
      shareAudioMuted.value = !shareAudioMuted.value
      sounds.settle()
    },

    voiceScreenOpenRequest,
    requestVoiceScreenOpen: () => void (voiceScreenOpenRequest.value += 1),
    consumeVoiceScreenOpenRequest(request: number): void {
      if (voiceScreenOpenRequest.value === request) voiceScreenOpenRequest.value = 0
    },
  }
})
