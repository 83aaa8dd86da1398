// Everybody but the viewer: their names and pictures, for every screen that shows them.
import { defineStore } from 'pinia'
import { shallowReactive, toRaw } from 'vue'
import { essential, removal, statusOf } from '@/core/errors'
import { tellOtherWindows } from '@/core/otherWindows'
import { pathSegment } from '@/core/pathSegment'
import { authHttp, chatApi } from '@/core/session/http'
import { onUserDataReset } from '@/core/userDataReset'
import { isOutage } from './chatTransport'
import { placeholders } from './messageDao/statements'
import { readCachedRows, writeCachedRows } from './quietCache'
import { tryAgainWhileConnected } from './realtime/tryAgain'
import { drawnAvatarUrl, signedThumbnailUrl } from './signedMedia'
import { visibleName } from './specialUsers'
import { steamProfile } from './steamRecords'
import type { Conversation, PeerProfile, Relationship } from './types'
import { fieldsOf, keyOf, line, recordsOf, text, trimmed, type Fields } from './wireFields'

/** The name to show: the viewer's own for this person, else what the person shows to the viewer. */
export function profileDisplayName(profile: PeerProfile | null | undefined): string | null {
  if (!profile) return null
  const { localAlias, name, nameHidden, username } = profile
  return (
    localAlias?.trim() || (!nameHidden && name.trim()) || (username?.trim() && `@${username.trim()}`) || null
  )
}

const blank = (id: string, name = ''): PeerProfile => ({
  id,
  name,
  username: null,
  avatarUrl: null,
  avatarMediaId: null,
  phone: null,
  isOnline: false,
  lastSeenAt: null,
  localAlias: null,
  isBot: false,
  isFriend: false,
  relationship: null,
  profileAccessible: false,
  steam: null,
  nameHidden: false,
})

const relationships: ReadonlySet<unknown> = new Set<Relationship>([
  'none',
  'mutual',
  'added',
  'request_outgoing',
  'request_incoming',
  'incoming_added',
])
const isRelationship = (value: unknown): value is Relationship => relationships.has(value)

/** Nothing when the answer is about nobody. */
export function peerProfileFromWire(answer: unknown, localAlias: string | null = null): PeerProfile | null {
  const wire = fieldsOf(fieldsOf(answer)?.data) ?? fieldsOf(answer)
  const id = keyOf(wire?.id)
  if (!wire || !id) return null
  const username = line(wire.nickname)
  const fullName = [line(wire.first_name), line(wire.last_name)].filter(Boolean).join(' ')
  const name = visibleName(line(wire.name)) || fullName || (username && `@${username}`)
  return {
    id,
    name: name || 'User',
    username: username || null,
    avatarUrl: trimmed(wire.avatar_url) || null,
    avatarMediaId: trimmed(wire.avatar_media_id) || null,
    phone: trimmed(wire.phone) || null,
    isOnline: Boolean(wire.is_online),
    lastSeenAt: text(wire.last_seen_at) ?? null,
    localAlias,
    isBot: Boolean(wire.is_bot),
    isFriend: Boolean(wire.is_friend),
    relationship: isRelationship(wire.relationship) ? wire.relationship : null,
    profileAccessible: isProfileAccessible(wire),
    steam: steamProfile(wire.steam),
    nameHidden: !name,
  }
}

/** Whether the viewer may open somebody's page */
export function isProfileAccessible(wire: Fields): boolean {
  if (typeof wire.profile_accessible === 'boolean') return wire.profile_accessible
  if (wire.is_self === true) return true
  const visibility = wire.profile_visibility ?? 'everyone'
  return visibility === 'everyone' || (visibility === 'friends' && Boolean(wire.is_friend))
}

/** For a page about one person: alias and picture included. Fails as the request does. */
export async function fetchPeerProfile(userId: string): Promise<PeerProfile> {
  const [{ data }, aliases] = await Promise.all([
    authHttp.get(`/v1/users/${pathSegment(userId)}/profile`),
    fetchKnownAliases(),
  ])
  const localAlias = aliases.get(userId) ?? null
  const profile = peerProfileFromWire(data, localAlias)
  if (!profile) return { ...blank(userId, 'User'), localAlias, profileAccessible: true }
  return { ...profile, avatarUrl: (await signedThumbnailUrl(profile.avatarMediaId)) ?? profile.avatarUrl }
}

/**
 * For a card or a chat: whose page is closed to the viewer, or fails, has a name in the list of profiles all the same.
 * Fails as the page does when nobody knows them.
 */
export async function fetchPerson(userId: string): Promise<PeerProfile> {
  try {
    return await fetchPeerProfile(userId)
  } catch (error) {
    const status = statusOf(error)
    if (!status) throw error
    const [[listed], aliases] = await Promise.all([fetchUserProfilesSafe([userId]), fetchKnownAliases()])
    if (!listed) throw error
    const profileAccessible = listed.profileAccessible && status !== 403
    return { ...listed, profileAccessible, localAlias: aliases.get(userId) ?? null }
  }
}

