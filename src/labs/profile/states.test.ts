/*
 * Pins labHoursAgoToday at faked local times: three hours back without the seconds, or midnight
 * where that would reach into yesterday.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { labHoursAgoToday } from './states'

afterEach(() => void vi.useRealTimers())

it.each([
  { now: [15, 47, 30], seen: [12, 47] },
  { now: [2, 10, 0], seen: [0, 0] },
  { now: [3, 0, 0], seen: [0, 0] },
])('at $now somebody was seen three hours ago, or as the day began: $seen', ({ now, seen }) => {
  // Local time on both sides, so the result does not depend on the time zone of the machine.
  const at = ([hour, minute, second = 0]: number[]) => new Date(2026, 2, 1, hour, minute, second)
  vi.useFakeTimers({ now: at(now) })
  expect(labHoursAgoToday(3)).toBe(at(seen).toISOString())
})
