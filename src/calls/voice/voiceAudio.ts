// What is heard in a voice room, and how loud each person is for this listener alone.
//
// The room client gives every voice a gain of its own, all in one audio context, and keeps the elements silent: an element
// can't play louder than what it is given, and a graph built on one that plays a live stream gets nothing in Chromium.
import type { RemoteAudioTrack } from 'livekit-client'
import { readLocalJson, writeLocal } from '@/core/localStore'
import { fieldsOf } from '@/data/wireFields'

const volumesKey = 'community-voice-volumes'
const mutesKey = 'community-voice-mutes'

const readMap = (key: string): Record<string, unknown> => fieldsOf(readLocalJson(key)) ?? {}

const volumeFrom = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(200, Math.max(0, value)) : 100

/** In per cent, up to 200 */
export const localVolumeOf = (userId: string): number => volumeFrom(readMap(volumesKey)[userId])
export const isLocallyMuted = (userId: string): boolean => readMap(mutesKey)[userId] === true

interface LocalChange {
  userId: string
  volume?: number
  muted?: boolean
}

export function changeLocalVolume(userId: string, volume: number): void {
  writeLocal(volumesKey, JSON.stringify({ ...readMap(volumesKey), [userId]: volume }))
  dispatchEvent(new CustomEvent<LocalChange>('community-voice-volume', { detail: { userId, volume } }))
}

export function muteLocally(userId: string, muted: boolean): void {
  writeLocal(mutesKey, JSON.stringify({ ...readMap(mutesKey), [userId]: muted }))
  dispatchEvent(new CustomEvent<LocalChange>('community-voice-mute', { detail: { userId, muted } }))
}

interface Sound {
  track: RemoteAudioTrack
  element: HTMLAudioElement
  userId: string
  /** It belongs to a shown screen. */
  isOfScreen: boolean
}

export function createVoiceSounds(silent: { all: () => boolean; screens: () => boolean }) {
  const sounds = new Map<RemoteAudioTrack, Sound>()
  const volumes = new Map(Object.entries(readMap(volumesKey)).map(([id, value]) => [id, volumeFrom(value)]))
  const muted = new Set(Object.keys(readMap(mutesKey)).filter(isLocallyMuted))

  function volumeOf({ userId, isOfScreen }: Sound): number {
    if (silent.all() || (isOfScreen ? silent.screens() : muted.has(userId))) return 0
    return isOfScreen ? 1 : (volumes.get(userId) ?? 100) / 100
  }
  /** After anything that it depends on has changed */
  function settle(): void {
    for (const sound of sounds.values()) sound.track.setVolume(volumeOf(sound))
  }

  const on = (name: string, change: (detail: LocalChange) => void) =>
    addEventListener(name, (event) => {
      change((event as CustomEvent<LocalChange>).detail)
      settle()
    })
  on('community-voice-volume', ({ userId, volume }) => void volumes.set(userId, volumeFrom(volume)))
  on('community-voice-mute', (change) => void muted[change.muted ? 'add' : 'delete'](change.userId))

  function stop(track: RemoteAudioTrack): void {
    const element = sounds.get(track)?.element
    if (!element) return
    sounds.delete(track)
    track.detach(element)
    element.remove()
    // The room client keeps it for the next voice, which may be that of a call and sound from the element itself.
    element.muted = false
    element.volume = 1
  }

  return {
    settle,
    stop,
    play(track: RemoteAudioTrack, channelId: string, userId: string, isOfScreen: boolean): void {
      stop(track)
      const element = document.createElement('audio')
      element.hidden = true
      element.dataset.communityVoice = channelId
      element.dataset.communityVoiceUser = userId
      if (isOfScreen) element.dataset.communityVoiceShare = ''
      document.body.append(element)
      sounds.set(track, { track, element, userId, isOfScreen })
      track.attach(element)
      settle()
    },
    stopAll: (): void => [...sounds.keys()].forEach(stop),
  }
}
