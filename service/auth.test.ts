// @vitest-environment node
import { expect, it } from 'vitest'
import { send, service, signIn, startService } from './testing'

startService()

/**
 * The status tells whether a token is accepted, the body whose it is.
 */
const me = (token: string, world = '') => send('GET /v1/users/me', undefined, token, world)
const anna = { login: 'anna', password: 'anna123' }

it('gives access tokens that end after 15 minutes and refresh tokens that work once', async () => {
  expect((await send('POST /v1/auth/login', { ...anna, password: 'guess' })).status).toBe(401)
  const { body: first } = await send('POST /v1/auth/login', anna)
  const claims = JSON.parse(atob(first.access_token.split('.')[1] ?? ''))
  // `exp` counts in seconds. A precision of -1 allows a difference of less than 5, so roughly 895
  // to 905 pass.
  expect(claims.exp - Date.now() / 1000).toBeCloseTo(900, -1)

  // The answer to the next refresh gets lost. The service spends a refresh token only when its
  // answer has gone out, so `first` must work once more, and is refused with 500 after that.
  await send('POST /test/fault', { path: '/refresh', lose: true })
  await expect(send('POST /v1/auth/refresh', first)).rejects.toThrow()
  const { body: second } = await send('POST /v1/auth/refresh', first)
  expect((await me(second.access_token)).body.nickname).toBe('anna')
  expect((await send('POST /v1/auth/refresh', first)).status).toBe(500)
  await send('POST /v1/auth/logout', second)
  expect((await send('POST /v1/auth/refresh', second)).status).toBe(500)
  expect((await me(first.access_token.replace(/.$/, '~'))).status).toBe(401)
})

it('shortens or refuses the tokens of one person on request', async () => {
  const world = 'tokens'
  const before = await signIn('anna', world)
  const ben = await signIn('ben', world)
  // Afterwards neither the token that Anna held nor the one from a new login is accepted, while
  // Ben's in the same world still is.
  await send('POST /test/tokens', { user: 'anna', refuse: true, seconds: 0 }, '', world)
  expect((await me(before.token, world)).status).toBe(401)
  expect((await me(ben.token, world)).status).toBe(200)
  const { body } = await send('POST /v1/auth/login', anna, '', world)
  expect((await me(body.access_token, world)).status).toBe(401)
})

it('registers a person whose profile is complete once it has been saved', async () => {
  const register = (login: string) => send('POST /v1/auth/register', { login, password: 'secret12' })
  // Differs from the existing `anna` in its capital alone: it fits the pattern for nicknames, so
  // the 409 comes from a lookup that ignores case.
  expect((await register('Anna')).status).toBe(409)
  expect((await register('я')).status).toBe(400)
  const { body } = await register('carla')
  expect(body).toMatchObject({ profile_required: true, is_new_user: true })
  const save = (nickname: string) => send('PATCH /v1/users/me', { nickname }, body.access_token)
  expect((await save('ben')).status).toBe(409)
  expect((await save('carla_k')).body).toMatchObject({ nickname: 'carla_k', profile_completed: true })
})

it('signs in by a phone call that somebody plays', async () => {
  const start = async (phone: string) => (await send('POST /v1/auth/callcheck/init', { phone })).body.check_id
  // This is the `status` in the body, not that of HTTP: 100 while the call is awaited, 401 once it
  // was received, 402 when the check has expired.
  const status = async (id: string) => (await send(`GET /v1/auth/callcheck/${id}/status`)).body.status
  const verify = (id: string, more = {}) => send('POST /v1/auth/callcheck/verify', { check_id: id, ...more })

  const known = await start('+79990000103')
  expect(await status(known)).toBe(100)
  // Verifying too early is refused before the check is deleted, so the same id can still be
  // confirmed below. Success uses it up, hence the 404 at the end.
  expect((await verify(known)).status).toBe(400)
  await fetch(/http\S+/.exec(service.printed.at(-1)!)![0]) // the address that the terminal shows
  expect(await status(known)).toBe(401)
  expect((await me((await verify(known)).body.access_token)).body.nickname).toBe('ben')
  expect((await verify(known)).status).toBe(404)

  const stranger = await start('+375291112233')
  await send('POST /test/call', { phone: '+375291112233' })
  // The missing account is reported before the check is used up. So the client can ask the person
  // and send the same id again with `create_if_missing`.
  expect(await verify(stranger)).toMatchObject({ status: 404, body: { code: 'phone_account_not_found' } })
  expect((await verify(stranger, { create_if_missing: true })).body.is_new_user).toBe(true)

  const late = await start('+79990000101')
  await send('POST /test/call', { phone: '+79990000101', expired: true })
  expect(await status(late)).toBe(402)
})

it('knows a passkey again, and no other', async () => {
  const base64 = (value: string) => Buffer.from(value).toString('base64url')
  // Goes through both steps as a browser would. `wrong` is appended to the challenge, so anything
  // but an empty string makes the answer miss the one handed out.
  const complete = async (kind: 'register' | 'login', id: string, wrong = '') => {
    const { body } = await send(`POST /v1/auth/passkey/${kind}/begin`)
    // Options for registering come wrapped in `publicKey`, those for signing in come bare.
    const { challenge } = body.options.publicKey ?? body.options
    const type = kind === 'register' ? 'webauthn.create' : 'webauthn.get'
    const clientDataJSON = base64(JSON.stringify({ type, challenge: challenge + wrong }))
    // Registering needs a non-empty `attestationObject`, signing in a non-empty `signature`. The
    // service checks no more of them than that, so fixed text does for both.
    const response = { clientDataJSON, attestationObject: 'o2Nmb', signature: 'MEUCI' }
    return send(`POST /v1/auth/passkey/${kind}/complete`, {
      session_id: body.session_id,
      response: { id, rawId: id, type: 'public-key', response },
    })
  }
  const created = await complete('register', 'key-one')
  const back = await complete('login', 'key-one')
  expect((await me(back.body.access_token)).body.id).toBe((await me(created.body.access_token)).body.id)
  // Answers its challenge correctly and fails only at the search for its owner: 404. The wrong
  // challenge below gives 400 although `key-one` is known.
  expect((await complete('login', 'key-two')).status).toBe(404)
  expect((await complete('login', 'key-one', 'x')).status).toBe(400)
})
