// The promises of a session: one refresh for everybody, one way out, and nothing of one user in the hands of the next.
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { RequestError } from '@/core/errors'
import { provideMessenger, type Messenger } from '@/core/messenger'
import { router } from '@/core/navigation/router'
import { providePages, type Pages } from '@/core/navigation/routes'
import { authApi } from './authApi'
import { fakeService, held, type Asked, type Reply } from './fakeService'
import { beginUserSession, endUserSession, getSessionGeneration, StaleSessionError } from './generation'
import { authHttp, chatApi } from './http'
import { clearAuthState, provideSignOut } from './signOut'
import {
  decodeJwtExpiryMs,
  ensureFreshAccessToken,
  recoverFromUnauthorized,
  refreshTokens,
} from './tokenRefresh'
import { currentUser, fetchCurrentUser, signInWith, useAuth } from './useAuth'
import { usePhoneAuth } from './usePhoneAuth'
import { finishSignOut, signOut } from './userSession'

/**
 * Neither token contains a dot, so decodeJwtExpiryMs finds no second part, catches the error and
 * answers null. A session made with these names therefore counts as due for renewal whenever
 * ensureFreshAccessToken looks at it.
 */
const tokensOf = (name: string) => ({ access_token: `access ${name}`, refresh_token: `refresh ${name}` })
/**
 * A plain copy of the whole storage, so that toEqual also fails on a key that nobody expected,
 * such as a leftover user id.
 */
const stored = () => ({ ...localStorage })
const refreshes = (log: Asked[]) => log.filter(({ call }) => call === 'POST /v1/auth/refresh').length

const messenger = { dispose: vi.fn(async () => {}), deleteDatabase: vi.fn(async () => {}) }
// The cast is needed because the double has just the two methods that these tests observe.
provideMessenger(async () => messenger as unknown as Messenger)
// Whatever page name the routes ask for, the proxy hands out a loader for an empty component.
// Navigation thus runs for real without loading a screen.
providePages(new Proxy({} as Pages, { get: () => async () => ({ default: { render: () => null } }) }))
// Vitest lifts this call above the imports, so the router already gets the empty layout when it
// loads.
vi.mock('@/core/shell/AppShellLayout.vue', () => ({ default: { render: () => null } }))
/**
 * The spy runs the real steps and only records the calls. Without provideSignOut, clearAuthState
 * would run the default of signOut.ts, which does nothing, and the storage would stay full.
 */
const leave = vi.fn(signOut)
provideSignOut(leave)
/** What the service is told of those who have left; nobody waits for its answer. */
const lastWords = vi.fn((_address: string, _request: RequestInit) => new Promise(() => {}))

// The order matters: fetch is replaced before the sign-out that may use it, and the mocks are
// cleared last, because clearAuthState has just called `leave` and would spoil every count of
// sign-outs.
beforeEach(async () => {
  vi.stubGlobal('fetch', lastWords)
  await router.push('/login')
  await clearAuthState()
  usePhoneAuth().reset()
  localStorage.clear()
  vi.clearAllMocks()
})

/** The answer to the question whether a nickname is free. It needs no token, and tells that the service is well. */
const taken: Reply = { status: 200, body: { available: false } }

/** Knows one access token and trades one refresh token for it; each trade works once. */
function serviceWithExpiredToken({ refuses = false } = {}) {
  // A refusal takes two rounds. After the first 401, renew puts the nickname question; the reply
  // `taken` carries `available`, so the service counts as well, and only the second 401 becomes
  // auth_failed. The nickname branch must therefore answer whatever token is sent. Other calls get
  // their own name back as the body, which shows that each caller received its own answer.
  return fakeService(({ call, token, body }) => {
    if (call === 'POST /v1/auth/refresh') {
      const known = (body as { refresh_token: string }).refresh_token === 'refresh old'
      return known && !refuses ? { status: 200, body: tokensOf('new') } : { status: 401 }
    }
    if (call === 'GET /v1/auth/nickname-available') return taken
    return token === 'access new' ? { status: 200, body: call } : { status: 401, body: { error: 'expired' } }
  })
}

