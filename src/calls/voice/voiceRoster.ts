// Who is in the voice channels that somebody looks at, and in the one that the user is in.
import { shallowReactive } from 'vue'
import { messengerRealtime } from '@/data/realtime/client'
import type { VoiceStatus } from '@/data/realtime/protocol'

export interface VoiceParticipant {
  userId: string
  isMuted: boolean
  isDeafened: boolean
  isStreaming: boolean
}

/** A phone shows its screen as a participant of its own, beside the one whose it is. */
const screenSuffix = '-screen'
export const screenOf = (userId: string): string => userId + screenSuffix
export const isScreen = (identity: string): boolean => identity.endsWith(screenSuffix)
/**
 * Both `u1` and `u1-screen` give `u1`, so callers may pass either identity.
 */
export const ownerOf = (identity: string): string =>
  isScreen(identity) ? identity.slice(0, -screenSuffix.length) : identity

type Flags = Pick<VoiceStatus, 'muted' | 'deafened'>

/**
 * Realtime events and direct calls both end in `setVoiceParticipants`, which replaces a channel's
 * whole list. The map is only shallowly reactive, so changing a participant in place would notify
 * nobody.
 */
export function createVoiceRoster() {
  const participantsByChannel = shallowReactive(new Map<string, readonly VoiceParticipant[]>())
  const subscribed = new Set<string>()
  let stopListening: (() => void) | null = null

  const participantsOf = (channelId: string) => participantsByChannel.get(channelId) ?? []

  /** What is not told about somebody stays as it was. */
  function setVoiceParticipants(
    channelId: string,
    identities: readonly string[],
    flags: Readonly<Record<string, Flags>> = {},
    streamers?: readonly string[],
  ): void {
    const before = new Map(participantsOf(channelId).map((one) => [one.userId, one]))
    // Stays undefined when no streamers are told, so the earlier value holds below. An empty list
    // is different: it makes an empty set, and everyone's `isStreaming` turns false.
    const streaming = streamers && new Set(streamers.map(ownerOf))
    // `['u1', 'u1-screen', 'u1']` leaves just `u1`: a shown screen is not a second person in the
    // list.
    const userIds = [...new Set(identities)].filter((identity) => !isScreen(identity))
    participantsByChannel.set(
      channelId,
      userIds.map((userId) => ({
        userId,
        isMuted: flags[userId]?.muted ?? before.get(userId)?.isMuted ?? false,
        isDeafened: flags[userId]?.deafened ?? before.get(userId)?.isDeafened ?? false,
        isStreaming: streaming?.has(userId) ?? before.get(userId)?.isStreaming ?? false,
      })),
    )
  }

  // Flags for somebody who is not in the list are dropped, so a status event can't add a
  // participant. The others keep their flags, and streaming stays as it was, since neither is
  // passed on.
  function setFlags(channelId: string, userId: string, flags: Flags): void {
    const users = participantsOf(channelId).map((one) => one.userId)
    if (users.includes(userId)) setVoiceParticipants(channelId, users, { [userId]: flags })
  }

  function listen(): void {
    // Assigned only while null, so repeated calls share one listener and no event is handled
    // twice.
    stopListening ??= messengerRealtime.subscribe((event) => {
      if (event.type === 'voice.participants.update') {
        const { channelId, users, statuses, streamers } = event.payload
        setVoiceParticipants(channelId, users, statuses, streamers)
      }
      if (event.type === 'voice.user.status') {
        const { channelId, userId, ...flags } = event.payload
        setFlags(channelId, userId, flags)
      }
    })
  }

  return {
    participantsByChannel,
    setVoiceParticipants,
    setFlags,
    listen,
    subscribeChannel(id: string): void {
      if (subscribed.has(id)) return
      // Listening starts before the channel is asked for, so that an answer can't arrive unheard.
      listen()
      subscribed.add(id)
      messengerRealtime.subscribeVoiceChannel(id)
    },
    unsubscribeChannel(id: string): void {
      if (!subscribed.delete(id)) return
      messengerRealtime.unsubscribeVoiceChannel(id)
      participantsByChannel.delete(id)
    },
    /** With the next user the connection begins anew, too. */
    forget(): void {
      stopListening?.()
      // Without this reset `listen` would take the ended subscription for a live one and never
      // subscribe again. Clearing `subscribed` likewise lets the same channels be asked for anew.
      stopListening = null
      subscribed.clear()
      participantsByChannel.clear()
    },
  }
}
