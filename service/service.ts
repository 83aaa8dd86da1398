// Takes requests and sockets in, finds who asks and which world they live in, and answers.
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { WebSocketServer } from 'ws'
import { authRoutes } from './auth'
import { callRoutes, catchUpOnCalls, handleCallFrame } from './calls'
import { communityRoutes } from './communities'
import { communityMemberRoutes } from './communityMembers'
import { contactRoutes } from './contacts'
import { conversationRoutes } from './conversations'
import { desktopRoutes } from './desktop'
import { mediaRoutes } from './media'
import { messageMarkRoutes } from './messageMarks'
import { messageRoutes } from './messages'
import { postRoutes } from './posts'
import { joinRoom } from './rooms/join'
import { mediaRoomRoutes, ownerOf, readRoomToken, roomSocketPath } from './rooms/token'
import { acting, openSocket, personOfTicket, realtimeRoutes } from './realtime'
import { Answer, fields, findRoute, Refusal, text, type Call } from './router'
import { createWorld } from './seed/createWorld'
import { sharedRoutes } from './shared'
import { steamRoutes } from './steam'
import { stickerRoutes } from './stickers'
import { storyRoutes } from './stories'
import { switchesIn, switchFor, takeFault } from './switches'
import { testRoutes } from './testRoutes'
import { personOfAccessToken, personOfRefreshToken } from './tokens'
import { updateRoutes } from './updates'
import { userRoutes } from './users'
import { handleVoiceFrame } from './voiceChannels'
import { personByNickname, type World } from './world'

/**
 * Gathers the routes of all areas into one table and runs each request through the same steps:
 * find the world by cookie, read the body, find the person, apply silence and faults, then call
 * the route. Handlers just return a value or throw a Refusal; turning that into a response happens
 * in one place. Sockets take a separate way in through upgrade, but share the worlds and the
 * silence. The worlds live in memory inside createService, so two services know nothing of each
 * other.
 */
const routes = [
  ...authRoutes,
  ...desktopRoutes,
  ...userRoutes,
  ...contactRoutes,
  ...conversationRoutes,
  ...communityRoutes,
  ...communityMemberRoutes,
  ...messageRoutes,
  ...messageMarkRoutes,
  ...sharedRoutes,
  ...stickerRoutes,
  ...steamRoutes,
  ...storyRoutes,
  ...postRoutes,
  ...mediaRoutes,
  ...callRoutes,
  ...mediaRoomRoutes,
  ...realtimeRoutes,
  ...updateRoutes,
  ...testRoutes,
]

/**
 * Written with /api, unlike the paths of the routes, because upgrade compares the path as it
 * arrived and work strips that prefix first.
 */
const socketPath = '/api/v1/chat/ws'

/**
 * Gives the raw value, or an empty string when the cookie is missing. The name must start the
 * header or follow a semicolon, so "world" is not found inside "myworld=1". It goes into the
 * pattern unescaped, so it has to be a plain word.
 */
const cookie = (request: IncomingMessage, name: string) =>
  new RegExp(`(?:^|;\\s*)${name}=([^;]*)`).exec(request.headers.cookie ?? '')?.[1] ?? ''

async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk as Buffer)
  // A request without a body, like most GETs, counts as one without fields; parsed as JSON,
  // nothing at all would be an error.
  if (chunks.length === 0) return {}
  const type = request.headers['content-type'] ?? ''
  // Response serves as a ready parser for both kinds of body. It needs the original type, since
  // the boundary between the parts of a form stands there.
  const body = new Response(Buffer.concat(chunks), { headers: { 'Content-Type': type } })
  try {
    // Whatever is not multipart is read as JSON, even with no type given. If a form repeats a
    // name, the last value wins. The awaits sit inside the try so that a failed parse ends as a
    // 400.
    return type.startsWith('multipart/')
      ? Object.fromEntries(await body.formData())
      : fields(await body.json())
  } catch {
    throw new Refusal(400, 'invalid_body')
  }
}

