/*
 * Plays stories in the viewer on a faked clock and checks when it moves on, waits, closes or
 * deletes. `open` mounts it and answers a counter of its wishes to close, `pass` moves the clock
 * and lets Vue render, and `press` and `arrives` send the events that a finger or a loaded file
 * would cause. Requests are answered through `reply`, which a test may change at any time. Times
 * are checked shortly before and after a limit, such as 7900 and 8100 ms around eight seconds.
 */
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, shallowRef } from 'vue'
import { t } from '@/core/i18n'
import { beginCall } from '@/core/onCall'
import { fakeService, type Reply } from '@/core/session/fakeService'
import { voicePlaybackStore } from '@/messages/voicePlaybackStore'
import { tellIncomingCall } from '@/runtime/callEvents'
import type { Story } from './storiesApi'
import { useStoriesStore } from './storiesStore'
import StoryViewer from './StoryViewer.vue'

// The id `gone` is the one that gets no signed address. The other addresses end in the media id,
// by which a test can tell which film is loaded.
vi.mock('@/data/signedMedia', () => ({
  ensureSignedUrl: async (id: string) => id !== 'gone',
  signedUrl: (id: string) => `https://media.example/${id}`,
  knownAvatarUrl: () => null,
  resolveAvatarUrl: async () => null,
}))

const story = (id: string, kind: 'image' | 'video' = 'image'): Story => ({
  id,
  author: { id: 'anna', name: 'Anna' },
  media: { media_id: id, kind },
  caption: `Caption ${id}`,
  created_at: '2026-05-01T10:00:00Z',
  expires_at: '2999-01-01T00:00:00Z',
  viewers: [],
  is_mine: true,
  archived: false,
})

let unmount = () => {}
/**
 * Read anew at each DELETE, so a test can let one deletion fail and the next succeed. Other
 * requests get an empty feed.
 */
let reply: Reply | Promise<Reply> = { status: 204 }
let isLineSlow = false
beforeEach(() => {
  isLineSlow = false
  // Replaces the setter, so no picture is really fetched; its `load` event follows in a microtask
  // instead. With `isLineSlow` it stays away until a test calls `arrives`.
  vi.spyOn(HTMLImageElement.prototype, 'src', 'set').mockImplementation(function (this: HTMLElement) {
    if (!isLineSlow) queueMicrotask(() => arrives(this))
  })
  vi.useFakeTimers()
  reply = { status: 204 }
  fakeService(({ call }) =>
    call.startsWith('DELETE') ? reply : { status: 200, body: { data: { active: [] } } },
  )
  document.body.innerHTML = '<div id="app"></div>'
})
afterEach(() => {
  unmount()
  vi.useRealTimers()
})

/** Answers how often the viewer has asked to be closed. */
async function open(stories: Story[], initialIndex?: number) {
  const isOpen = shallowRef(true)
  let closings = 0
  const onClose = () => {
    closings += 1
    // Does what a parent would do: the viewer only asks to be closed, and the `open` prop has to
    // follow before it gives the page back.
    isOpen.value = false
  }
  const app = createApp(() => h(StoryViewer, { open: isOpen.value, stories, initialIndex, onClose }))
  app.use(createPinia()).mount('#app')
  unmount = () => app.unmount()
  await pass(0)
  return () => closings
}
/**
 * The async variant lets promises settle between timers, and the tick afterwards brings the last
 * change into the page.
 */
const pass = async (ms: number) => {
  await vi.advanceTimersByTimeAsync(ms)
  await nextTick()
}
const shown = () => document.querySelector('.caption')?.textContent?.replace('Caption ', '')
const button = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!
const arrives = (file: Element) => file.dispatchEvent(new Event('load'))
const press = (target: Element, type: string) =>
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }))
const [next, remove] = [t('stories.viewer.nextAria'), t('stories.viewer.deleteAria')]

it('gives the page back when the last of two has closed', async () => {
  const isUpperOpen = shallowRef(true)
  await open([story('1')])
  const upper = createApp(() => h(StoryViewer, { open: isUpperOpen.value, stories: [story('2')] }))
  upper.use(createPinia()).mount(document.createElement('div'))
  isUpperOpen.value = false
  await pass(0)
  // The upper viewer has closed, but the lower one still needs the page inert. If closing simply
  // removed the attribute, the page would be usable beneath an open viewer.
  expect(document.getElementById('app')!.hasAttribute('inert')).toBe(true)
  upper.unmount()
  unmount()
  expect(document.getElementById('app')!.hasAttribute('inert')).toBe(false)
})

it('shows each photo for eight seconds, then closes, and gives the page back', async () => {
  const closings = await open([story('1'), story('2')])
  expect(document.getElementById('app')!.hasAttribute('inert')).toBe(true)
  await pass(7900)
  expect(shown()).toBe('1')
  await pass(200)
  expect(shown()).toBe('2')
  // The second photo began at about 8000 ms and ends at about 16000; the clock now stands at
  // 16300.
  await pass(8200)
  expect(closings()).toBe(1)
  expect(document.getElementById('app')!.hasAttribute('inert')).toBe(false)
})

