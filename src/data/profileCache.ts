// The viewer's own profile as it was last time, so that the profile page has something to show at once.
import { readLocalJson, writeLocal } from '@/core/localStore'
import { getSessionUserId } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import type { SteamProfile } from './types'
import { fieldsOf, finite, text } from './wireFields'

export interface OwnProfileSnapshot {
  firstName: string
  lastName: string
  nickname: string
  avatarMediaId: string | null
  /** Lives as long as the page; never stored */
  avatarUrl: string | null
  steam: SteamProfile | null
  /** Milliseconds since the epoch; 0 when not known */
  savedAt: number
}

const key = 'parlivo-profile-cache-v1'

let latest: OwnProfileSnapshot | null = null
onUserDataReset(() => void (latest = null))

export function readCachedOwnProfile(): OwnProfileSnapshot | null {
  latest ??= readStored()
  return latest
}

function readStored(): OwnProfileSnapshot | null {
  const stored = fieldsOf(readLocalJson(key))
  const userId = getSessionUserId()
  if (!stored || !userId || stored.userId !== userId) return null
  return {
    firstName: text(stored.firstName) ?? '',
    lastName: text(stored.lastName) ?? '',
    nickname: text(stored.nickname) ?? '',
    avatarMediaId: text(stored.avatarMediaId) ?? null,
    avatarUrl: null,
    steam: fieldsOf(stored.steam),
    savedAt: finite(stored.savedAt) ?? 0,
  }
}

export function writeCachedOwnProfile(snapshot: OwnProfileSnapshot): void {
  latest = snapshot
  writeLocal(key, JSON.stringify({ ...snapshot, avatarUrl: undefined, userId: getSessionUserId() }))
}
