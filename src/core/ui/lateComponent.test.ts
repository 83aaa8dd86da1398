/*
 * Mounts components made by `lateComponent` with loaders that the test controls, and looks at the
 * mounted text or the toast. Two tests drive the retries with fake time and a stubbed `fetch`; the
 * one about a second mount runs in real time.
 */
import { createApp, h } from 'vue'
import { expect, it, onTestFinished, vi } from 'vitest'
import { lateComponent } from './lateComponent'
import { currentToast } from './toast'

it.each([
  ['at once where the browser tells of it', 600_000, true, 0],
  ['within ten seconds where it does not', 600_000, false, 10_000],
  ['sooner after a short while', 1000, false, 2000],
])('is there once the line is back, %s', async (_, outageMs, isTold, mostMs) => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  onTestFinished(() => void vi.useRealTimers())
  let isLineUp = false
  const load = async () => {
    if (!isLineUp) throw new TypeError('Failed to fetch')
    return { render: () => h('p', 'Wall') }
  }
  const place = document.createElement('div')
  createApp(lateComponent(load)).mount(place)
  await vi.advanceTimersByTimeAsync(outageMs)
  expect(place.textContent).toBe('')
  isLineUp = true
  if (isTold) dispatchEvent(new Event('online'))
  // With a long outage the pauses have reached their 10 s cap. After 1 s the tries at 0 and 1 s
  // have failed and the next is due at 3 s, hence 2000.
  await vi.advanceTimersByTimeAsync(mostMs)
  expect(place.textContent).toBe('Wall')
})

it('is there at once from the second time on', async () => {
  const load = async () => ({ render: () => h('p', 'Wall') })
  const mount = () => {
    const place = document.createElement('div')
    createApp(lateComponent(load)).mount(place)
    return place
  }
  const first = mount()
  await vi.waitUntil(() => first.textContent)
  // Nothing is awaited here: the same `load` function is the key under which the first mount has
  // stored its component.
  expect(mount().textContent).toBe('Wall')
})

it('says once more that it is missing when the line is back, for browsers that never ask for it again', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => new Response())
  onTestFinished(() => void vi.useRealTimers())
  createApp(lateComponent(() => Promise.reject(new TypeError()))).mount(document.createElement('div'))
  // With full pauses of 1, 2 and 4 s the tries fail at 0, 1, 3 and 7 s. The fourth failure tells
  // again, between the looks at 5 and 8 s.
  await vi.advanceTimersByTimeAsync(5000)
  expect(currentToast.value).toBeNull()
  await vi.advanceTimersByTimeAsync(3000)
  expect(currentToast.value).not.toBeNull()
})
