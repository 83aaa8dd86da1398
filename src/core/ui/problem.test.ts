/*
 * Begins a task with `useProblem`, lets something happen to its place, then reports the failure
 * and compares the text in place with the toast.
 */
import { effectScope, nextTick, ref } from 'vue'
import { beforeEach, expect, it } from 'vitest'
import { endUserSession } from '../session/generation'
import { useProblem } from './problem'
import { currentToast, toast } from './toast'

const place = ref<string | null>(null)
const screen = () => {
  const scope = effectScope()
  // The scope stands in for a component: stopping it runs `onScopeDispose`, as when a page goes.
  return { scope, ...scope.run(() => useProblem(place))! }
}
beforeEach(() => {
  place.value = 'anna'
  // Puts an empty text in place of the last test's notice, which is why a row without a notice
  // expects '' and not undefined.
  toast('')
})

it.each<[string, (scope: ReturnType<typeof effectScope>) => unknown, string, string]>([
  ['where it was begun', () => {}, 'No line', ''],
  ['elsewhere once that is closed', () => (place.value = null), '', 'Rename\u00a0· No line'],
  [
    'elsewhere when it is about somebody else by now',
    () => (place.value = 'ben'),
    '',
    'Rename\u00a0· No line',
  ],
  ['elsewhere when its page has gone', (scope) => scope.stop(), '', 'Rename\u00a0· No line'],
  ['to nobody after a sign-out', (scope) => (scope.stop(), endUserSession()), '', ''],
])('says what went wrong %s', async (_, happens, here, elsewhere) => {
  const { scope, problem, begin } = screen()
  const fail = begin('Rename')
  // The sign-out row stops the scope first: while the visit lasts, the text would still be said in
  // place.
  happens(scope)
  await nextTick()
  fail('No line')
  expect([problem.value, currentToast.value?.text]).toEqual([here, elsewhere])
})

it('takes back what it said with the next try, and when its place opens again', () => {
  const { problem, begin } = screen()
  begin()('No line')
  const fail = begin()
  expect(problem.value).toBe('')
  fail('No line')
  place.value = null
  // Closing alone clears nothing; only a place that is set again does.
  expect(problem.value).toBe('No line') // as it fades
  place.value = 'anna'
  expect(problem.value).toBe('')
})
