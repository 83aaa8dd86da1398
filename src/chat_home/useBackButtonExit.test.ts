/*
 * Presses the phone's Back button through a mocked platform module and checks which of three
 * things follows: the exit hint, a step back or leaving the app. Fake timers control how long the
 * hint lasts, and `history.back` is stubbed so that only its calls count.
 */
import { effectScope, nextTick, ref, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useHistoryBackClose } from '@/core/navigation/overlayBack'
import { exitApp } from '@/core/platform/lifecycle'
import { useBackButtonExit } from './useBackButtonExit'

const phone = vi.hoisted(() => ({ press: () => {} }))
vi.mock('@/core/platform/lifecycle', () => ({
  onBackButton: (handler: () => void) => {
    phone.press = handler
    // Unsubscribing puts the no-op back, so a later press reaches nobody.
    return () => (phone.press = () => {})
  },
  exitApp: vi.fn(async () => {}),
}))

let back: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(exitApp).mockClear()
  history.replaceState({ position: 0 }, '')
  back = vi.spyOn(history, 'back').mockReturnValue()
})
let scope: EffectScope
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

function start(isActive = ref(true)) {
  scope = effectScope()
  return scope.run(() => useBackButtonExit(isActive))!.showExitHint
}

it('leaves the app at the second press within two seconds', () => {
  const hint = start()
  phone.press()
  // At 2000 ms the hint has just expired, so the next press counts as a first one again; the third
  // comes 1900 ms later, while the hint is up, and leaves the app.
  vi.advanceTimersByTime(2000)
  phone.press()
  expect([hint.value, vi.mocked(exitApp).mock.calls.length]).toEqual([true, 0])
  vi.advanceTimersByTime(1900)
  phone.press()
  expect([hint.value, vi.mocked(exitApp).mock.calls.length]).toEqual([false, 1])
  expect(back).not.toHaveBeenCalled()
})

it('closes what is open first', () => {
  const hint = start()
  const overlay = effectScope()
  overlay.run(() => useHistoryBackClose(ref(true), () => {}))
  phone.press()
  expect([back.mock.calls.length, hint.value]).toEqual([1, false])
  overlay.stop()
})

it('goes back where there is something to go back to, and leaves other pages alone', async () => {
  const isActive = ref(true)
  const hint = start(isActive)
  // A position above 0 means there is an earlier page, so the press goes back and shows no hint.
  history.replaceState({ position: 2 }, '')
  phone.press()
  expect([back.mock.calls.length, hint.value]).toEqual([1, false])
  isActive.value = false
  await nextTick()
  phone.press()
  // Still the one call from the first press: the second came while the page was inactive.
  expect(back).toHaveBeenCalledOnce()
})
