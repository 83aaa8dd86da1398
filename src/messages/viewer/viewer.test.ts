/*
 * Mounts the viewer screen on the state that `useMediaViewer` shares with it, then works it with
 * keys and image errors and reads the outcome from the page and from that state. Signing and the
 * phone's cache are replaced, so the media id alone decides which address is found. Each test that
 * needs the page goes through `open`, and the clean-up unmounts, closes and empties the document
 * for the next one.
 */
import { createPinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { signMedia } from '@/data/mediaApi'
import { signRefused } from '@/data/signedMedia'
import { useMediaViewer, type ViewerItem } from './useMediaViewer'
import ViewerScreen from './ViewerScreen.vue'

// Vitest lifts this call above the imports. `signed` is defined further down, which works because
// it is only looked up when an address is asked for.
vi.mock(import('@/data/mediaApi'), async (original) => ({
  ...(await original()),
  signMedia: vi.fn(async (id: string) => signed(id)),
}))
const signed = (id: string) => ({
  accessUrl: `https://media.example/${id}`,
  expiresAtMs: Infinity,
  mimeType: 'image/jpeg',
})

vi.mock('../mediaCache', () => ({
  getCachedMediaEntry: async (id: string) => (id === 'kept' ? { url: 'file:kept' } : null),
}))

const viewer = useMediaViewer()
/**
 * Keys run from `first` to 4: `itemsFrom(2)` gives 2, 3 and 4, and `itemsFrom(-3)` puts three
 * older items before the list of `itemsFrom(0)`.
 */
const itemsFrom = (first: number): ViewerItem[] =>
  Array.from({ length: 5 - first }, (_, at) => ({ key: `${first + at}`, media_id: `photo-${first + at}` }))

/**
 * Does nothing at first, so the clean-up can call it even if no screen was mounted.
 */
let unmount = () => {}
afterEach(() => {
  unmount()
  viewer.close()
  document.body.replaceChildren()
})
async function open(...args: Parameters<typeof viewer.open>) {
  viewer.open(...args)
  const app = createApp(ViewerScreen)
  app.use(createPinia()).mount(document.body.appendChild(document.createElement('div')))
  unmount = () => app.unmount()
  await nextTick()
}
async function press(key: string) {
  // The event does not bubble, so it has to be sent to the dialog itself.
  document.querySelector('[role=dialog]')!.dispatchEvent(new KeyboardEvent('keydown', { key }))
  await nextTick()
}
/**
 * Neighbouring slides are in the page too; the shown one is the one that is not inert.
 */
const shown = () => document.querySelector<HTMLElement>('.media:not([inert])')!
const address = () => shown().querySelector('img:last-child')?.getAttribute('src')
/**
 * A timeout runs after the promise callbacks that are already queued, which lets signing, cache
 * lookups and the redraw finish.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

it('asks for older items once and takes them in without moving from the shown one', async () => {
  let arrive = () => {}
  const expandOlder = vi.fn(() => new Promise<void>((resolve) => (arrive = resolve)))
  await open(itemsFrom(0), 1, { hasMoreOlder: true, expandOlder })
  // The keys go from 1 to 0, back to 1 and to 0 again while the first request is still open, so
  // the second arrival at the start must not ask again.
  for (const key of ['ArrowLeft', 'ArrowRight', 'ArrowLeft']) await press(key)
  expect(expandOlder).toHaveBeenCalledTimes(1)

  const before = { slide: shown(), style: shown().getAttribute('style') }
  viewer.updateItems(itemsFrom(-3), '1') // the opener knows only what it opened
  arrive()
  await settled()
  expect(viewer.shownKey.value).toBe('0')
  // The same element with the same style means that the three items put in front did not shift the
  // picture.
  expect({ slide: shown(), style: shown().getAttribute('style') }).toEqual(before)
  await press('ArrowLeft')
  expect(viewer.shownKey.value).toBe('-1')
})

it.each([
  ['cat', 'https://media.example/cat'],
  ['kept', 'file:kept'], // by the phone: there may be no connection
])('looks for the file of %s when the address that the opener knew is dead', async (mediaId, found) => {
  await open([{ key: 'a', media_id: mediaId, local_url: 'https://media.example/expired' }])
  expect(address()).toBe('https://media.example/expired')
  shown().querySelector('img:last-child')!.dispatchEvent(new Event('error'))
  await settled()
  expect(address()).toBe(found)
})

it('offers what the browser cannot draw as a file, and goes on to the next with the keys', async () => {
  await open([
    { key: 'a', media_id: 'cat', file_name: 'cat.heic' },
    { key: 'b', media_id: 'dog' },
  ])
  await settled()
  // This address came from signing, unlike the expired one that the opener brought along, so the
  // failure leads to the download link.
  shown().querySelector('img:last-child')!.dispatchEvent(new Event('error'))
  await settled()
  const link = shown().querySelector('a')!
  expect([link.download, link.getAttribute('href')]).toEqual([
    'cat.heic',
    'https://media.example/cat?download=1',
  ])
  // The link goes out of view with its slide; the focus has to land on the dialog or further keys
  // would go nowhere.
  link.focus()
  await press('ArrowRight')
  expect(document.activeElement).toBe(document.querySelector('[role=dialog]'))
})

it('says what the keys bring, also when the next picture has the same words', async () => {
  // Without a group key an item forms a group of its own, so a and b are two of an album while c
  // and d stand alone.
  const item = (key: string, group_key = key) => ({ key, group_key })
  await open([item('a', 'album'), item('b', 'album'), item('c'), item('d')])
  const region = document.querySelector('[role=status]')!
  const said: string[] = []
  const listener = new MutationObserver((changes) => {
    // Only added nodes count. From c to d the words stay "Photo", so the announcement is noticed
    // only if the node is put in anew.
    if (changes.some(({ addedNodes }) => addedNodes.length)) said.push(region.textContent.trim())
  })
  listener.observe(region, { childList: true, subtree: true })
  for (let turn = 0; turn < 3; turn += 1) await press('ArrowRight')
  listener.disconnect()
  expect(said).toEqual(['Photo 2 of 2', 'Photo', 'Photo'])
})

// In the first row signing fails and there is no image at all; in the second an address arrives
// but its image fails. The label is also the media id, which gives each row an id of its own.
it.each([
  ['its address', () => Promise.reject(new Error('offline'))],
  ['the photo', async () => signed('before')],
])('shows a photo after an outage that kept away %s', async (lost, sign) => {
  vi.mocked(signMedia).mockImplementation(sign)
  await open([{ key: 'a', media_id: lost }])
  await settled()
  // The first row has no image to fail, hence the optional call.
  shown().querySelector('img:last-child')?.dispatchEvent(new Event('error'))
  await settled()
  expect(address()).toBeUndefined()

  vi.mocked(signMedia).mockResolvedValue(signed('after'))
  signRefused()
  await settled()
  expect(address()).toBe('https://media.example/after')
})

it('keeps the index inside the list, and takes no items once it is closed', () => {
  // Index 7 lies beyond the three items 2, 3 and 4, so the last one is shown.
  viewer.open(itemsFrom(2), 7)
  expect(viewer.shownKey.value).toBe('4')
  const session = viewer.getOpenSession()
  viewer.close()
  viewer.updateItems(itemsFrom(0))
  expect(viewer.items.value).toEqual([])
  viewer.open([])
  expect(viewer.isOpen.value).toBe(false)
  viewer.open(itemsFrom(2))
  // Each opening has a session of its own, by which work begun for an earlier one can be told
  // apart.
  expect(viewer.getOpenSession()).not.toBe(session)
})
