/*
 * Checks that giving a reaction starts a burst and taking it back does not, while both reach the
 * store. Fake timers carry the bursts through their stages, and the lengths of the two particle
 * lists tell what is in flight.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { sampleMessage } from '@/data/sampleRecords'
import { useMessagesStore } from '@/messages/messagesStore'
import { mainParticles, sparkParticles } from './useReactionBurst'
import { useReactionPicker } from './useReactionPicker'

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  // Vitest runs a function returned from beforeEach after the test.
  return () => vi.useRealTimers()
})

const inTheAir = () => [mainParticles.value.length, sparkParticles.value.length]

it('celebrates each reaction that is given, and none that is taken back', () => {
  const toggleReaction = vi.spyOn(useMessagesStore(), 'toggleReaction').mockResolvedValue(true)
  const { pick } = useReactionPicker(
    1,
    () => 'anna',
    () => {},
  )
  const given = { emoji: 'fire', count: 1, userIds: ['anna'], self: true }
  void pick(sampleMessage({ reactions: [given] }), 'fire', 0, 0)
  expect(inTheAir()).toEqual([0, 0])

  void pick(sampleMessage({ id: 2, reactions: [{ ...given, self: false }] }), 'fire', 0, 0)
  vi.advanceTimersByTime(500)
  void pick(sampleMessage({ id: 3 }), 'cry', 0, 0)
  expect(inTheAir()).toEqual([2, 0])
  // The first burst is now 1100 ms old: its flight ended at 1080 and its 10 sparks came at 780.
  // 'cry' is 600 ms old and still flying.
  vi.advanceTimersByTime(600)
  expect(inTheAir()).toEqual([1, 10])
  // At 800 ms 'cry' has its sparks too; the first ones are 520 ms old and last at least 650.
  vi.advanceTimersByTime(200)
  expect(inTheAir()).toEqual([1, 20])
  vi.advanceTimersByTime(1500)
  expect(inTheAir()).toEqual([0, 0])
  expect(toggleReaction.mock.calls.map(([, id, emoji]) => [id, emoji])).toEqual([
    [1, 'fire'],
    [2, 'fire'],
    [3, 'cry'],
  ])
})