// The status is 200, so only a look at the content can stop this answer. signInWith checks the
// access token before it signs anybody out or writes anything.
it('signs nobody in with an answer that has no tokens', async () => {
  fakeService(() => ({ status: 200, body: {} }))
  await expect(authApi.loginWithPassword('anna', 'secret').then(signInWith)).rejects.toThrow(RequestError)
  expect(stored()).toEqual({})
})

describe('an expired access token', () => {
  beforeEach(async () => {
    await signInWith(tokensOf('old'))
    // signInWith goes through clearAuthState and so calls `leave` itself; that call must not count
    // in the tests below.
    leave.mockClear()
  })

  it('is renewed once for all requests that meet it, and nobody notices', async () => {
    const log = serviceWithExpiredToken()
    // All three carry "access old" and meet a 401. The first to reach refreshTokensOnce starts the
    // refresh and the others join it, across both clients, because it is shared per session
    // generation.
    const answers = await Promise.all([
      chatApi.get('/v1/a'),
      chatApi.post('/v1/b', { x: 1 }),
      authHttp.get('/v1/c'),
    ])
    expect(answers.map(({ data }) => data)).toEqual(['GET /v1/a', 'POST /v1/b', 'GET /v1/c'])
    expect(refreshes(log)).toBe(1)
    expect(stored()).toEqual({ auth_token: 'access new', auth_refresh_token: 'refresh new' })
    // A 401 that was under way all the time needs no further refresh.
    expect(await recoverFromUnauthorized(getSessionGeneration(), 'access old')).toBe('access new')
    // The stored "access new" differs from the "access old" that was sent, so
    // recoverFromUnauthorized returns it before it gets to refreshTokensOnce.
    expect(refreshes(log)).toBe(1)
  })

  it('ends in one sign-out when the refresh is refused, and every caller gets its own 401', async () => {
    serviceWithExpiredToken({ refuses: true })
    // Promise.all would reject with the first failure and hide how the other two ended.
    const outcomes = await Promise.allSettled([
      chatApi.get('/v1/a'),
      chatApi.get('/v1/b'),
      authHttp.get('/v1/c'),
    ])
    for (const outcome of outcomes)
      expect(outcome).toMatchObject({ status: 'rejected', reason: { response: { status: 401 } } })
    // Every caller learns of the same auth_failed, but whoever finds a sign-out running leaves it
    // at that and returns null. The original 401 then stands, rather than a StaleSessionError.
    expect(leave).toHaveBeenCalledOnce()
    expect(stored()).toEqual({})
  })

  it('is not renewed a second time for the same request', async () => {
    const log = fakeService(({ call }) =>
      call.endsWith('/refresh') ? { status: 200, body: tokensOf('new') } : { status: 401 },
    )
    await expect(chatApi.get('/v1/a')).rejects.toMatchObject({ response: { status: 401 } })
    // Request, refresh, request again, and then the end: the answer to the second attempt is
    // final. A 401 to a token just renewed is no reason to sign out either, so the new pair stays
    // stored.
    expect(log.map(({ call }) => call)).toEqual(['GET /v1/a', 'POST /v1/auth/refresh', 'GET /v1/a'])
    expect(stored().auth_token).toBe('access new')
  })
})

