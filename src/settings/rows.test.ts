// The small parts of the settings that a phone or a tap puts to the test.
import { createApp, h, nextTick, type Component } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { useLogCapture } from '@/core/log/logCapture'
import * as device from '@/core/platform/device'
import * as lifecycle from '@/core/platform/lifecycle'
import SettingsFooter from './SettingsFooter.vue'

vi.mock('@/core/platform/device')
vi.mock('@/core/platform/lifecycle')

/**
 * Does nothing at first, so that the clean-up also works when a test fails before it has shown
 * anything.
 */
let unmount = () => {}
function show(component: Component, props = {}) {
  const app = createApp(() => h(component, props))
  app.component('RouterLink', { render: () => null })
  app.mount(document.body.appendChild(document.createElement('div')))
  unmount = () => app.unmount()
}
afterEach(() => {
  unmount()
  vi.useRealTimers()
})

const version = () => document.querySelector<HTMLElement>('footer p')!
function runOn(platform: device.Platform) {
  vi.mocked(device.platform).mockReturnValue(platform)
  vi.mocked(device.isPhone).mockReturnValue(platform !== 'web')
}

it('shows the debug log after five quick taps on the version, on phones only', async () => {
  vi.useFakeTimers()
  const { visible } = useLogCapture()
  const tap = (times: number) => Array.from({ length: times }, () => version().click())
  runOn('android')
  vi.mocked(lifecycle.installedVersion).mockResolvedValue({ version: '1.5.0', build: '120' })
  show(SettingsFooter)
  await vi.waitFor(() => expect(version().textContent).toBe('Android - 1.5.0'))

  // Eight taps with two seconds between the fours show nothing, so the pause has to start the
  // count again. The single tap after them is the fifth of the second series and opens the log;
  // five more close it.
  tap(4)
  vi.advanceTimersByTime(2000)
  tap(4)
  expect(visible.value).toBe(false)
  tap(1)
  expect(visible.value).toBe(true)
  tap(5)
  expect(visible.value).toBe(false)

  // The footer stays mounted while the platform changes, so this holds only if the platform is
  // asked for at the tap and not once at the start.
  runOn('web')
  tap(5)
  expect(visible.value).toBe(false)
})

it('names the system alone when the version cannot be read', async () => {
  runOn('ios')
  vi.mocked(lifecycle.installedVersion).mockRejectedValue(new Error('no plugin'))
  show(SettingsFooter)
  await nextTick()
  expect(version().textContent).toBe('iOS')
})
