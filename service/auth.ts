// Sign-in by password, by a phone call and by passkey; registration; the tokens.
import { randomBytes, randomInt, randomUUID } from 'node:crypto'
import { fields, open, Refusal, signedIn, text } from './router'
import { issueTokens, personOfRefreshToken, spendRefreshToken } from './tokens'
import {
  newPerson,
  personByNickname,
  personByPhone,
  records,
  type Passkey,
  type Person,
  type World,
} from './world'

interface PhoneCheck {
  id: string
  phone: string
  state: 'calling' | 'received' | 'expired'
  startedAt: number
}

export const phoneChecksIn = records(() => new Map<string, PhoneCheck>())
/** Challenge handed out, by session id or by the id of the person who adds a passkey. */
const passkeyChallengesIn = records(() => new Map<string, string>())

const checkLifetime = 300_000
const numberToCall = '+7 800 555-01-23'

/** Only who has just come is told that there is a profile to fill in; the others' own record says it. */
const signUp = (world: World, person: Person) => ({
  ...issueTokens(world, person),
  profile_required: true,
  is_new_user: true,
})

function addPerson(world: World, fields: Partial<Pick<Person, 'id' | 'nickname' | 'password' | 'phone'>>) {
  const person = newPerson({ id: randomUUID(), nickname: '', password: '', phone: '', ...fields })
  world.people.set(person.id, person)
  return person
}

/** What the client's poll reads: 401 stands for "the call was received", it is no HTTP status. */
const checkStatus = { calling: 100, received: 401, expired: 402 }

export function findCheck(world: World, id: string) {
  const check = phoneChecksIn(world).get(id)
  if (!check) throw new Refusal(404, 'check_not_found')
  if (check.state === 'calling' && Date.now() - check.startedAt > checkLifetime) check.state = 'expired'
  return check
}

/** The number of a check whose call arrived. The check is used up. */
export function phoneOfCheck(world: World, id: string): string {
  const check = findCheck(world, id)
  if (check.state !== 'received') throw new Refusal(400, 'check_not_confirmed')
  phoneChecksIn(world).delete(id)
  return check.phone
}

/** A browser takes them bare or wrapped, and so does the client. */
function passkeyOptions(world: World, key: string, person?: Person) {
  const challenge = randomBytes(32).toString('base64url')
  passkeyChallengesIn(world).set(key, challenge)
  const common = { challenge, timeout: 60_000 }
  if (!person) return { ...common, rpId: 'localhost', userVerification: 'preferred' }
  const name = person.nickname || 'Parlivo'
  return {
    publicKey: {
      ...common,
      rp: { id: 'localhost', name: 'Parlivo' },
      user: { id: Buffer.from(person.id).toString('base64url'), name, displayName: name },
      pubKeyCredParams: [
        { type: 'public-key', alg: -7 },
        { type: 'public-key', alg: -257 },
      ],
      authenticatorSelection: { residentKey: 'required', userVerification: 'preferred' },
      attestation: 'none',
      excludeCredentials: person.passkeys.map(({ id }) => ({ type: 'public-key', id })),
    },
  }
}

/** The credential's id, once it answers the challenge that was handed out. Its signature is not looked at. */
function credentialId(world: World, key: string, type: string, response: unknown): string {
  const credential = fields(response)
  const parts = fields(credential.response)
  const proof = text(type === 'webauthn.create' ? parts.attestationObject : parts.signature)
  let client: Record<string, unknown> = {}
  try {
    client = fields(JSON.parse(Buffer.from(text(parts.clientDataJSON), 'base64url').toString()))
  } catch {
    // refused below, like any other client data that does not fit
  }
  const challenge = passkeyChallengesIn(world).get(key)
  passkeyChallengesIn(world).delete(key)
  const id = text(credential.id)
  if (!challenge || client.challenge !== challenge || client.type !== type || id === '' || proof === '')
    throw new Refusal(400, 'bad_credential')
  return id
}

const newPasskey = (id: string, name: string): Passkey => ({
  id,
  name: name || 'Passkey',
  createdAt: Date.now(),
})

