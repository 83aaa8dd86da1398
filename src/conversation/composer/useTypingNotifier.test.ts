/*
 * Runs the notifier in its own effect scope, with a faked clock and a chat API that notes each
 * call and then fails, so that the order of starts and stops can be compared.
 */
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { chatApi } from '@/core/session/http'
import { useTypingNotifier } from './useTypingNotifier'

let sent: string[]
let scope: EffectScope
let notifier: ReturnType<typeof useTypingNotifier>

beforeEach(() => {
  vi.useFakeTimers()
  sent = []
  // Split at its slashes, the path has the chat's id at index 4, after an empty first part.
  const take = (word: string) => (path: string) => {
    sent.push(`${word} ${path.split('/')[4]}`)
    return Promise.reject(new Error('no network'))
  }
  vi.spyOn(chatApi, 'post').mockImplementation(take('start'))
  vi.spyOn(chatApi, 'delete').mockImplementation(take('stop'))
  scope = effectScope()
  notifier = scope.run(useTypingNotifier)!
})
afterEach(() => vi.useRealTimers())

it('tells once that somebody types, and once that they have stopped', () => {
  for (let key = 0; key < 10; key++) {
    notifier.notifyKeystroke(5)
    // Each key starts the wait of 2200 ms anew, so 2100 never ends it; the 100 below do.
    vi.advanceTimersByTime(2100)
  }
  expect(sent).toEqual(['start 5'])
  vi.advanceTimersByTime(100)
  expect(sent).toEqual(['start 5', 'stop 5'])
  notifier.notifyKeystroke(5)
  expect(sent).toEqual(['start 5', 'stop 5', 'start 5'])
})

it('stops at once when the text is sent, when the chat changes and when it is left, and only then', async () => {
  await notifier.flushStopTyping()
  notifier.notifyKeystroke(5)
  await notifier.flushStopTyping()
  notifier.notifyKeystroke(5)
  // A key in another chat sends stop 5 before start 7.
  notifier.notifyKeystroke(7)
  scope.stop()
  vi.runAllTimers()
  expect(sent).toEqual(['start 5', 'stop 5', 'start 5', 'stop 5', 'start 7', 'stop 7'])
})