describe('a refresh', () => {
  beforeEach(() => signInWith(tokensOf('old')))

  // Without both tokens even a 200 is a refusal: askForTokens returns the number 200. The nickname
  // answer is also 200, but it carries `available`, so the service counts as well and the second
  // try settles it as auth_failed. 502 and 503 are not among the statuses taken for a refusal and
  // become network_error at once.
  it.each<[string, Reply, string]>([
    ['both tokens', { status: 200, body: tokensOf('new') }, 'success'],
    ['no refresh token', { status: 200, body: { access_token: 'new' } }, 'auth_failed'],
    [
      'an empty access token',
      { status: 200, body: { access_token: '', refresh_token: 'new' } },
      'auth_failed',
    ],
    ['400', { status: 400 }, 'auth_failed'],
    ['401', { status: 401 }, 'auth_failed'],
    ['403', { status: 403 }, 'auth_failed'],
    ['502', { status: 502 }, 'network_error'],
    ['503', { status: 503 }, 'network_error'],
    ['nothing', null, 'network_error'],
  ])('answered with %s', async (_, reply, status) => {
    fakeService(({ call }) => (call === 'POST /v1/auth/refresh' ? reply : taken))
    expect(await refreshTokens()).toMatchObject({ status })
    // Even after auth_failed the old token is still there: refreshTokens only reports, and signing
    // out is left to its callers.
    expect(stored().auth_token).toBe(status === 'success' ? 'access new' : 'access old')
  })

  // Whoever stands in for the service gives the same reply to the refresh and to both open
  // questions. For JSON with 403, each question returns 403 again without `available`, so
  // isServiceWell answers false and the refusal becomes network_error.
  it.each<[string, Reply]>([
    ['a page', { status: 200, text: '<!doctype html>' }],
    ['a page that refuses', { status: 403, text: '<html>' }],
    ['a page that asks for a password', { status: 401, text: '<html>' }],
    ['JSON', { status: 200, body: {} }],
    ['JSON that refuses', { status: 403, body: { error: 'forbidden' } }],
  ])('signs nobody out when somebody answers every question with %s', async (_, reply) => {
    fakeService(() => reply)
    expect(await ensureFreshAccessToken()).toBe(false)
    // The pair is kept although there is no usable token now, so a later refresh can still succeed
    // with it.
    expect(stored()).toEqual({ auth_token: 'access old', auth_refresh_token: 'refresh old' })
  })

  // In the first row the nickname question is refused with 401 like the refresh and proves
  // nothing; the second question gets 404, which differs from 401, so the service counts as well.
  // In the last two rows 502 and 500 end the check at once, since anything from 500 up means
  // trouble.
  it.each([
    [401, 401, 'auth_failed'],
    [403, 403, 'auth_failed'],
    [401, 502, 'network_error'],
    [500, 500, 'network_error'],
  ])('refused with %i where a nickname is asked for in vain (%i): %s', async (refusal, other, status) => {
    fakeService(({ call }) => {
      if (call === 'GET /v1/auth/callcheck/0/status')
        return { status: 404, body: { code: 'check_not_found' } }
      return { status: call === 'POST /v1/auth/refresh' ? refusal : other }
    })
    expect(await refreshTokens()).toEqual({ status })
  })

  // The list holds the answers to successive refreshes, the next column the answer to anything
  // else. With 500 and then 429, the 429 differs from the refusal and is below 500, so the refresh
  // is tried again and succeeds. With 500 for everything there is no second try.
  it.each<[string, Reply[], Reply, string, number]>([
    ['an ill service', [{ status: 500 }], { status: 500 }, 'network_error', 1],
    ['a service that is gone a moment later', [{ status: 500 }], null, 'network_error', 1],
    [
      'a service that does not know the token',
      [{ status: 500 }, { status: 500 }],
      { status: 200 },
      'auth_failed',
      2,
    ],
    [
      'a service that is well again',
      [{ status: 500 }, { status: 200, body: tokensOf('new') }],
      { status: 429 },
      'success',
      2,
    ],
  ])('answered with 500 by %s', async (_, replies, other, status, times) => {
    // shift empties the array in the table, so each row can run only once. One refresh more than
    // planned would get undefined for an answer.
    const log = fakeService(({ call }) => (call === 'POST /v1/auth/refresh' ? replies.shift()! : other))
    expect(await refreshTokens()).toMatchObject({ status })
    expect(refreshes(log)).toBe(times)
  })

  it('that is refused because another tab was faster goes on with the pair of that tab', async () => {
    // The other tab's pair lands in storage while the request is under way. The 401 to every
    // question first makes the renewal a network_error, but renew looks at the storage before it
    // looks at that result, and the refresh token there is no longer the one it sent.
    fakeService(() => {
      localStorage.setItem('auth_token', 'access tab')
      localStorage.setItem('auth_refresh_token', 'refresh tab')
      return { status: 401 }
    })
    expect(await refreshTokens()).toEqual({ status: 'success', accessToken: 'access tab' })
    expect(stored().auth_refresh_token).toBe('refresh tab')
  })

  it('that had to wait for another tab is spared', async () => {
    const log = fakeService(() => ({ status: 401 }))
    // Stands in for the browser's lock: the other window stores its pair before the callback gets
    // its turn. renew then finds another refresh token than the one it was given and asks nobody,
    // hence the empty log.
    const request = async (_: string, refresh: () => Promise<unknown>) => {
      localStorage.setItem('auth_token', 'access tab')
      localStorage.setItem('auth_refresh_token', 'refresh tab')
      return refresh()
    }
    vi.stubGlobal('navigator', { locks: { request } })
    expect(await refreshTokens()).toEqual({ status: 'success', accessToken: 'access tab' })
    expect(log).toEqual([])
  })

  // The margin is 120 seconds, so these rows lie one second to either side of it. With 121 left
  // the token is fresh as long as the check comes within that second; with 119 it is renewed.
  it.each([
    [121, 0],
    [119, 1],
  ])('with %i seconds left to the token is made %i times', async (seconds, times) => {
    const log = fakeService(() => ({ status: 200, body: tokensOf('new') }))
    // `exp` counts seconds while Date.now() counts milliseconds. The padding is cut off as in a
    // real JWT, and the signature can be missing because only the second part is read.
    const payload = btoa(JSON.stringify({ exp: Date.now() / 1000 + seconds })).replace(/=+$/, '')
    localStorage.setItem('auth_token', `head.${payload}`)
    expect(await ensureFreshAccessToken()).toBe(true)
    expect(refreshes(log)).toBe(times)
  })

  it('is due when the token does not say how long it lasts', () => {
    // Three ways to null: no second part, a part that atob rejects, and an `exp` that is text
    // instead of a number. A null expiry never counts as fresh, so such a token is renewed on each
    // check.
    for (const token of ['opaque', 'a.b.c', `a.${btoa('{"exp":"1"}')}`])
      expect(decodeJwtExpiryMs(token)).toBeNull()
  })
})

