/*
 * Checks how the registration state reacts to typed input, late answers and failed requests. Fake
 * timers drive the delay before a nickname check, while fakeService answers the requests and logs
 * each call. A test sets the state and reads what is computed from it, advances the clock past the
 * delay, or submits with a signIn of its own that calls createAccount.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import type { AuthTokens } from '@/core/session/authApi'
import { useRegistration } from './useRegistration'

const tokens = { access_token: 'access', refresh_token: 'refresh' }
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function filledIn() {
  const registration = useRegistration()
  // Trimmed, this password has exactly the 6 characters that are required, but it is compared with
  // its spaces, so a confirmation of "secret" does not match.
  Object.assign(registration.state, { nickname: ' kasia ', password: ' secret ', confirmation: ' secret ' })
  return registration
}

it.each([
  [{}, true],
  [{ nickname: '  ' }, false],
  [{ password: '      ', confirmation: '      ' }, false],
  [{ confirmation: 'secret' }, false],
  [{ confirmation: '' }, false],
  [{ availability: 'taken' }, false],
  [{ checking: true }, false],
  [{ submitting: true }, false],
])('with %j it can be sent: %s', (changes, possible) => {
  const { state, canSubmit } = filledIn()
  Object.assign(state, changes)
  expect(canSubmit.value).toBe(possible)
})

it('believes only the answer about the nickname that stands there', async () => {
  const slow = held<Reply>()
  // The log already holds the current call when the reply is chosen, so length 1 means the first
  // request, and only that one is kept waiting.
  const log = fakeService(() =>
    log.length === 1 ? slow.promise : { status: 200, body: { available: true } },
  )
  const { state, checkNickname } = useRegistration()
  const type = async (nickname: string, ms: number) => {
    state.nickname = nickname
    checkNickname()
    await vi.advanceTimersByTimeAsync(ms)
  }
  await type('ka', 600)
  // "ka" sends nothing even after 600 ms because it is no valid nickname, and "kas" is replaced
  // after 200 of its 500 ms.
  await type('kas', 200)
  expect(log).toHaveLength(0)
  await type('kasi', 600)
  expect(state.checking).toBe(true)
  await type('kasia', 600)
  // The late "taken" belongs to "kasi". By now latestCheck has moved on to "kasia", so it must
  // change nothing.
  slow.give({ status: 200, body: { available: false } })
  await vi.advanceTimersByTimeAsync(10)
  expect(log).toHaveLength(2)
  expect(state).toMatchObject({ availability: 'available', checking: false })
})

it('calls no nickname free that nobody can have, and says why', async () => {
  fakeService(() => ({ status: 200, body: { available: true } }))
  const { state, fault, checkNickname } = useRegistration()
  state.nickname = 'Света'
  checkNickname()
  await vi.advanceTimersByTimeAsync(1000)
  expect(state.availability).toBeNull()
  expect(fault.value).toBe('auth.setup.errors.nicknameInvalid')
})

it('does not find the nickname taken by the account that is being made', async () => {
  const log = fakeService(() => ({ status: 200, body: tokens }))
  const { checkNickname, submit } = filledIn()
  checkNickname()
  await submit(async (createAccount) => {
    await createAccount()
    // The check would fall due after 500 ms, in the middle of the submission, had submit not
    // cleared its timer.
    await vi.advanceTimersByTimeAsync(1000)
  })
  expect(log.map(({ call }) => call)).toEqual(['POST /v1/auth/register'])
})

it('finds the account that was made while the answer got lost', async () => {
  const replies: Record<string, Reply> = {
    '/v1/auth/register': null,
    '/v1/auth/login': { status: 200, body: tokens },
  }
  fakeService(({ call }) => replies[call.split(' ')[1]!]!)
  const { state, submit } = filledIn()
  const received: AuthTokens[] = []
  const signIn = async (createAccount: () => Promise<AuthTokens>) => void received.push(await createAccount())

  await submit(signIn)
  expect(state.failure).toBe('other')
  // Nickname and password are the same as in the lost attempt, so the 409 leads to a login instead
  // of an error.
  replies['/v1/auth/register'] = { status: 409 }
  await submit(signIn)
  expect(received).toEqual([{ ...tokens, profile_required: true }])

  // A changed nickname makes this a different account from the last one asked for, so here a 409
  // does mean taken.
  state.nickname = 'anna' // somebody else's
  await submit(signIn)
  expect(received).toHaveLength(1)
  expect(state.availability).toBe('taken')
})
