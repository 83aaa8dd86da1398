// Screens in a voice room: the own one, which the phone's app shows, and those of others, of which one is watched.
import type { RemoteTrackPublication, Room } from 'livekit-client'
import { ref, shallowRef } from 'vue'
import { listenTo } from '@/core/platform/listener'
import { NativeScreenShare, type ScreenShareLabels } from '@/core/platform/nativeScreenShare'
import { getStoredUserId } from '@/core/session/tokenStore'
import type { CallVideoTrack } from '../CallMediaRoom'
import { fetchCallToken } from '../callToken'
import { ownerOf, screenOf } from './voiceRoster'

export interface RemoteScreenShare {
  userId: string
  trackSid: string
  track: CallVideoTrack
}

export function createOwnScreenShare(channel: () => { id: string; name: string } | null) {
  const screenShareEnabled = ref(false)
  const screenShareLoading = ref(false)
  /** Of the switch under way; a later one, the end of the room and the phone itself take its place. */
  let turn = 0

  function forget(): void {
    turn += 1
    screenShareEnabled.value = screenShareLoading.value = false
  }
  listenTo(() => NativeScreenShare.addListener('stopped', forget))

  async function start(labels: ScreenShareLabels, isCurrent: () => boolean): Promise<void> {
    const { id, name } = channel()!
    const userId = await getStoredUserId()
    if (!isCurrent()) return
    if (!userId) throw new Error('Не удалось определить пользователя для демонстрации экрана')
    const grant = await fetchCallToken(id, {
      identity: screenOf(userId),
      name: `${name} (screen)`,
      sources: ['screen_share'],
    })
    if (!isCurrent()) return
    await NativeScreenShare.start({ ...grant, labels })
    if (isCurrent()) screenShareEnabled.value = true
    else await NativeScreenShare.stop().catch(() => {})
  }

  async function stop(isCurrent: () => boolean): Promise<void> {
    await NativeScreenShare.stop()
    if (isCurrent()) screenShareEnabled.value = false
  }

  return {
    screenShareEnabled,
    screenShareLoading,
    /** Fails when the screen cannot be shown. */
    async toggleScreenShare(labels: ScreenShareLabels): Promise<void> {
      const channelId = channel()?.id
      if (!channelId || screenShareLoading.value) return
      const mine = (turn += 1)
      const isCurrent = () => turn === mine && channel()?.id === channelId
      screenShareLoading.value = true
      try {
        await (screenShareEnabled.value ? stop(isCurrent) : start(labels, isCurrent))
      } catch (error) {
        if (isCurrent()) throw error
      } finally {
        if (turn === mine) screenShareLoading.value = false
      }
    },
    async endScreenShare(): Promise<void> {
      forget()
      await NativeScreenShare.stop().catch(() => {})
    },
  }
}

/** Asked for once, not at every look */
function subscribe(publication: RemoteTrackPublication, on: boolean): void {
  if (publication.isDesired !== on) publication.setSubscribed(on)
}

const isOfScreen = ({ source }: RemoteTrackPublication) => String(source).startsWith('screen_share')

/** The screens that others show. Only the watched one is sent to this device. */
export function createShownScreens() {
  const remoteScreenShare = shallowRef<RemoteScreenShare | null>(null)
  const screenShareEndedRevision = ref(0)
  let isWatching = false
  let wanted: string | null = null
  let hadAny = false

  function sharesIn(room: Room): Map<string, RemoteTrackPublication[]> {
    const own = room.localParticipant.identity
    const shares = new Map<string, RemoteTrackPublication[]>()
    for (const { identity, trackPublications } of room.remoteParticipants.values()) {
      const userId = ownerOf(identity)
      const publications = [...trackPublications.values()].filter(isOfScreen)
      if (userId === own) for (const publication of publications) subscribe(publication, false)
      else if (publications.length) shares.set(userId, [...(shares.get(userId) ?? []), ...publications])
    }
    return shares
  }

  function look(room: Room): void {
    const shares = sharesIn(room)
    const watched = isWatching ? (wanted && shares.has(wanted) ? wanted : [...shares.keys()][0]) : undefined
    for (const [userId, publications] of shares)
      for (const publication of publications) subscribe(publication, userId === watched)

    const picture =
      watched && shares.get(watched)!.find(({ kind, track }) => track && String(kind) === 'video')
    if (!picture) remoteScreenShare.value = null
    else if (remoteScreenShare.value?.track !== picture.track)
      remoteScreenShare.value = { userId: watched, trackSid: picture.trackSid, track: picture.track! }

    if (hadAny && !shares.size) screenShareEndedRevision.value += 1
    hadAny = shares.size > 0
  }

  return {
    remoteScreenShare,
    screenShareEndedRevision,
    isWatching: () => isWatching,
    /** Brings everything up to date with the room, which tells of every change. */
    look,
    /** The screen of this person or, when they show none any more, of another one */
    watch(on: boolean, userId?: string): void {
      isWatching = on
      wanted = userId ?? null
      if (!on) remoteScreenShare.value = null
    },
    forget(): void {
      isWatching = hadAny = false
      remoteScreenShare.value = wanted = null
    },
  }
}
