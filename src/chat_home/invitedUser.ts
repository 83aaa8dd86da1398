import { currentUser, useAuth } from '@/core/session/useAuth'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessengerRuntimeStore } from '@/runtime/runtime'

/** Whoever follows an invitation, with the messenger running for them; nothing when nobody is signed in. */
export async function startForInvitation(): Promise<string | null> {
  const user = currentUser.value ?? (await useAuth().fetchCurrentUser())
  if (!user) return null
  const runtime = useMessengerRuntimeStore()
  if (!runtime.isReady) await runtime.init(user.id)
  // The new chat would stand for the whole list.
  const chats = useConversationsStore()
  if (!chats.items.length && !chats.isLoading) void chats.load()
  return user.id
}
