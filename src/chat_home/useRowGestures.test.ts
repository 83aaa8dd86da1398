/*
 * Sends pointer, click, keyboard and menu events to a real button and counts which of tap, hold
 * and swiped answer. Fake timers decide when a press becomes a hold. Each test gets a new row with
 * its own gesture state.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useRowGestures } from './useRowGestures'

const [tap, hold, swiped] = [vi.fn(), vi.fn(), vi.fn()]
let canSwipe: boolean
let row: HTMLElement
let offset: { readonly value: number }

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  canSwipe = true
  const gestures = effectScope().run(() => useRowGestures({ tap, hold, swiped, canSwipe: () => canSwipe }))!
  offset = gestures.offset
  row = document.createElement('button')
  // Does nothing, as a dispatched event has no active pointer that could be captured.
  row.setPointerCapture = () => {}
  for (const [name, listener] of Object.entries(gestures.on))
    row.addEventListener(name, listener as EventListener)
})
afterEach(() => vi.useRealTimers())

/**
 * Positions are relative to (300, 100), the point that hold is expected to report.
 */
const touch = (type: string, x = 0, y = 0) =>
  row.dispatchEvent(
    new PointerEvent(type, { isPrimary: true, pointerType: 'touch', clientX: 300 + x, clientY: 100 + y }),
  )
const click = (detail = 1) => row.dispatchEvent(new MouseEvent('click', { detail }))
const calls = () => [tap, hold, swiped].map((answer) => answer.mock.calls.length)

it('follows a finger to the left, no further than it may and not when it scrolls or picks', () => {
  const follow = (x: number, y: number) => {
    touch('pointerdown')
    touch('pointermove', x, y)
    const moved = offset.value
    touch('pointercancel')
    return moved
  }
  // In turn: a plain swipe, one cut off at -128, one to the right that stays at 0, one within the
  // 12 px where the direction is open, and one more down than sideways, which scrolls.
  const moves = [
    [-60, 20],
    [-300, 0],
    [60, 0],
    [-11, 0],
    [-40, 60],
  ] as const
  expect(moves.map(([x, y]) => follow(x, y))).toEqual([-60, -128, 0, 0, 0])
  canSwipe = false
  expect(follow(-60, 0)).toBe(0)
  expect([offset.value, ...calls()]).toEqual([0, 0, 0, 0])
})

it('takes a finger that stays for a hold, whose click does not count', () => {
  touch('pointerdown')
  // About 8.5 px from the start, within the 10 px that still count as holding still.
  touch('pointermove', 6, 6)
  vi.advanceTimersByTime(500)
  // The hold has ended the press, so this move no longer swipes.
  touch('pointermove', -100)
  row.dispatchEvent(new MouseEvent('contextmenu')) // Android's own
  touch('pointerup', -100)
  // What has opened under the finger would get a click otherwise.
  expect(row.dispatchEvent(new Event('touchend', { cancelable: true }))).toBe(false)
  click()
  expect([hold.mock.calls, offset.value, ...calls()]).toEqual([[[300, 100]], 0, 0, 1, 0])

  // A new press clears what the hold had left, so its click is a tap again.
  touch('pointerdown')
  touch('pointerup')
  click()
  expect(calls()).toEqual([1, 1, 0])
})

it('holds nothing for a finger that catches the moving list', () => {
  const rest = () => {
    // Created before the clock moves on, so it is 300 ms old when the row receives it.
    const down = new PointerEvent('pointerdown', { isPrimary: true, pointerType: 'touch' })
    vi.advanceTimersByTime(300) // a busy page hears of it late
    row.dispatchEvent(down)
    vi.advanceTimersByTime(500)
    row.dispatchEvent(new MouseEvent('contextmenu'))
    touch('pointerup')
    click()
  }
  dispatchEvent(new Event('scroll'))
  rest()
  expect(calls()).toEqual([0, 0, 0])
  // No new scroll came before this press, so it is held as usual.
  rest()
  expect(calls()).toEqual([0, 1, 0])
})

it('opens the menu by keyboard as often as it is asked to', () => {
  for (let times = 0; times < 2; times += 1) {
    // Without the key the second menu event would be ignored as part of the first hold.
    row.dispatchEvent(new KeyboardEvent('keydown', { key: 'ContextMenu' }))
    row.dispatchEvent(new MouseEvent('contextmenu'))
  }
  expect(calls()).toEqual([0, 2, 0])
})

it('hears the keyboard after a swipe that no click followed', () => {
  touch('pointerdown')
  // Exactly the threshold, which is enough for a swipe.
  touch('pointermove', -96)
  touch('pointerup', -96)
  click(0)
  expect(calls()).toEqual([1, 0, 1])
})
