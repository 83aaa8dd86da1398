// The way into the voice channels of the community on screen: which of them is open, and whose screen is watched.
import { computed, nextTick, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import CommunityVoiceFloatingOverlay from '@/calls/voice/CommunityVoiceFloatingOverlay.vue'
import { useCommunityVoiceStore } from '@/calls/voice/communityVoiceStore'
import type { VoicePerson } from '@/calls/voice/voicePerson'
import { getInitials } from '@/core/ui/avatar'
import { t } from '@/core/i18n'
import { currentUser } from '@/core/session/useAuth'
import { fillShell } from '@/core/shell/shellParts'
import { toast } from '@/core/ui/toast'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { useCommunitiesStore } from './communitiesStore'
import type { CommunityChannel } from './records'
import { voiceMemberName } from './voiceNames'

export type PanelVoice = ReturnType<typeof useCommunityPanelVoice>

export function useCommunityPanelVoice(communityId: Readonly<Ref<string>>) {
  const voice = useCommunityVoiceStore()
  const store = useCommunitiesStore()
  let isGone = false
  fillShell({ voiceRoom: voice, voiceBar: CommunityVoiceFloatingOverlay }) // nobody gets into a room without having been here

  // Who is where

  const channelIds = computed(() =>
    store
      .sections(communityId.value)
      .flatMap(({ channels }) => channels)
      .filter(({ type }) => type === 'voice')
      .map(({ id }) => id),
  )
  const unsubscribe = (ids: readonly string[]) =>
    ids.filter((id) => id !== voice.activeChannelId).forEach(voice.unsubscribeChannel)
  watch(
    channelIds,
    (ids, before = []) => {
      unsubscribe(before.filter((id) => !ids.includes(id)))
      ids.forEach(voice.subscribeChannel)
    },
    { immediate: true },
  )

  // The open channel

  /** Its sheet is open or, when the user is in it, its room. */
  const sheetChannel = shallowRef<CommunityChannel | null>(null)
  const isInside = computed(
    () => sheetChannel.value !== null && sheetChannel.value.id === voice.activeChannelId,
  )
  let opener: Element | null = null
  /** The way back into the room, once it is closed */
  const barButton = shallowRef<HTMLElement | null>(null)
  function openSheet(channel: CommunityChannel | null): void {
    opener = document.activeElement
    sheetChannel.value = channel
  }
  /** What takes the sheet's place has no memory of what was there before. */
  watch(sheetChannel, async (channel) => {
    if (channel) return
    await nextTick()
    const isFree = !document.activeElement || document.activeElement === document.body
    // The bar of the other pages, which leads here, is gone by now.
    const target = opener?.isConnected && opener !== document.body ? opener : barButton.value
    if (isFree && target instanceof HTMLElement) target.focus({ preventScroll: true })
    opener = null
  })
  // At once: the room of the next community may be asked for in the same moment.
  watch(communityId, () => (sheetChannel.value = null), { flush: 'sync' })
  watch(channelIds, (ids, before) => {
    const id = sheetChannel.value?.id
    if (!id || ids.includes(id) || !before.includes(id)) return
    sheetChannel.value = null // it was deleted
    toast(t('messenger.communities.voiceUnavailable'))
  })
  watch(isInside, (isOn) => isOn && void voice.refreshAudioDevices())

  // The bar on other pages leads to the room, as soon as its community is on screen.
  watch(
    () => [voice.voiceScreenOpenRequest, channelIds.value, voice.activeChannelId] as const,
    ([request, ids, activeId]) => {
      const channel = store.channelById(activeId)
      if (!request || !channel || !ids.includes(channel.id)) return
      voice.consumeVoiceScreenOpenRequest(request)
      openSheet(channel)
    },
    { immediate: true },
  )

  const people = computed((): VoicePerson[] => {
    const listed = voice.participantsByChannel.get(sheetChannel.value?.id ?? '') ?? []
    const ownId = currentUser.value?.id ?? ''
    const own = { userId: ownId, isMuted: voice.muted, isStreaming: voice.screenShareEnabled }
    const others = listed.filter(({ userId }) => userId !== ownId)
    return (isInside.value && ownId ? [own, ...others] : listed).map((one) => {
      const { userId } = one
      const isSelf = isInside.value && userId === ownId
      const name = isSelf ? t('messenger.communities.voiceYou') : voiceMemberName(communityId.value, userId)
      return {
        userId,
        name,
        initials: getInitials(isSelf ? (currentUser.value?.name ?? name) : name),
        muted: one.isMuted,
        isStreaming: one.isStreaming,
        isSelf,
        videoTrack: (isSelf ? voice.localCameraTrack : voice.remoteCameraTracks.get(userId)) ?? null,
      }
    })
  })
  const profiles = usePeerProfilesStore()
  watch(
    () => people.value.map(({ userId }) => userId).join(),
    (ids) => ids && void profiles.ensure(ids.split(',')),
  )

  /** Answers whether the user is in. If not, the store has said why. */
  async function join({ id, name, community_id }: CommunityChannel, isMuted?: boolean): Promise<boolean> {
    if (voice.connecting) return false
    await voice.connect(id, name, community_id, isMuted)
    if (voice.activeChannelId !== id) return false
    if (!voice.callNotificationsEnabled) toast(t('messenger.communities.voiceNotificationPermissionHint'))
    return true
  }

  // Somebody's screen

  const watchRequest = shallowRef<{ channel: CommunityChannel; userId: string } | null>(null)
  const streamWatching = ref(false)
  /** The user has come only to watch, and leaves after it. */
  let autoJoinedForStream = false

  function askToWatch(channel: CommunityChannel, userId: string): void {
    void profiles.ensure([userId])
    watchRequest.value = { channel, userId }
  }
  const isShown = ({ channel, userId }: { channel: CommunityChannel; userId: string }) =>
    voice.participantsByChannel.get(channel.id)?.some((one) => one.userId === userId && one.isStreaming)
  watch(
    () => watchRequest.value && !isShown(watchRequest.value),
    (isOver) => isOver && (watchRequest.value = null),
  )
  function startWatching(userId: string): void {
    streamWatching.value = true
    voice.setStreamWatching(true, userId)
  }
  async function watchStream(): Promise<void> {
    const request = watchRequest.value
    watchRequest.value = null
    if (!request || voice.connecting) return
    const wasOutside = voice.activeChannelId === null
    if (voice.activeChannelId !== request.channel.id) {
      // Nothing on somebody's screen says that the watcher is heard.
      if (!(await join(request.channel, true)) || isGone) return
      autoJoinedForStream = wasOutside
    }
    startWatching(request.userId)
  }
  function stopWatching(): void {
    streamWatching.value = false
    voice.setStreamWatching(false)
  }
  function closeStream(): void {
    stopWatching()
    if (autoJoinedForStream) void voice.disconnect()
    autoJoinedForStream = false
  }
  function endWatching(): void {
    if (streamWatching.value) stopWatching()
    autoJoinedForStream = false
  }
  watch(
    () => voice.screenShareEndedRevision,
    () => voice.remoteScreenShare ?? endWatching(),
  )
  watch(
    () => voice.activeChannelId,
    (id) => id ?? endWatching(),
  )

  onScopeDispose(() => {
    isGone = true
    if (streamWatching.value) voice.setStreamWatching(false)
    unsubscribe(channelIds.value)
  })

  return {
    sheetChannel,
    barButton,
    isInside,
    people,
    openSheet,
    closeSheet: () => (sheetChannel.value = null),
    join,
    watchRequest,
    askToWatch,
    watchStream,
    streamWatching,
    startWatching,
    closeStream,
  }
}
