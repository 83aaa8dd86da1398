/*
 * Plays a finger on the record button and checks what the hold makes of it: a tap, a sent or
 * dropped recording, or one that goes on locked. Each case presses at (300, 800), moves the fake
 * clock and the pointer, and reads the calls in order from `told`.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useHoldToRecord } from './useHoldToRecord'

vi.mock('@/core/haptics', () => ({ triggerHaptic: vi.fn() }))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function press() {
  const told: string[] = []
  const scope = effectScope()
  const hold = scope.run(() =>
    useHoldToRecord({
      isDisabled: () => false,
      start: () => told.push('start'),
      finish: (send) => told.push(send ? 'send' : 'drop'),
      quickTap: () => told.push('tap'),
    }),
  )!
  const event = (type: string, clientX: number, clientY: number) =>
    Object.assign(new PointerEvent(type, { clientX, clientY, pointerId: 1 }), {})
  hold.press(event('pointerdown', 300, 800))
  return {
    hold,
    told,
    move: (left: number, up: number) => dispatchEvent(event('pointermove', 300 - left, 800 - up)),
    end: (type: 'pointerup' | 'pointercancel', left = 0, up = 0) =>
      dispatchEvent(event(type, 300 - left, 800 - up)),
  }
}

// The rows sit on both sides of each threshold. A tap may stray 14 px, so 15 does nothing; the
// recording starts at 160 ms; sliding left drops from 52 px, and 51 still sends. 52 px up locks,
// so letting go calls nothing further.
it.each([
  [100, 10, 0, ['tap']],
  [100, 15, 0, []],
  [160, 0, 0, ['start', 'send']],
  [500, 51, 0, ['start', 'send']],
  [500, 52, 0, ['start', 'drop']],
  [500, 0, 52, ['start']],
])('after %i ms and %i px to the left and %i px up: %j', (ms, left, up, expected) => {
  const { told, move, end } = press()
  vi.advanceTimersByTime(ms)
  move(left, up)
  end('pointerup', left, up)
  expect(told).toEqual(expected)
})

it('does not lock before it records, and goes on by itself when the phone takes the finger away', () => {
  const { hold, told, move, end } = press()
  move(0, 60)
  expect(hold.isLocked.value).toBe(false)
  vi.advanceTimersByTime(200)
  // The recording has run since 160 ms, so losing the finger locks it and neither sends nor drops.
  end('pointercancel')
  expect([hold.isLocked.value, told]).toEqual([true, ['start']])
})
