/*
 * Mounts the avatar against fresh stores in which ben is online and has the picture `face`, then
 * reads the result from the DOM. The table settles which picture or text wins, when the online
 * mark appears and when a profile is asked for. The last test changes the props after mounting, to
 * see a failed picture replaced.
 */
import { createPinia, setActivePinia } from 'pinia'
import { createApp, h, nextTick, reactive } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { usePresenceStore } from '@/data/stores/presence'
import MessengerPeerAvatar from './MessengerPeerAvatar.vue'

// The rest of the module stays real; with this one function replaced, the `src` tells which media
// id was chosen.
vi.mock('@/data/signedMedia', async (original) => ({
  ...(await original<object>()),
  drawnAvatarUrl: (mediaId: string) => `/signed/${mediaId}`,
}))

let ensure: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  const pinia = createPinia()
  setActivePinia(pinia)
  const profiles = usePeerProfilesStore()
  // The stub keeps the store from fetching, and its calls show whether the component asked.
  ensure = vi.spyOn(profiles, 'ensure').mockResolvedValue()
  profiles.setResolved('ben', null, 'face')
  usePresenceStore().setOnline('ben')
})

function show(given: Record<string, unknown>) {
  // Reactive, so that a test can change a prop later and have the mounted component drawn again.
  const props = reactive({ peerUserId: 'ben', conversationId: 3, initials: 'BC', showOnline: true, ...given })
  const root = document.createElement('div')
  createApp(() => h(MessengerPeerAvatar, props)).mount(root)
  return { root, props }
}
/**
 * Without an `img` the text counts, so an avatar that draws neither gives an empty string.
 */
const drawn = (root: HTMLElement) => ({
  shows: root.querySelector('img')?.getAttribute('src') ?? root.textContent,
  isOnline: root.querySelector('[role=img]') !== null,
})

// The columns after the props are what is shown, whether the online mark is there, and whether a
// profile is requested. Ben is online in every row, so the blocked row proves that the mark is
// held back.
it.each([
  ['a person', {}, '/signed/face', true, true],
  ['a person with a picture of the chat itself', { avatarMediaId: 'canoe' }, '/signed/canoe', true, true],
  ['a group, which has no face', { isDirect: false }, 'BC', true, false],
  ['somebody whom the viewer blocked', { isBlocked: true }, '/mascots/blocked_512x512.png', false, false],
  ['somebody who hides', { isHiddenUser: true, avatarMediaId: 'canoe' }, '', true, false],
])('draws %s', (_who, props, shows, isOnline, asksForProfile) => {
  const { root } = show(props)
  expect(drawn(root)).toEqual({ shows, isOnline })
  expect(ensure.mock.calls.length > 0).toBe(asksForProfile)
})

it('shows initials in place of a picture that fails, until there is another one', async () => {
  const { root, props } = show({})
  root.querySelector('img')?.dispatchEvent(new Event('error'))
  // Vue updates the DOM only on the next tick.
  await nextTick()
  expect(drawn(root).shows).toBe('BC')
  Object.assign(props, { avatarMediaId: 'canoe' })
  await nextTick()
  expect(drawn(root).shows).toBe('/signed/canoe')
})