describe('what is under way at a sign-out', () => {
  // Believed too late, these answers would store tokens, a user id or a finished profile, and that
  // is what the tests look for afterwards.
  const answers: Record<string, Reply> = {
    'POST /v1/auth/refresh': { status: 200, body: tokensOf('late') },
    'GET /v1/users/me': { status: 200, body: { id: 'anna', first_name: 'Anna', profile_completed: true } },
    'GET /v1/auth/callcheck/7/status': { status: 200, body: { status: 401 } },
    'POST /v1/auth/callcheck/verify': { status: 200, body: { ...tokensOf('late'), profile_required: false } },
  }

  // Each work is paired with the last call it makes, the one held back. checkStatus makes an
  // earlier call on the way, which is answered from the table above.
  const works: [string, () => Promise<unknown>][] = [
    ['POST /v1/auth/refresh', ensureFreshAccessToken],
    ['GET /v1/users/me', fetchCurrentUser],
    ['POST /v1/auth/callcheck/verify', () => usePhoneAuth().checkStatus()],
  ]
  it.each(
    works.flatMap(([call, work]) => [
      { call, work, next: null },
      { call, work, next: 'ben' },
    ]),
  )('leaves nothing behind: $call, next user $next', async ({ call: slowCall, work, next }) => {
    const slow = held<Reply>()
    const log = fakeService(({ call }) => {
      if (call === 'POST /v1/auth/callcheck/init') return { status: 200, body: { check_id: '7' } }
      return call === slowCall ? slow.promise : answers[call]!
    })
    await usePhoneAuth().initCall('+79990000101')
    await signInWith(tokensOf('anna'))
    const running = work()
    // The sign-out must come after the slow call has gone out; otherwise the work might stop
    // earlier and the late answer would never be put to the test.
    await vi.waitFor(() => expect(log.at(-1)?.call).toBe(slowCall))

    await clearAuthState()
    if (next) await signInWith(tokensOf(next))
    // The sign-out and the next sign-in have both called `leave`. From here on a call could only
    // come from the late answer.
    leave.mockClear()
    slow.give(answers[slowCall]!)
    await running
    // For the refresh, holds() is false by now, so renew returns network_error without storing
    // "late". That result is not terminal, so ensureFreshAccessToken does not sign out the next
    // user either.
    expect(stored()).toEqual(next ? { auth_token: 'access ben', auth_refresh_token: 'refresh ben' } : {})
    expect(currentUser.value).toBeNull()
    expect(leave).not.toHaveBeenCalled()
  })

  it('is answered to nobody, whether it went well or badly', async () => {
    for (const reply of [{ status: 200 }, { status: 404 }, { status: 401 }]) {
      await signInWith(tokensOf('anna'))
      const slow = held<Reply>()
      const log = fakeService(() => slow.promise)
      // The expectation is attached before the answer is given, so the rejection has a handler
      // from the start; it is awaited further down.
      const request = expect(chatApi.post('/v1/messages', { body: 'Hi' })).rejects.toThrow(StaleSessionError)
      await vi.waitFor(() => expect(log).toHaveLength(1))
      // Signing in ends the earlier session first, which makes the generation of the waiting
      // request stale. A 401 then throws before any refresh, so the log stays at one entry for all
      // three replies.
      await signInWith(tokensOf('ben'))
      slow.give(reply)
      await request
      expect(log).toHaveLength(1) // never sent again in the name of the next user
    }
  })

  it('is not sent again when the user changes during the refresh', async () => {
    await signInWith(tokensOf('anna'))
    const refresh = held<Reply>()
    const log = fakeService(({ call }) => (call.endsWith('/refresh') ? refresh.promise : { status: 401 }))
    const request = expect(chatApi.post('/v1/messages', {})).rejects.toThrow(StaleSessionError)
    // Here the 401 arrives while the session still holds, so the first check in
    // recoverFromUnauthorized passes. Only its second check, after the refresh, can notice the
    // change of user.
    await vi.waitFor(() => expect(refreshes(log)).toBe(1))
    await clearAuthState()
    await signInWith(tokensOf('ben'))
    refresh.give({ status: 200, body: tokensOf('late') })
    await request
    // The message and the refresh; a third entry would be the message sent with the next user's
    // token.
    expect(log).toHaveLength(2)
    expect(stored().auth_token).toBe('access ben')
  })

  it('before the first user of the launch is known is delivered', async () => {
    localStorage.setItem('auth_token', 'access anna')
    const slow = held<Reply>()
    fakeService(() => slow.promise)
    const request = chatApi.get('/v1/a')
    // Naming the first user must not count as a change of user, or requests sent early in a launch
    // would fail as stale.
    beginUserSession('anna')
    slow.give({ status: 200, body: 'here' })
    expect(await request).toMatchObject({ data: 'here' })
  })
})

