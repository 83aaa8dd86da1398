/*
 * Drives a call check from its start to stored tokens, against a service whose answers each test
 * chooses. A check begins with `initCall`; `checkStatus` then asks for its code and, on 401, goes
 * on to verify. The tests compare the returned status with the shared state and with localStorage,
 * and some count requests. That state lives in the module, so it has to be emptied between tests.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from './fakeService'
import { getStoredProfileCompleted } from './tokenStore'
import { usePhoneAuth } from './usePhoneAuth'
import { getAuthProfileCompletionState } from './useAuth'

const { phoneAuth, initCall, checkStatus, confirmCreate, reset } = usePhoneAuth()
const tokens = { access_token: 'access', refresh_token: 'refresh' }
const noAccount = { status: 404, body: { code: 'phone_account_not_found' } }

/** The service's answers to the status question and to the verification. */
function service(status: Reply, verify: Reply | ((create: boolean) => Reply) = null) {
  // Numbers the checks, so a second one gets another id. The slash in `c/1` proves that ids are
  // encoded in paths: the request log below has `c%2F1`.
  let checks = 0
  return fakeService(({ call, body }) => {
    if (call.endsWith('/init'))
      return { status: 200, body: { check_id: `c/${++checks}`, call_phone_pretty: '+7 800' } }
    if (call.endsWith('/status')) return status
    return typeof verify === 'function'
      ? verify((body as { create_if_missing: boolean }).create_if_missing)
      : verify
  })
}
/**
 * The check's own code travels in the body of an HTTP 200, so `seen(401)` means a received call,
 * not a refused request.
 */
const seen = (code: number) => ({ status: 200, body: { status: code } })

beforeEach(() => {
  // Besides emptying the state, this raises the counter that keeps a late answer to an earlier
  // `initCall` from being stored.
  reset()
  localStorage.clear()
})

describe('a call check', () => {
  it.each<[string, Reply, Reply, string]>([
    ['the call is awaited (100)', seen(100), null, 'calling'],
    ['the call is awaited (400)', seen(400), null, 'calling'],
    ['the time is up', seen(402), null, 'expired'],
    ['the service reports a failure', seen(202), null, 'error'],
    ['the service cannot be reached', null, null, 'calling'],
    ['the call came', seen(401), { status: 200, body: tokens }, 'confirmed'],
    ['the call came from an unknown number', seen(401), noAccount, 'account-not-found'],
    ['the verification fails otherwise', seen(401), { status: 404, body: { code: 'other' } }, 'calling'],
  ])('when %s', async (_, status, verify, expected) => {
    service(status, verify)
    await initCall('+79990000101')
    expect(await checkStatus()).toBe(expected)
    expect(phoneAuth.value?.status).toBe(expected)
    expect(localStorage.getItem('auth_token')).toBe(expected === 'confirmed' ? 'access' : null)
  })

  it('makes a new account once the user agrees, whose profile is still to be completed', async () => {
    // `checkStatus` verifies without asking for an account and gets the 404; `confirmCreate`
    // passes true for the same check and gets tokens.
    service(seen(401), (create) =>
      create ? { status: 200, body: { ...tokens, profile_required: true, is_new_user: true } } : noAccount,
    )
    await initCall('+79990000199')
    expect(await checkStatus()).toBe('account-not-found')
    expect(await confirmCreate()).toBe('confirmed')
    expect(phoneAuth.value).toMatchObject({ verifyComplete: true, isNewUser: true, profileRequired: true })
    expect(await getAuthProfileCompletionState()).toBe('incomplete')
    expect(await getStoredProfileCompleted()).toBe(false)
  })

  it('is verified once, however often it is asked after', async () => {
    const log = service(seen(401), { status: 200, body: tokens })
    await initCall('+79990000101')
    // The two overlapping calls share one running poll. The third finds `verifyComplete` set and
    // answers without a request, so the log holds a single verification.
    expect(await Promise.all([checkStatus(), checkStatus()])).toEqual(['confirmed', 'confirmed'])
    expect(await checkStatus()).toBe('confirmed')
    expect(log.map(({ call }) => call)).toEqual([
      'POST /v1/auth/callcheck/init',
      'GET /v1/auth/callcheck/c%2F1/status',
      'POST /v1/auth/callcheck/verify',
    ])
  })

  it.each([
    ['the user has left the page', async () => reset()],
    ['another check was started', async () => void (await initCall('+79990000102'))],
  ])('signs nobody in when %s', async (_, leave) => {
    // Held back so that the check is given up while its verification is under way. `accept` then
    // no longer finds its check id waiting and returns before anything is stored.
    const verify = held<Reply>()
    const log = fakeService(({ call }) => {
      // The log has grown by the second start, so that check gets a different id.
      if (call.endsWith('/init')) return { status: 200, body: { check_id: String(log.length) } }
      return call.endsWith('/verify') ? verify.promise : seen(401)
    })
    await initCall('+79990000101')
    const running = checkStatus()
    await vi.waitFor(() => expect(log.at(-1)?.call).toContain('/verify'))
    await leave()
    verify.give({ status: 200, body: tokens })
    await running
    expect(localStorage).toHaveLength(0)
  })
})
