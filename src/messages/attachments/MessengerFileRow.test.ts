/*
 * Mounts the file row in a real document and looks at its link: that the address is renewed once
 * it has run out, and that a double click follows it once. The fake service numbers its addresses,
 * which shows how often it was asked.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, h } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import MessengerFileRow from './MessengerFileRow.vue'

const hour = 3_600_000
afterEach(() => vi.useRealTimers())

function show(fields: object) {
  const attachment = { mediaId: '', fileName: 'letter.pdf', fileSize: 1, mimeType: '', ...fields }
  const app = createApp(() => h(MessengerFileRow, { attachment }))
  app.mount(document.body)
  return () => app.unmount()
}

it('opens with the first tap in a chat that has been open for an hour', async () => {
  // Only the clock is faked. Moving it on by an hour fires no timer, so the event below is what
  // makes the row look again.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  const asked = fakeService(() => ({
    status: 200,
    body: { access_url: `https://media.example/${asked.length}`, expires_at: Date.now() + hour },
  }))
  const hide = show({ mediaId: 'm' })
  const link = () => document.querySelector('a')?.getAttribute('href')
  await vi.waitFor(() => expect(link()).toBe('https://media.example/1?download=1'))

  vi.advanceTimersByTime(hour)
  document.dispatchEvent(new Event('visibilitychange')) // looks at the clock
  await vi.waitFor(() => expect(link()).toBe('https://media.example/2?download=1'))
  hide()
})

it('downloads a file once for whoever clicks twice', () => {
  const hide = show({ localUrl: 'about:blank' })
  const click = (detail: number) =>
    document.querySelector('a')!.dispatchEvent(new MouseEvent('click', { cancelable: true, detail }))
  // `dispatchEvent` answers false when the click was cancelled. The second click of a double click
  // carries `detail` 2.
  expect([1, 2].map(click)).toEqual([true, false])
  hide()
})
