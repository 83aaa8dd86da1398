// Who is online, and when the others were last there.
import { defineStore } from 'pinia'
import { shallowReactive, toRaw } from 'vue'
import { holdSession } from '@/core/session/generation'
import { chatApi } from '@/core/session/http'
import { readCachedRows, writeCachedRows } from '../quietCache'
import { parseTimestampMs } from '../timestamps'
import type { UserPresence } from '../types'
import { fieldsOf, keyOf, recordsOf, text } from '../wireFields'

/** What the service knows of these people; nothing when it cannot be asked. */
export async function fetchUserPresence(
  userIds: readonly string[],
): Promise<(UserPresence & { userId: string })[]> {
  const asked = [...new Set(userIds)].filter(Boolean)
  if (!asked.length) return []
  try {
    const { data } = await chatApi.post('/v1/chat/users/presence', { user_ids: asked })
    return recordsOf(fieldsOf(data)?.data, ({ user_id, is_online, last_seen_at }) => {
      const userId = keyOf(user_id)
      return userId ? { userId, isOnline: Boolean(is_online), lastSeenAt: text(last_seen_at) ?? null } : null
    })
  } catch {
    return []
  }
}

export const usePresenceStore = defineStore('messenger.presence', () => {
  const byUserId = shallowReactive(new Map<string, UserPresence>())
  const unsaved = new Set<string>()
  const doubted = new Set<string>()

  const isUserOnline = (userId: string): boolean => byUserId.get(userId)?.isOnline === true

  function set(userId: string, presence: UserPresence): void {
    byUserId.set(userId, presence)
    // A list of members arrives as hundreds of changes at once; they are one write.
    if (!unsaved.size) queueMicrotask(save)
    unsaved.add(userId)
  }

  function save(): void {
    const now = new Date().toISOString()
    const rows = [...unsaved].flatMap((userId) => {
      const presence = toRaw(byUserId).get(userId)
      return presence ? [[userId, presence.isOnline ? 1 : 0, presence.lastSeenAt, now]] : []
    })
    unsaved.clear()
    void writeCachedRows({
      statement: `INSERT INTO user_presence (user_id, is_online, last_seen_at, updated_at) VALUES (?, ?, ?, ?)
        ON CONFLICT(user_id) DO UPDATE SET
          is_online = excluded.is_online, last_seen_at = excluded.last_seen_at, updated_at = excluded.updated_at`,
      values: rows,
    })
  }

  /** Whoever was online when the app was closed has been seen at that time. What a page has asked meanwhile is newer. */
  async function loadFromCache(): Promise<void> {
    const rows = await readCachedRows<{ user_id: string; seen_at: string }>(
      'SELECT user_id, COALESCE(last_seen_at, updated_at) AS seen_at FROM user_presence ORDER BY user_id',
    )
    for (const row of rows)
      if (!toRaw(byUserId).has(row.user_id))
        byUserId.set(row.user_id, { isOnline: false, lastSeenAt: row.seen_at })
  }

  function setOnline(userId: string): void {
    if (userId && !isUserOnline(userId)) set(userId, { isOnline: true, lastSeenAt: null })
  }

  function setOffline(userId: string, lastSeenAt?: string | null): void {
    if (userId) set(userId, { isOnline: false, lastSeenAt: lastSeenAt?.trim() || new Date().toISOString() })
  }

  /** Takes what a request brought. */
  function mergeFromServer(userId: string, isOnline: boolean, lastSeenAt: string | null | undefined): void {
    if (isOnline) return setOnline(userId)
    if (isUserOnline(userId)) return doubt(userId)
    const seen = parseTimestampMs(lastSeenAt)
    if (seen > parseTimestampMs(byUserId.get(userId)?.lastSeenAt)) setOffline(userId, lastSeenAt)
  }

  /** The socket tells who leaves only to those who have a chat with them; its service knows it of everybody. */
  function doubt(userId: string): void {
    if (!doubted.size)
      queueMicrotask(() => {
        void ask([...doubted])
        doubted.clear()
      })
    doubted.add(userId)
  }

  /** For people of whom nobody has told yet, or not lately. Answers who was found, unless their viewer has left. */
  async function ask(userIds: readonly string[]): Promise<Set<string> | null> {
    const holds = holdSession()
    const online = new Set(userIds.filter(isUserOnline))
    const found = await fetchUserPresence(userIds)
    if (!holds()) return null
    for (const { userId, isOnline, lastSeenAt } of found)
      if (!isOnline && online.has(userId)) setOffline(userId, lastSeenAt)
      else mergeFromServer(userId, isOnline, lastSeenAt)
    return new Set(found.map(({ userId }) => userId))
  }

  /** Once there is a connection: whoever came or left before did so unheard. */
  async function recheckOnline(others: readonly string[] = []): Promise<void> {
    const online = [...byUserId.keys()].filter(isUserOnline)
    const found = await ask([...online, ...others])
    for (const userId of online.filter(isUserOnline)) if (found?.has(userId) === false) setOffline(userId)
  }

  return {
    byUserId,
    loadFromCache,
    isUserOnline,
    setOnline,
    setOffline,
    mergeFromServer,
    ask,
    recheckOnline,
    clear: (): void => byUserId.clear(),
  }
})
