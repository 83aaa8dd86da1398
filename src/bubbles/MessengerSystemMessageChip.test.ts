/*
 * Checks the text of system messages and what a tap on them does. Each test mounts a chip with
 * either an event written as JSON or a plain string, then reads the text of the whole page. A
 * fresh store per test keeps names apart, while the router is shared and keeps its route in
 * memory.
 */
import { createPinia, setActivePinia } from 'pinia'
import { createApp, h, nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { translator } from '@/core/i18n'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { sampleMessage } from '@/data/sampleRecords'
import MessengerSystemMessageChip from './MessengerSystemMessageChip.vue'

const component = { template: '<div />' }
const router = createRouter({
  history: createMemoryHistory(),
  routes: [
    { path: '/', component },
    { path: '/community/:communityId', name: 'messenger-community', component },
  ],
})
let unmount = () => {}
const text = () => document.body.textContent

beforeEach(() => {
  translator.locale.value = 'en'
  setActivePinia(createPinia())
  // Nothing is fetched, so a name appears only when a test sets it.
  vi.spyOn(usePeerProfilesStore(), 'ensure').mockResolvedValue()
})
afterEach(() => {
  unmount()
  document.body.replaceChildren()
})

function show(content: object | string) {
  const written = typeof content === 'string' ? content : JSON.stringify(content)
  const message = sampleMessage({ type: 'system', content: written })
  const app = createApp(() => h(MessengerSystemMessageChip, { message, currentUserId: 'anna' }))
  app.use(router).mount(document.body.appendChild(document.createElement('div')))
  unmount = () => app.unmount()
}
async function tap() {
  document.querySelector<HTMLElement>('button')!.click()
  await nextTick()
}

it('names people once their profiles are there', async () => {
  // The viewer is anna, hence "You". Nothing is known about ben yet, and an ellipsis holds his
  // place until the name arrives.
  show({ event: 'member_added', actor_id: 'ben', target_ids: ['anna'] })
  expect(text()).toBe('… added You')
  usePeerProfilesStore().setName('ben', 'Ben')
  await nextTick()
  expect(text()).toBe('Ben added You')
})

// Content that is not valid JSON is shown as it stands, and empty content falls back to a general
// word. The first tap adds the time and the second takes it away.
it.each([
  ['plain words', 'plain words'],
  ['{broken', '{broken'],
  ['', 'System'],
])('shows %j as %j, and the time after a tap', async (content, expected) => {
  show(content)
  expect(text()).toBe(expected)
  await tap()
  expect(text()).toMatch(/· \d\d:\d\d/)
  await tap()
  expect(text()).toBe(expected)
})

it('leads to the community that somebody was invited to', async () => {
  // The slash in the id has to be encoded to stay within one path segment, and the route must give
  // it back decoded.
  show({ event: 'community_invited', actor_id: 'ben', params: { community_id: 'c/1' } })
  await tap()
  await vi.waitFor(() => expect(router.currentRoute.value.params).toEqual({ communityId: 'c/1' }))
})