it('closes at once without stories, and starts at the last one when asked for a later', async () => {
  expect((await open([]))()).toBe(1)
  unmount()
  await open([story('1'), story('2')], 7)
  expect(shown()).toBe('2')
})

it('gives a picture its time once it is there, and goes on without one that never comes', async () => {
  isLineSlow = true
  await open([story('1'), story('2'), story('3')])
  // Far more than eight seconds pass without a `load` event, and the first story stays: its time
  // starts with the picture.
  await pass(20_000)
  expect(shown()).toBe('1')
  arrives(document.querySelector('.media img')!)
  await pass(7900)
  expect(shown()).toBe('1')
  await pass(200)
  expect(shown()).toBe('2')
  // 38.2 seconds are enough to give up the second picture, but too few to give up the third as
  // well, which does not load either.
  await pass(30_000 + 8200)
  expect(shown()).toBe('3')
})

it('waits with a film whose rest is still on its way', async () => {
  await open([story('1', 'video'), story('2')])
  const film = document.querySelector('video')!
  // Nothing is really loaded, so the film has no length of its own.
  vi.spyOn(film, 'duration', 'get').mockReturnValue(10)
  film.dispatchEvent(new Event('playing'))
  await pass(100)
  expect(document.querySelector('.wait')).toBeNull()
  film.dispatchEvent(new Event('waiting'))
  await pass(20_000)
  expect(document.querySelector('.wait')).not.toBeNull()
  film.dispatchEvent(new Event('canplay'))
  // Two stretches of twenty seconds do not add up to a skip, because `canplay` ended the first
  // wait. Below, 31 seconds in one wait do.
  await pass(20_000)
  expect(shown()).toBe('1')
  film.dispatchEvent(new Event('waiting'))
  await pass(31_000)
  expect(shown()).toBe('2')
})

it('does not count the time for which a story is held', async () => {
  await open([story('1'), story('2')])
  await pass(4000)
  const viewer = document.querySelector('[role=dialog]')!
  press(viewer, 'pointerdown')
  await pass(20_000)
  press(viewer, 'pointerup')
  // 4000 ms before the hold and 3800 after it make 7800, just short of eight seconds; the 400 that
  // follow make 8200. Counting the hold would have ended the story long before.
  await pass(3800)
  expect(shown()).toBe('1')
  await pass(400)
  expect(shown()).toBe('2')
})

it('goes on once, however many things ask for it', async () => {
  await open([story('1', 'video'), story('2', 'video'), story('3')])
  const film = document.querySelector('video')!
  // Three events from one film may cause one step. If each of them counted, the third story would
  // be shown or the viewer closed.
  film.dispatchEvent(new Event('ended'))
  film.dispatchEvent(new Event('error'))
  film.dispatchEvent(new Event('ended'))
  await pass(50)
  expect(shown()).toBe('2')
  press(button(next), 'pointerdown')
  // The press has already moved on, and the click that a pointer sends after it must not do so
  // again. `detail: 1` marks a click by pointer; one made by key has 0.
  button(next).dispatchEvent(new MouseEvent('click', { detail: 1 }))
  await pass(50)
  expect(shown()).toBe('3')
})

// Imitates a browser that plays sound only from an element that was loaded during a tap: `load`
// notes the element while `isTap` holds, and `play` refuses others unless they are muted.
it('lets films sound after a photo and after a mute one, where a player has to be woken by a tap', async () => {
  let isTap = true
  const woken = new WeakSet<HTMLMediaElement>()
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockImplementation(function (this: HTMLMediaElement) {
    if (isTap) woken.add(this)
  })
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    if (!this.muted && !woken.has(this)) throw new DOMException('', 'NotAllowedError')
  })
  const film = () => {
    const { src, muted } = document.querySelector('video')!
    return [src.at(-1), muted]
  }
  await open([story('1'), story('2', 'video')])
  // The opening counted as a tap, though it showed a photo. The film comes eight seconds later
  // without one, so its player must have been woken at the opening.
  isTap = false
  await pass(8200)
  expect(film()).toEqual(['2', false])
  unmount()

  await open([story('3', 'video'), story('4', 'video')])
  await pass(50)
  // Opened without a tap, the film falls back to playing mute. The press on the next button then
  // wakes the player, and the fourth story sounds.
  expect(film()).toEqual(['3', true])
  isTap = true
  press(button(next), 'pointerdown')
  await pass(50)
  expect(film()).toEqual(['4', false])
})

it('goes on with a film that the browser has loaded anew, unless it is held', async () => {
  await open([story('1', 'video')])
  const film = document.querySelector('video')!
  // Spied on after the opening, so the first start is not counted.
  const play = vi.spyOn(film, 'play').mockResolvedValue()
  film.dispatchEvent(new Event('canplay'))
  expect(play).toHaveBeenCalledOnce()
  press(film, 'pointerdown')
  film.dispatchEvent(new Event('canplay'))
  expect(play).toHaveBeenCalledOnce()
})