export const authRoutes = [
  open('POST /v1/auth/login', ({ world, body }) => {
    const person = personByNickname(world, text(body.login))
    if (!person || person.password === '' || person.password !== body.password)
      throw new Refusal(401, 'wrong_login')
    return issueTokens(world, person)
  }),
  open('POST /v1/auth/register', ({ world, body }) => {
    const nickname = text(body.login).trim()
    const password = text(body.password)
    if (!/^[\w-]{3,32}$/.test(nickname) || password.length < 6) throw new Refusal(400, 'invalid')
    if (personByNickname(world, nickname)) throw new Refusal(409, 'nickname_taken')
    return signUp(world, addPerson(world, { nickname, password }))
  }),
  open('GET /v1/auth/nickname-available', ({ world, query }) => ({
    available: !personByNickname(world, query.get('nickname') ?? ''),
  })),
  open('POST /v1/auth/refresh', ({ world, body, response }) => {
    const token = text(body.refresh_token)
    const person = personOfRefreshToken(world, token)
    if (!person) throw new Refusal(500, 'refresh_refused') // clients can't tell it from a trouble of the service
    // Only with the answer: whoever never gets it, as after a reload, has nothing else to stay signed in with.
    response.once('finish', () => spendRefreshToken(world, token))
    return issueTokens(world, person)
  }),
  open('POST /v1/auth/logout', ({ world, body }) => {
    spendRefreshToken(world, text(body.refresh_token))
  }),

  open('POST /v1/auth/callcheck/init', ({ world, body, print }) => {
    const phone = text(body.phone)
    if (!/^(\+7\d{10}|\+375\d{9})$/.test(phone)) throw new Refusal(400, 'invalid_phone')
    const id = String(randomInt(1e9, 1e10))
    const startedAt = Date.now()
    phoneChecksIn(world).set(id, { id, phone, state: 'calling', startedAt })
    print(`${phone} is waiting for a call. To simulate it, open ${world.origin}/api/test/call?check_id=${id}`)
    return {
      check_id: id,
      call_phone_pretty: numberToCall,
      expires_at: new Date(startedAt + checkLifetime).toISOString(),
    }
  }),
  open('GET /v1/auth/callcheck/:id/status', ({ world, params }) => ({
    status: checkStatus[findCheck(world, params.id).state],
  })),
  open('POST /v1/auth/callcheck/verify', ({ world, body }) => {
    const id = text(body.check_id)
    const check = findCheck(world, id)
    const known = personByPhone(world, check.phone)
    if (!known && check.state === 'received' && body.create_if_missing !== true)
      throw new Refusal(404, 'phone_account_not_found')
    const phone = phoneOfCheck(world, id)
    return known ? issueTokens(world, known) : signUp(world, addPerson(world, { phone }))
  }),

  open('POST /v1/auth/passkey/register/begin', ({ world }) => {
    const session = randomUUID()
    const person = newPerson({ id: session, nickname: '', password: '', phone: '' })
    return { session_id: session, options: passkeyOptions(world, session, person) }
  }),
  open('POST /v1/auth/passkey/register/complete', ({ world, body }) => {
    const session = text(body.session_id)
    const id = credentialId(world, session, 'webauthn.create', body.response)
    const person = addPerson(world, { id: session }) // the authenticator keeps this id with the passkey
    person.passkeys.push(newPasskey(id, text(body.credential_name)))
    return signUp(world, person)
  }),
  open('POST /v1/auth/passkey/login/begin', ({ world }) => {
    const session = randomUUID()
    return { session_id: session, options: passkeyOptions(world, session) }
  }),
  open('POST /v1/auth/passkey/login/complete', ({ world, body }) => {
    const id = credentialId(world, text(body.session_id), 'webauthn.get', body.response)
    const person = [...world.people.values()].find(({ passkeys }) => passkeys.some((one) => one.id === id))
    if (!person) throw new Refusal(404, 'passkey_not_found')
    return issueTokens(world, person)
  }),
  signedIn('POST /v1/auth/passkey/credentials/begin', ({ world, me }) => ({
    options: passkeyOptions(world, me.id, me),
  })),
  signedIn('POST /v1/auth/passkey/credentials/complete', ({ world, me, body }) => {
    const id = credentialId(world, me.id, 'webauthn.create', body.response)
    me.passkeys.push(newPasskey(id, text(body.credential_name)))
  }),
  signedIn('GET /v1/auth/passkey/credentials', ({ me }) => ({
    data: me.passkeys.map(({ id, name, createdAt }) => ({
      id,
      name,
      device_type: 'platform',
      created_at: new Date(createdAt).toISOString(),
    })),
  })),
  signedIn('DELETE /v1/auth/passkey/credentials/:id', ({ me, params }) => {
    me.passkeys = me.passkeys.filter(({ id }) => id !== params.id)
  }),
]
