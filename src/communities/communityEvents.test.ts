/*
 * Runs followCommunities on the real stores, while the requests, the runtime, the reconnect hook
 * and the refresh of the chat list are mocked. What is passed to onReconnect is gathered in
 * `callbacks`, and a test calls these to play the return of the connection.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useConversationsStore } from '@/messages/conversationsStore'
import { refreshChatList } from '@/runtime/catchUp'
import * as api from './communityApi'
import { useCommunitiesStore } from './communitiesStore'
import { followCommunities } from './communityEvents'
import type { Community } from './records'

vi.mock('./communityApi')
vi.mock('@/runtime/catchUp')
// With isReady false the reconnect callback would return before asking for anything.
vi.mock('@/runtime/runtime', () => ({ useMessengerRuntimeStore: () => ({ isReady: true }) }))
/**
 * The vi.mock factories are lifted above the imports, so the array they use has to be created just
 * as early.
 */
const callbacks = vi.hoisted((): (() => void)[] => [])
vi.mock('@/runtime/onReconnect', () => ({ onReconnect: (callback: () => void) => callbacks.push(callback) }))

it('asks again for what could not be had as soon as there is a connection', async () => {
  const service = vi.mocked(api)
  service.fetchCommunities.mockRejectedValueOnce(new Error('no network'))
  setActivePinia(createPinia())
  const store = useCommunitiesStore()
  followCommunities()
  await store.load()
  service.fetchCommunities.mockResolvedValue([{ id: 'c', name: 'Sky' } as Community])
  service.fetchCommunityMembers.mockResolvedValue([{ user_id: 'ben', role_ids: [] }])
  for (const isBack of callbacks) isBack()
  await vi.waitFor(() => expect(store.byId('c')).not.toBeNull())

  // Only this one request fails. The error it leaves is what makes the next reconnect ask for the
  // members again, even when the list is empty.
  service.fetchCommunityMembers.mockRejectedValueOnce(new Error('no network'))
  await store.loadMembers('c')
  expect(store.membersError('c')).toBe(true)
  for (const isBack of callbacks) isBack()
  await vi.waitFor(() => expect(store.memberCount('c')).toBe(1))
})

it('asks for the chats of a community that somebody has just joined', async () => {
  vi.mocked(api).joinCommunityByInvite.mockResolvedValue({ id: 'new', name: 'Yard' } as Community)
  setActivePinia(createPinia())
  const [store, conversations] = [useCommunitiesStore(), useConversationsStore()]
  followCommunities()
  store.communities = [{ id: 'c', name: 'Sky' } as Community]
  // This gives 'c' a chat, so no community is without one until 'new' is joined.
  conversations.applyRemoteConversation({ id: 1, type: 'community', community_id: 'c', channel_id: 'k' })
  conversations.isComplete = true
  // The watcher runs in the next flush. Without this wait the check below would pass before it had
  // a chance to ask.
  await nextTick()
  expect(refreshChatList).not.toHaveBeenCalled()
  await store.joinByInviteCode('code')
  await vi.waitFor(() => expect(refreshChatList).toHaveBeenCalledOnce())
})
