/*
 * Runs the phone binding without a component, in an effect scope of its own, against a faked
 * service and a faked clock. The path is a request for a call, then questions about its status
 * until an answer decides, then the binding request. beforeEach leaves the number confirmed; a
 * test sets init, statuses and bind as it needs and lets time pass. The log of requests shows that
 * nothing more is sent once the attempt has failed or was left.
 */
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readablePhone } from '@/core/texts/phoneFormat'
import { fakeService, held, type Asked, type Reply } from '@/core/session/fakeService'
import { usePhoneBinding } from './usePhoneBinding'

const phone = '+79991234567'
const onBound = vi.fn()
let scope: EffectScope
let binding: ReturnType<typeof usePhoneBinding>
let log: Asked[]
let init: Reply | Promise<Reply>
let bind: Reply
/** One answer for each question after the check; then the call is still awaited. */
let statuses: (Reply | Promise<Reply>)[]

const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
const says = (status: number): Reply => ({ status: 200, body: { status } })
const binds = () => log.filter(({ call }) => call === 'POST /v1/users/me/phone')
const check = (seconds = 300): Reply => ({
  status: 200,
  body: {
    check_id: 'a/b',
    call_phone_pretty: '+7 800 555-01-23',
    expires_at: new Date(Date.now() + seconds * 1000).toISOString(),
  },
})

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  init = check()
  bind = { status: 200, body: { phone } }
  statuses = []
  // The answers are looked up at each request, so a test can replace them after this. An empty
  // list of statuses goes on answering 100, which decides nothing.
  log = fakeService(({ call }) => {
    if (call.endsWith('/init')) return init
    if (call.endsWith('/status')) return statuses.shift() ?? says(100)
    return bind
  })
  scope = effectScope()
  binding = scope.run(() => usePhoneBinding(onBound))!
  binding.field.phone.value = binding.field.formatPhone('9991234567')
  binding.confirmNumber()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

async function call() {
  // Not awaited, since init may be a promise that a test still holds back.
  void binding.requestCall()
  await wait(0)
}

// By a clock 280 seconds ahead only 20 of the 300 seconds seem left, yet the count must begin at
// 300.
it.each([
  ['right', 300],
  ['almost five minutes ahead', 20],
])('binds the number once the call was received, by a clock that is %s', async (_, seconds) => {
  init = check(seconds)
  statuses = [says(100), null, says(400), says(401)]
  await call()
  expect(log[0]!.body).toEqual({ phone })
  expect(binding.step.value).toBe('call')
  expect(binding.secondsLeft.value).toBe(300)
  await wait(60)
  expect(binds().map(({ body }) => body)).toEqual([{ check_id: 'a/b' }])
  expect([binding.step.value, binding.boundPhone.value]).toEqual(['bound', phone])
  expect(onBound).toHaveBeenCalledExactlyOnceWith(phone)
})

it('binds once, however many late answers say that the call was received', async () => {
  const late = [held<Reply>(), held<Reply>()]
  // Four answers of 401 are prepared, two of them held back, and each could start a binding of its
  // own.
  statuses = [late[0]!.promise, late[1]!.promise, says(401), says(401)]
  await call()
  await wait(10)
  late.forEach(({ give }) => give(says(401)))
  await wait(60)
  expect(binds()).toHaveLength(1)
})

it.each<[string, Reply, Reply, string]>([
  ['the time was up', says(402), null, 'callExpired'],
  ['the number is none', says(202), null, 'invalidPhone'],
  ['somebody else has it', says(401), { status: 409, body: { code: 'phone_already_taken' } }, 'alreadyTaken'],
  ['another conflict', says(401), { status: 409 }, 'confirmError'],
  ['no answer to the binding', says(401), null, 'confirmError'],
])('goes back to the request with the number and a reason: %s', async (_, status, answer, reason) => {
  statuses = [status]
  bind = answer
  await call()
  await wait(3)
  expect([binding.step.value, binding.callError.value]).toEqual([
    'request',
    `messenger.accountSettings.phone.${reason}`,
  ])
  expect(binding.field.getCleanPhone()).toBe(phone)
  // Counted after the failure: the questions must have stopped too, not just the step changed.
  const asked = log.length
  await wait(60)
  expect(log).toHaveLength(asked)
})

it('gives up when the time is up, and not without a time that can be read', async () => {
  // The status stays 100 here, so only the end of the 90 seconds can finish this call.
  init = check(90)
  await call()
  await wait(90)
  expect(binding.callError.value).toBe('messenger.accountSettings.phone.callExpired')

  // A date that cannot be parsed gives no countdown, and the call is still awaited after 1000
  // seconds.
  init = { status: 200, body: { check_id: '2', call_phone_pretty: '', expires_at: 'soon' } }
  await call()
  await wait(1000)
  expect([binding.step.value, binding.secondsLeft.value]).toEqual(['call', null])
})

it.each(['reset', 'stop', 'changeNumber'] as const)('starts nothing any more after %s', async (leave) => {
  const late = held<Reply>()
  init = late.promise
  await call()
  binding[leave]()
  // The step reached by leaving is kept for comparison, because the late answer must not change
  // it.
  const { value: step } = binding.step
  late.give(check())
  await wait(60)
  expect(log).toHaveLength(1)
  expect([binding.step.value, binding.isSending.value]).toEqual([step, false])
})

it('binds nothing that was closed before the answer came', async () => {
  const late = held<Reply>()
  statuses = [late.promise]
  await call()
  await wait(3)
  // Stopped while the question is on its way; the 401 that follows must not lead to a binding.
  scope.stop()
  late.give(says(401))
  await wait(60)
  expect(binds()).toEqual([])
})

// The plus may be missing in what is stored; the third number comes back unchanged, without a
// flag.
it.each([
  ['+79991234567', '🇷🇺', '+7 (999) 123-45-67'],
  ['375291234567', '🇧🇾', '+375 (29) 123-45-67'],
  ['+44 20 7946 0000', null, '+44 20 7946 0000'],
])('%s is read as %s %s', (stored, flag, text) => {
  expect(readablePhone(stored)).toEqual({ flag, text })
})
