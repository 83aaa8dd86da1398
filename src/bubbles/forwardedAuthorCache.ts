// The names of those whose messages were forwarded. They are what the viewer calls these people, so the next user of the
// device must not see them.
import { shallowReactive, type InjectionKey } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import { isOutage } from '@/data/chatTransport'
import { fetchPerson, profileDisplayName } from '@/data/peerProfiles'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'

/** Empty for those who could not be had: the line above their messages keeps its words while they are asked for again. */
const names = shallowReactive(new Map<string, string>())
/** Replaced with the user: what still runs for the one before finds another set here. */
let loading = shallowReactive(new Set<string>())

onUserDataReset(() => {
  names.clear()
  loading = shallowReactive(new Set())
})

async function load(userId: string): Promise<void> {
  const mine = loading
  mine.add(userId)
  try {
    const name = profileDisplayName(await fetchPerson(userId))
    if (name && mine === loading) names.set(userId, name)
  } catch (error) {
    if (!names.has(userId) && mine === loading) names.set(userId, '')
    // Without a connection, the next who asks tries again.
    if (isOutage(error)) tryAgainWhileConnected(() => mine === loading && load(userId))
  } finally {
    mine.delete(userId)
  }
}

/** Every list of messages makes one; all of them share what they know. */
export const createForwardedAuthorCache = () => ({
  async ensureLoaded(userIds: readonly string[]): Promise<void> {
    const missing = [...new Set(userIds)].filter((id) => id && !names.get(id) && !loading.has(id))
    await Promise.all(missing.map(load))
  },
  getName: (userId: string | null | undefined): string | null =>
    (userId && (names.get(userId) ?? (loading.has(userId) ? '…' : null))) || null,
})

export type ForwardedAuthorCache = ReturnType<typeof createForwardedAuthorCache>

export const forwardedAuthorCacheKey: InjectionKey<ForwardedAuthorCache> = Symbol(
  'messenger.forwardedAuthorCache',
)
