// Finds the handler of a request by method and path, and names what every handler gets.
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Person, World } from './world'

export interface Call<Names extends string = string> {
  world: World
  /** Names from the path: `:id` in the pattern is `params.id`. */
  params: Record<Names, string>
  query: URLSearchParams
  body: Record<string, unknown>
  /** Writes a line to the terminal. */
  print(line: string): void
  request: IncomingMessage
  response: ServerResponse
}

export interface SignedCall<Names extends string = string> extends Call<Names> {
  me: Person
}

type NamesIn<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | NamesIn<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never

export interface Route {
  method: string
  pattern: RegExp
  names: string[]
  /** `me` is whoever the access token belongs to. */
  handle(call: Call, me: Person | null): unknown
}

function route(line: string, handle: Route['handle']): Route {
  const [method = '', path = ''] = line.split(' ')
  const names = [...path.matchAll(/:(\w+)/g)].map(([, name = '']) => name)
  return { method, pattern: new RegExp(`^${path.replace(/:\w+/g, '([^/]+)')}$`), names, handle }
}

/** A route for everybody: `open('POST /v1/auth/login', ({ body }) => ...)`. */
export function open<Line extends string>(line: Line, handle: (call: Call<NamesIn<Line>>) => unknown): Route {
  return route(line, handle)
}

/** A route for people with a valid access token; everybody else gets 401 before the handler runs. */
export function signedIn<Line extends string>(
  line: Line,
  handle: (call: SignedCall<NamesIn<Line>>) => unknown,
): Route {
  return route(line, (call, me) => {
    if (!me) throw new Refusal(401, 'unauthorized')
    return handle({ ...call, me })
  })
}

export function findRoute(routes: Route[], method: string, path: string) {
  for (const found of routes) {
    const match = found.method === method ? found.pattern.exec(path) : null
    if (!match) continue
    const params = Object.fromEntries(
      found.names.map((name, index) => [name, decodeURIComponent(match[index + 1] ?? '')]),
    )
    return { route: found, params }
  }
  return null
}

/** Thrown by a handler: the answer is this status with `{code, message}`. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message = code.replaceAll('_', ' '),
  ) {
    super(message)
  }
}

/** What a handler returns when plain JSON with status 200 will not do. */
export class Answer {
  constructor(
    readonly status: number,
    readonly body: Buffer | object | null,
    readonly headers: Record<string, string | number> = {},
  ) {}
}

// Bodies come from outside: these give a value of the wanted type whatever was sent.
export const text = (value: unknown) => (typeof value === 'string' ? value : '')
export const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const texts = (value: unknown) => list(value).filter((item) => typeof item === 'string')
export const numbers = (value: unknown) => list(value).map(Number).filter(Number.isFinite)
export const fields = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {}