/** The phone builds talk to the service from another origin, with a token instead of cookies. */
function allowOtherOrigins(request: IncomingMessage, response: ServerResponse) {
  // A preflight lists the headers the page wants to send, and that same list is allowed; the fixed
  // pair is for requests that name none.
  const wanted = request.headers['access-control-request-headers']
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin ?? '*')
  // The answer differs by origin, so a cache must not give one origin's copy to another.
  response.setHeader('Vary', 'Origin')
  response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, POST, PUT, PATCH, DELETE')
  response.setHeader('Access-Control-Allow-Headers', wanted ?? 'Authorization, Content-Type')
  // Without this, a script from another origin could not read Content-Range and would not know
  // which part of a file it got.
  response.setHeader('Access-Control-Expose-Headers', 'Accept-Ranges, Content-Length, Content-Range')
}

function send(response: ServerResponse, result: unknown) {
  // A handler that returns nothing gives 204, any other plain value 200, and an Answer keeps its
  // own status and headers.
  const answer =
    result instanceof Answer ? result : new Answer(result === undefined ? 204 : 200, result ?? null)
  const bytes = Buffer.isBuffer(answer.body)
    ? answer.body
    : Buffer.from(answer.body === null ? '' : JSON.stringify(answer.body))
  // The length is counted in bytes, which for Cyrillic text is more than the number of characters.
  // The answer's own headers come last so that a file can replace the JSON type and the caching
  // rule.
  response.writeHead(answer.status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': bytes.length,
    'Cache-Control': 'no-store',
    ...answer.headers,
  })
  response.end(bytes)
}

/** Breaks off after the head: without one, a browser would quietly send the request again by itself. */
function loseAnswer(request: IncomingMessage, response: ServerResponse) {
  // Two bytes are promised and one is sent, so the client sees a 200 whose body breaks off.
  response.writeHead(200, { 'Content-Length': 2 }).write('{')
  // Waits until what was written has gone out; destroying at once could lose the head as well.
  request.socket.destroySoon()
}

