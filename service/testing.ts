// Runs the service on a port of its own and speaks to it as a client does.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect } from 'vitest'
import { WebSocket } from 'ws'
import { demoAccounts } from './people'
import { createService } from './service'

/**
 * The address stays empty until the hook of startService has run, so it has to be read at the time
 * of a call, as send and connect do, and not while a test file loads.
 */
export const service = { address: '', printed: [] as string[] }

/** Call once per test file. */
export function startService() {
  const { answer, upgrade } = createService((line) => service.printed.push(line))
  const server = createServer((request, response) => void answer(request, response)).on('upgrade', upgrade)
  beforeAll(async () => {
    // Port 0 lets the system choose a free port, so several test files can run at once. The number
    // is known only after listening has begun.
    await new Promise<void>((listening) => server.listen(0, 'localhost', listening))
    service.address = `http://localhost:${(server.address() as AddressInfo).port}`
  })
  afterAll(() => {
    // close() alone stops new connections but leaves busy ones to finish; cutting them first keeps
    // a hanging request from holding the server open.
    server.closeAllConnections()
    server.close()
  })
}

/** What the tests read of answers and frames. Whether it is there, they find out. */
export interface Content {
  /**
   * A number for conversations and messages. People's ids come through the same field, which is
   * why signIn passes theirs through String.
   */
  id: number
  data: Content[]
  meta: { has_more: boolean }
  code: string
  status: number
  ticket: string
  access_token: string
  refresh_token: string
  is_new_user: boolean
  first_name: string
  nickname: string
  check_id: string
  session_id: string
  options: { challenge: string; publicKey?: { challenge: string } }
  is_online: boolean
  unread_count: number
  history_revision: number
  last_message: Content
  type: string
  body: string
  last_reaction: { emoji: string }
  read_by_others: boolean
  reply_to: object
  reactions: object[]
  media_id: string
  media_type: string
  access_url: string
}

export interface Reply {
  status: number
  body: Content
}

/** `line` is "POST /v1/auth/login"; `world` keeps a test's people apart from those of other tests. */
export async function send(line: string, body?: object, token = '', world = ''): Promise<Reply> {
  const [method, path] = line.split(' ')
  // "POST /v1/auth/login" becomes a POST to /api/v1/auth/login. A refusal such as 404 does not
  // throw here but comes back as `status`. For FormData the content type is left to fetch, which
  // has to add the boundary between the parts.
  const response = await fetch(`${service.address}/api${path}`, {
    method,
    body: body instanceof FormData ? body : JSON.stringify(body),
    headers: {
      ...(body instanceof FormData ? {} : { 'Content-Type': 'application/json' }),
      Authorization: `Bearer ${token}`,
      Cookie: `world=${world}`,
    },
  })
  const content = await response.text()
  // An empty answer stays an empty string, since JSON.parse would throw on it. Plain text, such as
  // that of GET /test/call, does throw.
  return { status: response.status, body: content && JSON.parse(content) }
}

export class Client {
  /**
   * Grows over the client's whole life, also across several connects, so `heard` and `hears` count
   * from the beginning and not from the last step of a test.
   */
  frames: { event: string; data: Content }[] = []
  socket: WebSocket | null = null

  constructor(
    readonly id: string,
    readonly token: string,
    readonly world: string,
  ) {}

  send = (line: string, body?: object) => send(line, body, this.token, this.world)

  ticket = async (): Promise<string> => (await this.send('POST /v1/chat/ws-ticket')).body.ticket

  async connect(ticket?: string) {
    // A ticket passed in lets a test try a used or invented one; otherwise a new one is fetched
    // for each connection.
    const query = `user_id=${this.id}&ws_ticket=${ticket ?? (await this.ticket())}`
    const socket = new WebSocket(`${service.address.replace('http', 'ws')}/api/v1/chat/ws?${query}`, {
      headers: { Cookie: `world=${this.world}` },
    })
    // Attached before waiting for the connection to open, or frames sent right at the start could
    // be missed.
    socket.on('message', (data) => this.frames.push(JSON.parse(String(data))))
    // A refused upgrade raises an error, which rejects connect and leaves `socket` as it was.
    await new Promise((opened, failed) => socket.once('open', opened).once('error', failed))
    this.socket = socket
  }

  heard = (event: string) => this.frames.filter((frame) => frame.event === event).map(({ data }) => data)

  /** Waits until this client has heard of an event so many times. */
  hears = (event: string, times = 1) =>
    expect
      .poll(() => this.heard(event).length, { interval: 5, timeout: 10_000 })
      .toBeGreaterThanOrEqual(times)

  /** The direct chat with somebody. */
  async chatWith(other: Client): Promise<number> {
    return (await this.send('POST /v1/chat/conversations', { type: 'direct', participant_ids: [other.id] }))
      .body.id
  }
}

export async function signIn(nickname: string, world = ''): Promise<Client> {
  const password = demoAccounts.find((account) => account.nickname === nickname)?.password
  const { access_token: token } = (
    await send('POST /v1/auth/login', { login: nickname, password }, '', world)
  ).body
  // The login's token is used to ask for the person's id, which the client later needs in its
  // socket address.
  const { body } = await send('GET /v1/users/me', undefined, token, world)
  return new Client(String(body.id), token, world)
}