/** Without aliases; pictures are drawn through the store's `getUrl`. */
export async function fetchUserProfiles(userIds: readonly string[]): Promise<PeerProfile[]> {
  const asked = [...new Set(userIds)].filter(Boolean)
  if (!asked.length) return []
  const { data } = await authHttp.post('/v1/users/profiles', { user_ids: asked })
  return recordsOf(essential(fieldsOf(data)?.data), peerProfileFromWire)
}

export const fetchUserProfilesSafe = (userIds: readonly string[]): Promise<PeerProfile[]> =>
  fetchUserProfiles(userIds).catch(() => [])

/** The viewer's own names for people, by their ids */
export async function fetchAllAliases(): Promise<Map<string, string>> {
  const { data } = await chatApi.get('/v1/chat/contacts/aliases')
  const named = recordsOf(fieldsOf(data)?.aliases, (wire) => {
    const [userId, alias] = [keyOf(wire.user_id), trimmed(wire.alias)]
    return userId && alias ? ([userId, alias] as const) : null
  })
  return new Map(named)
}

/** Without them, the names that people gave themselves are shown. */
const fetchKnownAliases = () => fetchAllAliases().catch(() => new Map<string, string>())

/** An empty alias gives the person their own name back. */
export async function setContactAlias(userId: string, alias: string | null): Promise<void> {
  const path = `/v1/chat/contacts/aliases/${pathSegment(userId)}`
  const name = alias?.trim()
  if (name) await chatApi.put(path, { alias: name })
  else await removal(chatApi.delete(path))
  tellOtherWindows()
}

interface ProfileRow {
  user_id: string
  first_name: string | null
  last_name: string | null
  nickname: string | null
  phone: string | null
  avatar_media_id: string | null
  is_bot: number
}

const profileFromRow = (row: ProfileRow): PeerProfile => ({
  ...blank(row.user_id, [trimmed(row.first_name), trimmed(row.last_name)].filter(Boolean).join(' ')),
  username: trimmed(row.nickname) || null,
  phone: trimmed(row.phone) || null,
  avatarMediaId: row.avatar_media_id,
  isBot: row.is_bot === 1,
  isFriend: null,
})

const isEmpty = ({ name, nameHidden, username, avatarMediaId, phone, isBot }: PeerProfile): boolean =>
  (nameHidden || !name) && !username && !avatarMediaId && !phone && !isBot

async function cacheProfiles(profiles: PeerProfile[]): Promise<void> {
  const now = new Date().toISOString()
  await writeCachedRows({
    statement: `INSERT INTO user_profiles
        (user_id, first_name, last_name, nickname, phone, avatar_media_id, profile_completed, is_bot, updated_at)
      VALUES (?, ?, NULL, ?, ?, ?, 1, ?, ?)
      ON CONFLICT(user_id) DO UPDATE SET
        first_name = excluded.first_name, last_name = NULL, nickname = excluded.nickname,
        phone = excluded.phone, avatar_media_id = excluded.avatar_media_id,
        profile_completed = 1, is_bot = excluded.is_bot, updated_at = excluded.updated_at`,
    values: profiles
      .filter((profile) => !isEmpty(profile))
      .map(({ id, name, nameHidden, username, phone, avatarMediaId, isBot }) => [
        id,
        nameHidden ? null : name,
        username,
        phone,
        avatarMediaId,
        isBot ? 1 : 0,
        now,
      ]),
  })
  await forgetCached(profiles.filter(isEmpty).map(({ id }) => id))
}

const forgetCached = (userIds: readonly string[]): Promise<void> =>
  writeCachedRows({
    statement: 'DELETE FROM user_profiles WHERE user_id = ?',
    values: userIds.map((id) => [id]),
  })

/** Everybody who was asked for in the same tick: one look into the cache and one request. */
interface Round {
  userIds: string[]
  done: Promise<void>
}