export function createService(print: (line: string) => void = () => {}) {
  const worlds = new Map<string, World>()
  // Bound to no server: upgrade decides which connections are passed on to it.
  const sockets = new WebSocketServer({ noServer: true })

  /** A browser with a cookie `world` gets a world of its own, so that tests do not meet each other's people. */
  function worldOf(request: IncomingMessage): World {
    const name = cookie(request, 'world')
    const origin = `http://${request.headers.host}`
    // A world is made at the first request that names it and then kept for as long as the service
    // lives. Requests without the cookie share one.
    const world = worlds.get(name) ?? createWorld(origin)
    // Set anew each time, because the same world can be reached under different hosts.
    world.origin = origin
    worlds.set(name, world)
    return world
  }

  /** Whom a request is counted for when it carries no token: the health probe, for instance. */
  const personOfCookie = (world: World, request: IncomingMessage) =>
    personByNickname(world, cookie(request, 'person') || '-')

  async function work(request: IncomingMessage, response: ServerResponse) {
    const world = worldOf(request)
    const url = new URL(request.url ?? '/', world.origin)
    const method = request.method ?? 'GET'
    // For example, /api/v1/users/me becomes /v1/users/me, while /health stays as it is.
    const path = url.pathname.replace(/^\/api/, '')
    // Read before the person is known, since a refresh token in the body may be all that tells who
    // asks.
    const body = await readBody(request)

    const me = personOfAccessToken(world, (request.headers.authorization ?? '').replace(/^Bearer /, ''))
    // Used only to choose whose silence or fault applies. The route receives me, so a cookie or
    // refresh token found here does not count as being signed in.
    const asking =
      me ?? personOfRefreshToken(world, text(body.refresh_token)) ?? personOfCookie(world, request)

    const forTests = path.startsWith('/test/')
    // Comes before the faults, so a silenced request does not use up one that was ordered for a
    // limited number of times.
    if (!forTests && switchFor(switchesIn(world).silent, asking?.id)) return request.socket.destroy()
    const fault = forTests ? null : takeFault(world, method, path, asking?.id)
    // A fault may only slow things down: without a status, the request carries on to its route
    // after the wait.
    if (fault) await wait(fault.delay)
    if (fault?.status) throw new Refusal(fault.status, fault.code)

    // Answered after the switches, so the probe can be silenced or made to fail like any other
    // request.
    if (path === '/health') return send(response, {})
    const found = findRoute(routes, method, path)
    if (!found) throw new Refusal(404, 'no_such_path')
    const call: Call = {
      world,
      params: found.params,
      query: url.searchParams,
      body,
      print,
      request,
      response,
    }
    const result = await acting.run(me?.id, () => found.route.handle(call, me))
    // The handler has already run, so its changes stand although the client never gets a whole
    // answer. That is what sets this apart from a fault with a status, which stops before the
    // route.
    if (fault?.lose) loseAnswer(request, response)
    else send(response, result)
  }

  return {
    /** Whether a request is for the service and not for the page's own files. */
    owns: (path = '') => /^\/(api\/|health\b)/.test(path),

    async answer(request: IncomingMessage, response: ServerResponse) {
      // Set before anything can fail, so that refusals carry these headers too and a page from
      // another origin can read them.
      allowOtherOrigins(request, response)
      // A preflight ends here and neither creates a world nor uses up a fault.
      if (request.method === 'OPTIONS') return response.writeHead(204).end()
      try {
        await work(request, response)
      } catch (error) {
        if (!request.complete) return // given up halfway, like a cancelled upload
        // An unexpected error reaches the client only as a bare 500 "internal"; its details go to
        // print. A Refusal is an ordinary answer and is not printed.
        const refusal = error instanceof Refusal ? error : new Refusal(500, 'internal')
        if (refusal !== error) print(`${request.method} ${request.url} failed: ${(error as Error).stack}`)
        send(response, new Answer(refusal.status, { code: refusal.code, message: refusal.message }))
      }
    },

    /** Opens the sockets of the chats and of the media rooms; other sockets of the same server belong to others. */
    upgrade(request: IncomingMessage, stream: Duplex, head: Buffer) {
      // The request holds only a path, and URL needs a base to parse it; the host given here is
      // never used.
      const { pathname, searchParams: query } = new URL(request.url ?? '/', 'http://localhost')
      // The stream is left untouched, so that another listener on the same server can still take
      // it.
      if (pathname !== socketPath && pathname !== roomSocketPath) return
      stream.on('error', () => stream.destroy()) // gone before it was open
      const world = worldOf(request)
      const token = pathname === roomSocketPath ? readRoomToken(world, query.get('access_token') ?? '') : null
      // A room token names its owner inside itself, while a chat socket is opened with a ticket.
      const person = token ? world.people.get(ownerOf(token.sub)) : personOfTicket(world, query)
      // Silence is checked first, so a silenced person gets a dead line and not a 401. The refusal
      // is written by hand because an upgrade comes with a bare stream and no response object.
      if (switchFor(switchesIn(world).silent, person?.id)) stream.destroy()
      else if (!person) stream.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n')
      else
        sockets.handleUpgrade(request, stream, head, (socket) => {
          // Room sockets stop here and get none of the chat handlers below.
          if (token) return joinRoom(world, token, socket, query.get('join_request') ?? '', print)
          openSocket(world, person, socket)
          // Comes after openSocket, so that the socket is already registered when missed calls are
          // sent to it.
          catchUpOnCalls(world, person, socket)
          socket.on('error', () => socket.terminate()) // a frame that is none
          socket.on('message', (data) => {
            // The try surrounds a single frame: one that cannot be read or handled is printed, and
            // the socket stays open for the next.
            try {
              const frame = fields(JSON.parse(String(data)))
              // Both handlers are given every frame, calls first; if the first throws, the second
              // does not see that frame.
              handleCallFrame(world, person, socket, frame)
              handleVoiceFrame(world, person, socket, frame)
            } catch (error) {
              print(`A frame of ${person.nickname} failed: ${(error as Error).stack}`)
            }
          })
        })
    },
  }
}