it('skips a film that is gone', async () => {
  await open([{ ...story('1', 'video'), media: { media_id: 'gone', kind: 'video' } }, story('2')])
  await pass(50)
  expect(shown()).toBe('2')
})

// The columns are the position deleted and the story shown afterwards: the following one, or the
// one before when the last is deleted.
it.each([
  ['the first', 0, '2'],
  ['the last', 2, '2'],
  ['one in the middle', 1, '3'],
])('shows another story when %s is deleted', async (_, index, after) => {
  const closings = await open([story('1'), story('2'), story('3')], index)
  await pass(5000)
  button(remove).click()
  await pass(10)
  expect([shown(), closings()]).toEqual([after, 0])
  // Five seconds had passed before the deletion. If that time were carried over, 12.9 seconds
  // would be reached here and the story would have changed.
  await pass(7900) // from the beginning
  expect(shown()).toBe(after)
})

it('closes when the only story is deleted, and keeps one that could not be', async () => {
  const closings = await open([story('1')])
  reply = { status: 500 }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  button(remove).click()
  await pass(10)
  expect([shown(), closings()]).toEqual(['1', 0])
  expect(document.querySelector('[role=alert]')).not.toBeNull()
  reply = { status: 204 }
  button(remove).click()
  await pass(10)
  expect(closings()).toBe(1)
})

it('takes away the story that was deleted, not the one that plays when the answer comes', async () => {
  let answer = (_: Reply) => {}
  reply = new Promise((resolve) => (answer = resolve))
  await open([story('1'), story('2'), story('3')])
  button(remove).click()
  press(button(next), 'pointerdown')
  await pass(1000)
  answer({ status: 204 })
  await pass(10)
  expect(shown()).toBe('2')
  // The first story leaves the list while the second plays, so the second moves from index 1 to 0.
  // An index left as it was would show the third.
  expect(document.querySelectorAll('.bar')).toHaveLength(2)
})

it.each([
  ['finger', () => new PointerEvent('pointerdown', { bubbles: true })],
  ['key', () => new KeyboardEvent('keydown', { key: ' ', bubbles: true })],
])('deletes what was pressed by a %s, though the next one has begun', async (_, begin) => {
  await open([story('1'), story('2'), story('3')])
  button(remove).dispatchEvent(begin())
  await pass(8200)
  // The press began on the first story, and the click comes when the second is shown: the first is
  // deleted and the second stays. The next click has no press of its own and deletes the second,
  // so a press counts for one click.
  button(remove).click()
  await pass(10)
  expect(shown()).toBe('2')
  button(remove).click()
  await pass(10)
  expect(shown()).toBe('3')
})

it('deletes what is shown when a click comes without a press, whatever was pressed before', async () => {
  await open([story('1'), story('2'), story('3')])
  const name = document.querySelector<HTMLElement>('.name')!
  press(name, 'pointerdown')
  name.click()
  // The press on the name belonged to the first story. Now the second is shown, and a deletion
  // that still used that press would take away the wrong one.
  await pass(8200)
  button(remove).click()
  await pass(10)
  expect(shown()).toBe('3')
})

it('goes on without a story that its author has deleted meanwhile', async () => {
  const stories = ['1', '2', '3', '4'].map((id) => ({ ...story(id), is_mine: false }))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  fakeService(({ call }) =>
    /[24].view$/.test(call) ? { status: 404 } : { status: 200, body: { data: { active: stories } } },
  )
  const closings = await open(stories)
  // The store reports no view of a story that is outside its feed, so the feed has to be there
  // before the second story comes up and is answered with 404.
  await useStoriesStore().ensureFeed()
  press(button(next), 'pointerdown')
  await pass(10)
  expect(shown()).toBe('3')
  press(button(next), 'pointerdown')
  await pass(10)
  expect(closings()).toBe(1)
})

it('waits while there is a call in another window, unless it is tapped', async () => {
  await open([story('1'), story('2', 'video')])
  const endCall = beginCall()
  await pass(0)
  // A pointer that leaves without having pressed must not count as the end of a hold and start the
  // clock.
  press(document.querySelector('[role=dialog]')!, 'pointerleave')
  await pass(9000)
  expect(shown()).toBe('1')
  press(button(next), 'pointerdown')
  await pass(10)
  expect(shown()).toBe('2')
  // The call is known to the whole module and would keep the viewers of later tests waiting.
  endCall()
})

it('lets a voice note sound, and closes for a call', async () => {
  const closings = await open([story('1', 'video'), story('2')])
  const film = document.querySelector('video')!
  const pause = vi.spyOn(film, 'pause')
  const play = vi.spyOn(film, 'play').mockResolvedValue()
  voicePlaybackStore.playing = true
  await pass(100)
  expect(pause).toHaveBeenCalled()
  expect(play).not.toHaveBeenCalled()
  voicePlaybackStore.playing = false
  await pass(100)
  expect(play).toHaveBeenCalled()

  // The closing is checked without moving the clock, so it has to happen at once.
  tellIncomingCall()
  expect(closings()).toBe(1)
})
