// Names that this device remembers may have been hidden since, or shown: after a change of who sees what, all of them are
// forgotten and asked for again.
import { shareRunning } from '@/core/async'
import { getSessionGeneration, getSessionUserId, holdSession } from '@/core/session/generation'
import { clearCachedConversationNames } from '@/data/messageDao/conversations'
import { clearCachedSenderNames } from '@/data/messageDao/messages'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { notifyContactsBookInvalidated } from '@/data/realtime/contacts'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { changeCache } from '@/messages/repository/cacheQueue'

/** Forgets the names and profiles of these people, or of everybody. */
export async function invalidatePrivacyCacheForUsers(userIds: readonly string[] = []): Promise<void> {
  const known = userIds.filter(Boolean)
  await Promise.all([
    changeCache(() => clearCachedSenderNames(known)),
    changeCache(() => clearCachedConversationNames(known)),
    usePeerProfilesStore().invalidateUserIds(known.length ? known : undefined),
  ])
}

/** Somebody's name or picture has changed, or what the viewer may see of them. */
export async function renewPerson(userId: string): Promise<void> {
  const conversations = useConversationsStore()
  await Promise.all([
    usePeerProfilesStore().renew(userId),
    // A direct chat has the name and the picture of its other one in its own record.
    conversations.directChatWith(userId) && conversations.refresh(),
  ])
}

/** After the viewer has made somebody a friend, or blocked them, or the reverse: nobody tells the device that did it. */
export function renewContact(userId: string): void {
  notifyContactsBookInvalidated()
  void renewPerson(userId)
}

async function apply(): Promise<void> {
  const holds = holdSession()
  await invalidatePrivacyCacheForUsers()
  if (!holds()) return
  const messages = useMessagesStore()
  messages.markAllConversationsNeedResync()
  await messages.refreshOpenThread(getSessionUserId())
  if (holds()) await useConversationsStore().refresh()
}

const applyOnce = shareRunning((_session: number) => apply())

/** Completes when the open chat and the chat list show what may be seen now. Calls at the same time share one run. */
export const applyPrivacySettingsChangedOnDevice = (): Promise<void> => applyOnce(getSessionGeneration())
