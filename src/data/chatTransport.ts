// A light client for JSON requests to the chat service and the services built like it. It has no time-out of its own:
// posting a message with many files may take minutes.
import { RequestError, statusOf } from '@/core/errors'
import { parsed } from '@/core/json'
import {
  getSessionGeneration,
  isStaleGeneration,
  runInSession,
  StaleSessionError,
} from '@/core/session/generation'
import { recoverFromUnauthorized } from '@/core/session/tokenRefresh'
import { getAccessToken } from '@/core/session/tokenStore'
import { settings } from '@/core/settings'
import { fieldsOf, text, trimmed } from './wireFields'

/** The service answered, but not with success. `code` is its own word for the reason, such as "not_found". */
export class ChatApiError extends Error {
  override readonly name = 'ChatApiError'
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

/** The service has decided: the same request would fail again. */
export const isRefusal = (error: unknown): boolean => {
  const status = statusOf(error) ?? 500
  return status < 500 && ![401, 408, 429].includes(status)
}

/** No answer came, or one that says nothing about what was asked: it may be had later. */
export const isOutage = (error: unknown): boolean =>
  (error instanceof ChatApiError || error instanceof RequestError) && !isRefusal(error)

/** What was asked for does not exist, or not for this user. */
export const isGone = (error: unknown): boolean => [403, 404, 410].includes(statusOf(error) ?? 0)

export interface ChatRequestOptions {
  method?: string
  /** Empty values are left out. */
  query?: Record<string, string | number | boolean | null | undefined>
  headers?: Record<string, string>
  /** Texts, forms and bytes go out as they are, everything else as JSON. */
  body?: unknown
  timeoutMs?: number
  /** Sends no token. */
  skipAuth?: boolean
  /** A refused token is a failure like any other: it is not renewed, and nobody is signed out. */
  silentOnError?: boolean
}

/**
 * Answers the parsed body, or nothing when there is none. Fails with a ChatApiError, with a RequestError when no answer
 * came, and with a StaleSessionError when the user changed meanwhile.
 */
export type ChatRequest = <Body = unknown>(
  path: string,
  options?: ChatRequestOptions,
) => Promise<Body | undefined>

interface RawAnswer {
  ok: boolean
  status: number
  statusText: string
  body: string
}

export function createChatClient(baseUrl: string): ChatRequest {
  const base = baseUrl.replace(/\/$/, '')

  async function request<Body>(path: string, options: ChatRequestOptions = {}): Promise<Body | undefined> {
    const generation = getSessionGeneration()
    const token = options.skipAuth ? null : await getAccessToken()
    if (isStaleGeneration(generation)) throw new StaleSessionError()

    let answer = await send(base, path, options, token)
    if (answer.status === 401 && !options.skipAuth && !options.silentOnError) {
      const renewed = await recoverFromUnauthorized(generation, token)
      if (renewed) answer = await send(base, path, options, renewed)
    }
    if (!answer.ok) throw errorFrom(answer)
    return answer.body.trim() ? (JSON.parse(answer.body) as Body) : undefined
  }

  return (path, options) => runInSession(() => request(path, options))
}

export const chatRequest = createChatClient(settings.chatApiBase)

async function send(
  base: string,
  path: string,
  { method = 'GET', query, headers, body, timeoutMs = 0 }: ChatRequestOptions,
  token: string | null,
): Promise<RawAnswer> {
  const controller = new AbortController()
  const timer = timeoutMs > 0 ? setTimeout(() => controller.abort(), timeoutMs) : undefined
  try {
    const response = await fetch(addressOf(base, path, query), {
      method,
      headers: {
        // A form names its own type, with the boundary between its parts.
        ...(body instanceof FormData ? {} : { 'Content-Type': 'application/json' }),
        ...headers,
        ...(token ? { Authorization: `Bearer ${token}` } : {}),
      },
      body: isSentAsIs(body) ? body : JSON.stringify(body),
      signal: controller.signal,
    })
    const { ok, status, statusText } = response
    return { ok, status, statusText, body: await response.text() }
  } catch (error) {
    throw new RequestError(error instanceof Error ? error.message : 'Request failed', {
      method,
      path: path.replace(/\?.*/, ''),
      code: controller.signal.aborted ? 'ECONNABORTED' : 'ERR_NETWORK',
    })
  } finally {
    clearTimeout(timer)
  }
}

function addressOf(base: string, path: string, query: ChatRequestOptions['query'] = {}): string {
  const given = Object.entries(query).flatMap(([name, value]) =>
    value == null ? [] : [[name, String(value)]],
  )
  if (!given.length) return base + path
  return `${base}${path}${path.includes('?') ? '&' : '?'}${new URLSearchParams(given)}`
}

const isSentAsIs = (body: unknown): body is BodyInit | undefined =>
  body === undefined ||
  typeof body === 'string' ||
  body instanceof FormData ||
  body instanceof URLSearchParams ||
  body instanceof Blob ||
  body instanceof ArrayBuffer ||
  ArrayBuffer.isView(body)

function errorFrom({ status, statusText, body }: RawAnswer): ChatApiError {
  const answer = fieldsOf(parsed(body))
  const inner = fieldsOf(answer?.error)
  const code = text(answer?.code) || text(inner?.code) || text(answer?.error) || 'unknown_error'
  const message = trimmed(answer?.message) || trimmed(inner?.message) || statusText || 'Request failed'
  return new ChatApiError(status, code, message)
}
