import { createApp, h } from 'vue'
import { expect, it, onTestFinished, vi } from 'vitest'
import { lateComponent } from './lateComponent'

it('is there once the line is back, however often it failed before', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  onTestFinished(() => void vi.useRealTimers())
  const load = vi.fn(async () => ({ render: () => h('p', 'Wall') }))
  for (const _ of [1, 2]) load.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const place = document.createElement('div')
  createApp(lateComponent(load)).mount(place)
  await vi.advanceTimersByTimeAsync(1000)
  expect(place.textContent).toBe('')
  await vi.advanceTimersByTimeAsync(2000)
  expect(place.textContent).toBe('Wall')
})
