/*
 * Checks how long a typist stays visible, on a fake clock that each test moves by hand. Every test
 * gets a new store, and `shown` reads chat 1 of it. The limits are tested one millisecond before
 * and at the moment they run out, so `performance.now` has to move along with the timers.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effect } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useTypingStore } from './typing'

let typing: ReturnType<typeof useTypingStore>
const shown = () => typing.typingUserIds(1)

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  typing = useTypingStore()
})
afterEach(() => void vi.useRealTimers())

it('shows somebody until 2.5 seconds after the last notice', () => {
  typing.setTyping(1, 'ben')
  vi.advanceTimersByTime(2000)
  typing.setTyping(1, 'ben')
  // The second notice, at 2000, moved the end from 2500 to 4500; this is 4499.
  vi.advanceTimersByTime(2499)
  expect(shown()).toEqual(['ben'])
  vi.advanceTimersByTime(1)
  expect(shown()).toEqual([])
  expect(typing.isTypingInConversation(1)).toBe(false)
})

it('shows nobody for less than a quarter of a second', () => {
  typing.setTyping(1, 'ben')
  vi.advanceTimersByTime(100)
  typing.removeTyping(1, 'ben')
  vi.advanceTimersByTime(149)
  expect(shown()).toEqual(['ben'])
  // Replaces the timer that had 1 ms left. The start stays at 0, so the removal at 2249 takes
  // effect at once.
  typing.setTyping(1, 'ben') // went on after all
  vi.advanceTimersByTime(2000)
  expect(shown()).toEqual(['ben'])
  typing.removeTyping(1, 'ben')
  expect(shown()).toEqual([])
})

it('redraws only the chat where somebody came or went', () => {
  const draws = vi.fn(shown)
  effect(() => void draws())
  typing.setTyping(2, 'eve')
  typing.setTyping(1, 'ben')
  typing.setTyping(1, 'ben')
  // Once when the effect starts and once for ben's arrival. Eve is under another key, and a
  // repeated notice leaves the map alone.
  expect(draws).toHaveBeenCalledTimes(2)
})

it('forgets a chat, or all of them, with everything that was to happen there', () => {
  typing.setTyping(0, 'ben')
  typing.setTyping(1, '')
  expect(vi.getTimerCount()).toBe(0)
  typing.setTyping(1, 'ben')
  typing.setTyping(2, 'eve')
  typing.clearConversation(1)
  expect([shown(), typing.typingUserIds(2)]).toEqual([[], ['eve']])
  typing.clear()
  expect(vi.getTimerCount()).toBe(0)
})
