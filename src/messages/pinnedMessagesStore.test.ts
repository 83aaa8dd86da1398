/*
 * Runs the pinned messages store against a mocked `chatRequest`, so that each answer passes
 * through the real parsing of `pinsApi` before it reaches a list. Before each test the user data
 * is reset, the mock loses its answers and a new pinia gets a new store; `ids` then reads chat 1
 * in the order shown. The last two groups need no store: they call the functions that step through
 * the pins and put a pin into one line.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { held } from '@/core/session/fakeService'
import { t, translator } from '@/core/i18n'
import { resetUserData } from '@/core/userDataReset'
import { chatRequest } from '@/data/chatTransport'
import type { PinnedMessageItem } from '@/data/types'
import { nextPinnedMessageId, pinnedPreviewText, usePinnedMessagesStore } from './pinnedMessagesStore'

vi.mock('@/data/chatTransport')
const ensureProfiles = vi.hoisted(() => vi.fn())
vi.mock('@/data/peerProfiles', () => ({ usePeerProfilesStore: () => ({ ensure: ensureProfiles }) }))

const request = vi.mocked(chatRequest)
/**
 * Has no body, kind or attachment, so `pinnedItem` fills in '' and 'text'; tests that need a body
 * add it.
 */
const wire = (id: number, pinnedAt: string) => ({
  id,
  pinned_at: pinnedAt,
  sender_id: 'ben',
  pinned_by: 'eve',
})
const pinned = (...messages: unknown[]) => ({ messages, can_manage: true })

let store: ReturnType<typeof usePinnedMessagesStore>
const ids = () => store.listFor(1).map(({ id }) => id)

beforeEach(async () => {
  await resetUserData()
  request.mockReset()
  setActivePinia(createPinia())
  store = usePinnedMessagesStore()
})

it('lists each message once, the newest pin first, and loads who is named there', async () => {
  // Message 3 comes twice and is to stand once; `{}` has no id and is dropped. 3 and 4 were pinned
  // at the same time, so the higher id goes first: 5, 4, 3.
  request.mockResolvedValue(
    pinned(wire(3, '2026-01-01'), wire(5, '2026-01-02'), wire(4, '2026-01-01'), wire(3, '2026-01-01'), {}),
  )
  await store.ensure(1)
  // Finds the list already there and sends nothing.
  await store.ensure(1)
  expect(request).toHaveBeenCalledOnce()
  expect(ids()).toEqual([5, 4, 3])
  expect(store.canManageFor(1)).toBe(true)
  expect(new Set(ensureProfiles.mock.lastCall?.[0])).toEqual(new Set(['ben', 'eve']))
})

it('does not lose a pin that changes while the list is on its way', async () => {
  request.mockResolvedValueOnce(pinned(wire(3, '1')))
  await store.ensure(1)
  const slow = held<unknown>()
  request.mockReturnValueOnce(slow.promise).mockResolvedValue(pinned(wire(4, '2')))
  const refreshing = store.refresh(1)
  // Outdates the refresh still under way: its late answer, which names 3 again, must not bring the
  // pin back.
  store.onRemoteUnpinned(1, 3)
  expect(ids()).toEqual([])
  const following = store.onRemotePinned({ conversationId: 1 })
  slow.give(pinned(wire(3, '1')))
  await Promise.all([refreshing, following])
  expect(ids()).toEqual([4])
  expect(request).toHaveBeenCalledTimes(3)
})

it('shows nothing that was deleted, and what was edited as it reads now', async () => {
  request.mockResolvedValueOnce(pinned({ ...wire(3, '1'), body: 'Friday' }, wire(4, '2')))
  await store.ensure(1)
  request.mockResolvedValueOnce(pinned({ ...wire(3, '1'), body: 'Saturday' }))
  // Message 5 is not pinned here, so its edit costs no request.
  await store.onMessageEdited(1, 5)
  expect(request).toHaveBeenCalledOnce()
  await store.onMessageEdited(1, 3)
  expect(store.listFor(1).map(({ body }) => body)).toEqual(['Saturday'])
  store.onHistoryCleared(1)
  expect(ids()).toEqual([])
})

it('follows only chats whose pins somebody has looked at', async () => {
  await store.onRemotePinned({ conversationId: 1 })
  await store.refreshLoaded()
  expect(request).not.toHaveBeenCalled()
})

it('keeps the list when the service refuses a change', async () => {
  request.mockResolvedValueOnce(pinned(wire(3, '1')))
  await store.ensure(1)
  request.mockRejectedValue(new Error('refused'))
  // `unpin` removes the pin from the list only after the service agreed, so 3 is still there at
  // the end.
  await expect(store.unpin(1, 3)).rejects.toThrow('refused')
  await expect(store.pin(1, 4, true)).rejects.toThrow('refused')
  await expect(store.refresh(1)).rejects.toThrow('refused')
  expect(ids()).toEqual([3])
})

it('goes from pin to older pin and stays at the oldest', () => {
  const items = [3, 9, 5].map((id) => ({ id }) as PinnedMessageItem)
  // 4 is not among the pins, yet leads to 3, the next lower id.
  expect([null, 9, 5, 3, 4].map((current) => nextPinnedMessageId(items, current))).toEqual([9, 5, 3, 3, 3])
  expect(nextPinnedMessageId([])).toBeNull()
})

it.each<[Partial<PinnedMessageItem>, string]>([
  [{ body: ' Hello ' }, 'Hello'],
  [{ attachment: { mediaId: 'm', type: 'file', thumbnailMediaId: null, fileName: 'plan.pdf' } }, 'plan.pdf'],
  [
    { attachment: { mediaId: 'm', type: 'audio', thumbnailMediaId: null, fileName: 'a.ogg' } },
    'Voice message',
  ],
  [{ type: 'video_circle' }, 'Video note'],
  [{ hasMedia: true }, 'File'],
  [{}, ''],
])('shows %j as %j', (fields, text) => {
  translator.locale.value = 'en'
  const item = { body: '', type: 'text', hasMedia: false, attachment: null, ...fields } as PinnedMessageItem
  expect(pinnedPreviewText(item, t)).toBe(text)
})
