/*
 * Replaces the device check, the native calls and `navigator.vibrate`, then checks both the result
 * given at once and the buzz that follows it.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { triggerHaptic } from './haptics'
import { hasNativeHaptics, nativeImpact, nativeVibration } from './platform/haptics'

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be hoisted as well.
 */
const device = vi.hoisted(() => ({ isPhone: false }))
vi.mock('./platform/device', () => ({ isPhone: () => device.isPhone }))
vi.mock('./platform/haptics')

const vibrate = vi.fn(() => true)

beforeEach(() => {
  device.isPhone = false
  vibrate.mockClear()
  vi.stubGlobal('navigator', { vibrate })
})

it('vibrates in a browser that can, and says so when it cannot', () => {
  expect(triggerHaptic('medium')).toMatchObject({
    ok: true,
    native: false,
    engine: 'web-vibrate',
    pattern: 40,
  })
  expect(vibrate).toHaveBeenCalledWith(40)
  vi.stubGlobal('navigator', {})
  expect(triggerHaptic()).toMatchObject({ ok: false, reason: 'no_api', kind: 'light' })
})

it('uses the phone and falls back to vibrating when its haptics fail', async () => {
  device.isPhone = true
  vi.mocked(hasNativeHaptics).mockReturnValue(true)
  vi.mocked(nativeImpact).mockResolvedValue()
  vi.mocked(nativeVibration).mockResolvedValue()
  expect(triggerHaptic('heavy')).toMatchObject({ ok: true, native: true, engine: 'native' })
  // The native calls run on after the result is returned, so the test waits for them. 'heavy' adds
  // 140 ms after the impact.
  await vi.waitFor(() => expect(nativeVibration).toHaveBeenCalledWith(140))
  expect(vibrate).not.toHaveBeenCalled()
  vi.mocked(nativeImpact).mockRejectedValue(new Error('no engine'))
  triggerHaptic('light')
  // The fallback plays the phone's pattern, 35, not the browser's 18.
  await vi.waitFor(() => expect(vibrate).toHaveBeenCalledWith(35))
})
