/*
 * Tests the store of muted chats against a mocked chatRequest: loading, keeping what is known
 * across a restart, and changes that cross with a list. Several tests hold a request open through
 * its resolve function, to fix the order in which answers arrive.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { beginUserSession } from '@/core/session/generation'
import { chatRequest } from '@/data/chatTransport'
import { useNotificationMutesStore } from './notificationMutesStore'

vi.mock('@/data/chatTransport', () => ({ chatRequest: vi.fn() }))
const request = vi.mocked(chatRequest)

// Storage is cleared as well as the store, since mutes outlive a store. The reset also drops
// answers that an earlier test queued and did not use.
beforeEach(() => {
  localStorage.clear()
  beginUserSession('anna')
  request.mockReset()
  setActivePinia(createPinia())
})

const list = (...ids: unknown[]) => ({ data: ids.map((target_id) => ({ scope: 'conversation', target_id })) })
/**
 * Asks for the store on each call, so after a new Pinia it reads the new store.
 */
const muted = (...ids: number[]) => ids.filter(useNotificationMutesStore().isConversationMuted)

it('knows the chats that the service names, by number or by text', async () => {
  // The text '2' counts as chat 2. The 0 is no chat, and 3 belongs to a community, so neither
  // shows up as muted.
  request.mockResolvedValue({ data: [...list(1, '2', 0).data, { scope: 'community', target_id: '3' }] })
  const mutes = useNotificationMutesStore()
  // Two loads at once and one afterwards share a single request.
  await Promise.all([mutes.load(), mutes.load()])
  await mutes.load()
  expect([muted(0, 1, 2, 3), request.mock.calls.length]).toEqual([[1, 2], 1])
})

it('knows at a start without a network what it knew before', async () => {
  request.mockResolvedValueOnce(list(1, 2))
  await useNotificationMutesStore().load()
  await useNotificationMutesStore().setConversationMuted(2, false)
  // A new Pinia stands for a restart. Nothing is loaded after it, so the answer can only come from
  // what was stored.
  setActivePinia(createPinia())
  expect(muted(1, 2)).toEqual([1])
})

it('mutes at once, one chat at a time, and takes back what the service refuses', async () => {
  const mutes = useNotificationMutesStore()
  request.mockRejectedValueOnce(new Error('offline'))
  const changing = mutes.setConversationMuted(1, true)
  // The entries are evaluated in order: chat 1 already reads as muted while its request is open,
  // and the second change is turned down with false.
  expect([muted(1, 2), await mutes.setConversationMuted(2, true)]).toEqual([[1], false])
  expect([await changing, muted(1, 2)]).toEqual([false, []])
})

it('does not undo a change by a list that was asked for before it', async () => {
  const mutes = useNotificationMutesStore()
  let answer = (_list: unknown) => {}
  request.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const loading = mutes.load()
  await mutes.setConversationMuted(1, true)
  // If the store asks again after the outdated list, that request fails, so chat 2 could only come
  // from the outdated list.
  request.mockRejectedValueOnce(new Error('offline'))
  answer(list(2))
  await loading
  expect(muted(1, 2)).toEqual([1])
})

it('does not undo a change by a list that comes while it is on its way', async () => {
  const mutes = useNotificationMutesStore()
  let accept = (_answer: unknown) => {}
  request.mockReturnValueOnce(new Promise((resolve) => (accept = resolve)))
  const changing = mutes.setConversationMuted(1, true)
  // This list lacks chat 1, whose change is still open. Its chat 2 is taken over, and chat 1 has
  // to stay muted.
  request.mockResolvedValueOnce(list(2))
  await mutes.load()
  accept(null)
  await changing
  expect(muted(1, 2)).toEqual([1, 2])
})
