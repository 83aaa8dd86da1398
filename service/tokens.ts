// Access and refresh tokens, both shaped as a JWT. They are signed and carry all they say, so people stay signed in
// when the server starts again; only the spent refresh tokens are remembered.
import { createHmac, randomUUID } from 'node:crypto'
import { switchesIn, switchFor } from './switches'
import { records, type Person, type World } from './world'

const key = 'only for playing on this machine'
const accessSeconds = 15 * 60
const refreshSeconds = 30 * 24 * 60 * 60

/** Refresh tokens that were exchanged or given back; each works once. */
const spentTokensIn = records(() => new Set<string>())

interface Claims {
  sub: string
  use: string
  jti: string
  iat: number
  exp: number
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
const sign = (content: string) => createHmac('sha256', key).update(content).digest('base64url')

/** `use` keeps the kinds of tokens apart: one is worth nothing in the place of another. */
export function issueToken(personId: string, use: string, seconds: number, more: object = {}): string {
  const now = Date.now() / 1000
  const claims: Claims = { sub: personId, use, jti: randomUUID(), iat: now, exp: Math.floor(now + seconds) }
  const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode({ ...claims, ...more })}`
  return `${content}.${sign(content)}`
}

export function readToken<More>(token: string, use: string): (Claims & More) | null {
  const [header = '', claims = '', signature] = token.split('.')
  if (signature !== sign(`${header}.${claims}`)) return null
  const found = JSON.parse(Buffer.from(claims, 'base64url').toString()) as Claims & More
  return found.use === use && found.exp * 1000 > Date.now() ? found : null
}

export function issueTokens(world: World, person: Person) {
  const seconds = switchFor(switchesIn(world).accessSeconds, person.id) ?? accessSeconds
  return {
    access_token: issueToken(person.id, 'access', seconds),
    refresh_token: issueToken(person.id, 'refresh', refreshSeconds),
  }
}

export function personOfAccessToken(world: World, token: string): Person | null {
  const claims = readToken(token, 'access')
  if (!claims || claims.iat < (switchFor(switchesIn(world).refusedBefore, claims.sub) ?? 0)) return null
  return world.people.get(claims.sub) ?? null
}

/** Who a refresh token belongs to, without using it up. */
export function personOfRefreshToken(world: World, token: string): Person | null {
  const claims = readToken(token, 'refresh')
  return claims && !spentTokensIn(world).has(claims.jti) ? (world.people.get(claims.sub) ?? null) : null
}

/** Uses a refresh token up: the second time it belongs to nobody. */
export function spendRefreshToken(world: World, token: string): Person | null {
  const person = personOfRefreshToken(world, token)
  const claims = person && readToken(token, 'refresh')
  if (claims) spentTokensIn(world).add(claims.jti)
  return person
}