export const usePeerProfilesStore = defineStore('messenger.peerProfiles', () => {
  const profiles = shallowReactive(new Map<string, PeerProfile>())
  /** Who is loaded or being loaded. The answer to a round that no longer stands here is out of date. */
  const rounds = new Map<string, Round>()
  let gathering: Round | null = null
  /** Who could not be had: their names are on screen somewhere, or would be */
  const missing = new Set<string>()

  /** Loads whoever is missing; completes when these people are there or cannot be had. */
  async function ensure(userIds: readonly string[]): Promise<void> {
    const wanted = [...new Set(userIds)].filter(Boolean)
    for (const userId of wanted.filter((id) => !rounds.has(id))) {
      gathering ??= startRound()
      gathering.userIds.push(userId)
      rounds.set(userId, gathering)
    }
    await Promise.all(new Set(wanted.map((id) => rounds.get(id)?.done)))
  }

  function startRound(): Round {
    const round: Round = { userIds: [], done: Promise.resolve().then(() => load(round)) }
    return round
  }

  async function load(round: Round): Promise<void> {
    gathering = null
    const stands = (userId: string) => rounds.get(userId) === round
    const userIds = round.userIds.filter(stands)
    const cached = showCached(
      userIds.filter((id) => !toRaw(profiles).has(id)),
      stands,
    )
    try {
      const found = (await fetchUserProfiles(userIds)).filter(({ id }) => stands(id))
      for (const profile of found) profiles.set(profile.id, profile)
      void cacheProfiles(found)
      void cached.then(() => giveUp(userIds.filter(stands)))
    } catch (error) {
      await cached
      const failed = userIds.filter(stands)
      for (const userId of failed) {
        rounds.delete(userId) // the next who asks tries again
        missing.add(userId)
      }
      if (isOutage(error)) tryAgainWhileConnected(askAgain)
      else giveUp(failed)
    }
  }

  /** Nobody waits for their names any more. */
  function giveUp(userIds: readonly string[]): void {
    for (const id of userIds) if (!toRaw(profiles).has(id)) profiles.set(id, blank(id))
  }

  /** Also for the moment at which the connection is back. */
  function askAgain(): void {
    const userIds = [...missing]
    missing.clear()
    void ensure(userIds)
  }

  async function showCached(userIds: string[], stands: (userId: string) => boolean): Promise<void> {
    if (!userIds.length) return
    const rows = await readCachedRows<ProfileRow>(
      `SELECT * FROM user_profiles WHERE user_id IN (${placeholders(userIds)})`,
      userIds,
    )
    for (const row of rows)
      if (stands(row.user_id) && !toRaw(profiles).has(row.user_id))
        profiles.set(row.user_id, profileFromRow(row))
  }

  /** These people, or all, may have other names and pictures now: what was known goes, and is asked for again. */
  async function invalidateUserIds(userIds?: readonly string[]): Promise<void> {
    const held = [...profiles.keys(), ...rounds.keys()].filter((id) => userIds?.includes(id) ?? true)
    for (const userId of held) {
      profiles.delete(userId)
      rounds.delete(userId)
    }
    // Of everybody the names of last time stay until the new ones are here.
    if (userIds) await forgetCached(userIds)
    await ensure(held)
  }

  /** What is known of them stays on the screen until the answer is here. */
  async function renew(userId: string): Promise<void> {
    if (rounds.delete(userId)) await ensure([userId])
  }

  const change = (userId: string, fields: Partial<PeerProfile>): void =>
    void profiles.set(userId, { ...(toRaw(profiles).get(userId) ?? blank(userId)), ...fields })

  onUserDataReset(() => {
    profiles.clear()
    rounds.clear()
    missing.clear()
  })

  return {
    ensure,
    /** The other people of the direct conversations. */
    ensureForConversations: (conversations: readonly Conversation[]): Promise<void> =>
      ensure(
        conversations.flatMap(({ type, peerUserId }) => (type === 'direct' && peerUserId ? peerUserId : [])),
      ),
    askAgain,
    invalidateUserIds,
    renew,
    getProfile: (userId: string): PeerProfile | null => profiles.get(userId) ?? null,
    /** What can be shown of somebody whose own page is closed to the viewer or fails: their id at the least */
    knownProfile: (userId: string): PeerProfile => profiles.get(userId) ?? blank(userId),
    nameFor: (userId: string): string | null => profileDisplayName(profiles.get(userId)),
    /** `nameless` is for people who have none, not for those whose name is on its way. */
    nameOr: (userId: string, nameless: string): string =>
      profileDisplayName(profiles.get(userId)) ?? (!userId || profiles.has(userId) ? nameless : '…'),
    getMediaId: (userId: string): string | null => profiles.get(userId)?.avatarMediaId ?? null,
    /** For drawing: what it answers is signed when it is first drawn, and again when it has run out. */
    getUrl(userId: string): string | null {
      const profile = profiles.get(userId)
      return profile?.avatarMediaId ? drawnAvatarUrl(profile.avatarMediaId) : (profile?.avatarUrl ?? null)
    },
    /** A name that the viewer has just given somebody; the service has it already. */
    setName: (userId: string, name: string): void => change(userId, { name, nameHidden: false }),
    /** A picture that a page has just fetched. */
    setResolved: (userId: string, avatarUrl: string | null, avatarMediaId?: string | null): void =>
      change(userId, avatarMediaId === undefined ? { avatarUrl } : { avatarUrl, avatarMediaId }),
  }
})
