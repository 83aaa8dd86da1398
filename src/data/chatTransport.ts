// What the chat service, and those built like it, answer or refuse.
import { RequestError, statusOf } from '@/core/errors'
import { parsed } from '@/core/json'
import { chatApi, type RequestOptions } from '@/core/session/http'
import { settings } from '@/core/settings'
import { fieldsOf, text, trimmed } from './wireFields'

/**
 * Questions that a dead line has swallowed would hold the browser's few connections, and nothing else got through any more.
 * What changes something has no time-out of its own: posting a message with many files may take minutes.
 */
const questionMs = 30_000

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

export interface ChatRequestOptions extends Pick<RequestOptions, 'headers' | 'skipAuth' | 'silentOnError'> {
  method?: string
  /** Empty values are left out. */
  query?: Record<string, string | number | boolean | null | undefined>
  /** Forms and bytes go out as they are, everything else as JSON. */
  body?: unknown
  timeoutMs?: number
}

/**
 * Answers the parsed body, or nothing when there is none. Fails with a ChatApiError, with a RequestError when no answer
 * came, and with a StaleSessionError when the user changed meanwhile.
 */
export type ChatRequest = <Body = unknown>(
  path: string,
  options?: ChatRequestOptions,
) => Promise<Body | undefined>

export function createChatClient(baseURL: string): ChatRequest {
  return async (path, { method, query, body, timeoutMs = method ? 0 : questionMs, ...options } = {}) => {
    const request = { ...options, method, baseURL, url: path, params: query, data: body, timeout: timeoutMs }
    try {
      const { data } = await chatApi.request<string>({ ...request, responseType: 'text' })
      return data.trim() ? JSON.parse(data) : undefined
    } catch (error) {
      throw error instanceof RequestError && error.response ? refusalFrom(error.response) : error
    }
  }
}

export const chatRequest = createChatClient(settings.chatApiBase)

function refusalFrom({ status, statusText, data }: NonNullable<RequestError['response']>): ChatApiError {
  const answer = fieldsOf(parsed(data as string))
  const inner = fieldsOf(answer?.error)
  const code = text(answer?.code) || text(inner?.code) || text(answer?.error) || 'unknown_error'
  const message = trimmed(answer?.message) || trimmed(inner?.message) || statusText || 'Request failed'
  return new ChatApiError(status, code, message)
}