describe('signing out', () => {
  it('leaves nothing on the device, and tells the service by itself', async () => {
    await signInWith(tokensOf('anna'))
    beginUserSession('anna')
    // This key is not one of the session's own, so clearing only those would leave it behind.
    localStorage.setItem('draft', 'of anna')
    await router.push('/privacy')
    await useAuth().logout()
    expect(stored()).toEqual({})
    expect(messenger.deleteDatabase).toHaveBeenCalledWith('anna')
    expect(router.currentRoute.value.path).toBe('/login')
    // The refresh token has to be read before the storage is emptied, and `keepalive` lets the
    // request outlive the page. The stubbed fetch never answers, so a sign-out that waited for it
    // would not get this far.
    expect(lastWords).toHaveBeenCalledExactlyOnceWith(
      expect.stringMatching(/\/v1\/auth\/logout$/),
      expect.objectContaining({ keepalive: true, body: '{"refresh_token":"refresh anna"}' }),
    )
  })

  it('takes every step, whatever the others do', async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    await signInWith(tokensOf('anna'))
    beginUserSession('anna')
    // The first step fails, yet the deletion and the redirect must follow, and clearAuthState
    // itself must resolve. The failure shows up only in the log.
    messenger.dispose.mockRejectedValueOnce(new Error('no'))
    await router.push('/privacy')
    await clearAuthState({ forceRedirect: true })
    expect(messenger.deleteDatabase).toHaveBeenCalledWith('anna')
    expect(router.currentRoute.value.path).toBe('/login')
    expect(log).toHaveBeenCalledWith('[auth] messenger teardown failed:', expect.any(Error))
  })

  it('happens once for everybody who asks meanwhile, as the first one asked', async () => {
    await Promise.all([clearAuthState(), clearAuthState({ forceRedirect: true })])
    // The second call gets the promise of the first, and its forceRedirect is dropped with it.
    expect(leave).toHaveBeenCalledExactlyOnceWith(false)
  })

  it('shows the sign-in page at once, and is over before the next user signs in', async () => {
    await signInWith(tokensOf('anna'))
    beginUserSession('anna')
    await router.push('/privacy')
    const deleted = held<void>()
    // Holding the deletion open keeps the sign-out running, so signInWith joins it through
    // clearAuthState and cannot store its tokens yet.
    messenger.deleteDatabase.mockReturnValueOnce(deleted.promise)
    const left = clearAuthState({ forceRedirect: true })
    const signIn = signInWith(tokensOf('ben'))
    await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/login'))
    // The tokens are gone at once, but the user id stays until the database is deleted, because it
    // tells whose database that is.
    expect(stored()).toEqual({ auth_user_id: 'anna' })
    deleted.give()
    await Promise.all([left, signIn])
    expect(stored().auth_token).toBe('access ben')
  })

  it('is finished by the next start when it was cut off or something failed', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    await signInWith(tokensOf('anna'))
    beginUserSession('anna')
    // After this failure the id remains stored. finishSignOut reads from it that work is left,
    // deletes again and removes it; the second finishSignOut finds no id and does nothing, so the
    // count stays at two.
    messenger.deleteDatabase.mockRejectedValueOnce(new Error('held by another window'))
    await clearAuthState()
    await finishSignOut()
    expect(messenger.deleteDatabase.mock.calls).toEqual([['anna'], ['anna']])
    expect(stored()).toEqual({})
    await finishSignOut()
    expect(messenger.deleteDatabase).toHaveBeenCalledTimes(2)
  })

  it('holds nobody up for more than five seconds, and may end later', async () => {
    vi.useFakeTimers()
    // Registered here so that the real timers return even when an assertion fails.
    onTestFinished(() => void vi.useRealTimers())
    // A leftover id without tokens is enough for the sign-in to clear up after that user first.
    localStorage.setItem('auth_user_id', 'anna')
    const deleted = held<void>()
    messenger.dispose.mockReturnValueOnce(deleted.promise)
    // Not awaited, since it can only go on once the timers below are moved.
    void signInWith(tokensOf('ben'))
    await vi.advanceTimersByTimeAsync(4900)
    expect(stored()).toEqual({ auth_user_id: 'anna' })
    expect(messenger.deleteDatabase).toHaveBeenCalledWith('anna')
    // 4900 and 200 make 5100 ms, just past the limit: the sign-in goes ahead although the old
    // teardown still hangs.
    await vi.advanceTimersByTimeAsync(200)
    localStorage.setItem('auth_user_id', 'ben')
    // The old teardown ends only now, when the stored id already belongs to the next user. It must
    // not remove that id or the new tokens.
    deleted.give()
    await vi.advanceTimersByTimeAsync(100)
    expect(stored()).toMatchObject({ auth_token: 'access ben', auth_user_id: 'ben' })
  })

  it('is made up for by the next sign-in where it never happened', async () => {
    localStorage.setItem('draft', 'of anna')
    await signInWith(tokensOf('ben'))
    expect(stored()).toEqual({ auth_token: 'access ben', auth_refresh_token: 'refresh ben' })
  })
})

describe('a failed request', () => {
  it('tells what was asked and answered, and keeps tokens and passwords to itself', async () => {
    // The same word serves as token, query value and password, so a single search finds a leak of
    // any of them.
    await signInWith(tokensOf('secret'))
    fakeService(() => ({ status: 409, body: { error: 'nickname_taken' } }))
    const failure: unknown = await authHttp
      .post('/v1/auth/register?hint=secret', { login: 'anna', password: 'secret' })
      .catch((error: unknown) => error)
    expect(failure).toBeInstanceOf(RequestError)
    expect(failure).toMatchObject({
      method: 'POST',
      path: '/v1/auth/register',
      response: { status: 409, data: { error: 'nickname_taken' } },
    })
    // The text form and the cause are searched separately, because JSON.stringify leaves out an
    // error's message and cause unless they are enumerable.
    expect(JSON.stringify(failure) + String(failure) + String((failure as Error).cause)).not.toContain(
      'secret',
    )
  })

  // The last column is the status that may be believed. A web page with 200 or 403 and a
  // plain-text 404 give no response at all, while a 404 with JSON or an empty body and a 413 with
  // a page keep their status.
  it.each<[number, string, number | undefined]>([
    [200, '\n<!doctype html>', undefined],
    [403, '<html>', undefined],
    [404, '404 page not found\n', undefined],
    [404, '{"code":"not_found"}', 404],
    [404, '', 404],
    [413, '<html>', 413],
  ])('with %i and %j is one that the service refused: %s', async (status, text, refusal) => {
    fakeService(() => ({ status, text }))
    const failure: unknown = await chatApi.delete('/v1/a').catch((error: unknown) => error)
    expect(failure).toBeInstanceOf(RequestError)
    expect((failure as RequestError).response?.status).toBe(refusal)
  })

  it.each([
    [chatApi, 'ERR_CANCELED'],
    [authHttp, undefined],
  ])('that was cancelled says so on the chat client even after a sign-out', async (client, code) => {
    const slow = held<Reply>()
    const log = fakeService(() => slow.promise)
    const stop = new AbortController()
    const request = client.get('/v1/a', { signal: stop.signal }).catch((error: unknown) => error)
    await vi.waitFor(() => expect(log).toHaveLength(1))
    // The session ends before the abort, so both reasons to fail apply at once. The chat client
    // reports the cancellation, on which its callers can rely; the other client's error has no
    // code.
    endUserSession()
    stop.abort()
    slow.give({ status: 200 })
    expect(((await request) as { code?: string }).code).toBe(code)
  })

  it('with 401 on the way out of a session is no reason to refresh', async () => {
    await signInWith(tokensOf('old'))
    const log = serviceWithExpiredToken()
    await expect(chatApi.post('/v1/auth/logout')).rejects.toMatchObject({ response: { status: 401 } })
    // The service would have traded "refresh old" for a new pair here, so zero shows that the
    // refresh was not even tried.
    expect(refreshes(log)).toBe(0)
  })
})
