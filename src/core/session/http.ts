// The two clients that carry nearly all requests. Both send the stored access token, recover once from an expired one,
// and never deliver an answer to anybody but the user who asked. They fail with a RequestError (core/errors.ts), or with
// a StaleSessionError when the session ended meanwhile.
import { RequestError } from '@/core/errors'
import { settings } from '@/core/settings'
import { getSessionGeneration, isStaleGeneration, StaleSessionError } from './generation'
import { sendRequest, type Answer, type RequestConfig } from './request'
import { recoverFromUnauthorized } from './tokenRefresh'
import { getAccessToken } from './tokenStore'

const timeoutMs = 10_000

/** For uploads and whatever else may take minutes. */
export const LONG_REQUEST_TIMEOUT_MS = 600_000

/** `baseURL` is that of another service than the client's own. */
export interface RequestOptions extends Omit<RequestConfig, 'url' | 'method'> {
  /** Sends no token. */
  skipAuth?: boolean
  /** A refused token is a failure like any other: it is not renewed, and nobody is signed out. */
  silentOnError?: boolean
}

/** `url` is a path below the service's address ("/v1/users/me") or a whole address. */
type Request = RequestOptions & { url: string; method?: string }

export interface HttpClient {
  request<Body = unknown>(config: Request): Promise<Answer<Body>>
  get<Body = unknown>(url: string, options?: RequestOptions): Promise<Answer<Body>>
  /** A body goes into the option `data`. */
  delete<Body = unknown>(url: string, options?: RequestOptions): Promise<Answer<Body>>
  post<Body = unknown>(url: string, data?: unknown, options?: RequestOptions): Promise<Answer<Body>>
  put<Body = unknown>(url: string, data?: unknown, options?: RequestOptions): Promise<Answer<Body>>
  patch<Body = unknown>(url: string, data?: unknown, options?: RequestOptions): Promise<Answer<Body>>
}

const isCancelled = (error: unknown) => error instanceof RequestError && error.code === 'ERR_CANCELED'
const isUnauthorized = (error: unknown) => error instanceof RequestError && error.response?.status === 401

interface Behaviour {
  baseURL: string
  recoversOn: (url: string) => boolean
  /** A request that was cancelled says so even when its session has ended too. */
  reportsCancelling: boolean
}

function createClient({ baseURL, recoversOn, reportsCancelling }: Behaviour): HttpClient {
  async function request<Body>(config: Request): Promise<Answer<Body>> {
    const { skipAuth, silentOnError } = config
    const generation = getSessionGeneration()

    async function attempt(token: string | null): Promise<Answer<Body>> {
      const headers = {
        Accept: 'application/json',
        // A form names its own type, with the boundary between its parts.
        ...(config.data instanceof FormData ? {} : { 'Content-Type': 'application/json' }),
        ...config.headers,
        ...(token ? { Authorization: `Bearer ${token}` } : {}),
      }
      try {
        const answer = await sendRequest<Body>({ timeout: timeoutMs, baseURL, ...config, headers })
        if (!isStaleGeneration(generation)) return answer
      } catch (error) {
        if (!isStaleGeneration(generation) || (reportsCancelling && isCancelled(error))) throw error
      }
      throw new StaleSessionError()
    }

    const token = skipAuth ? null : await getAccessToken()
    if (isStaleGeneration(generation)) throw new StaleSessionError() // the token is the next user's
    try {
      return await attempt(token)
    } catch (error) {
      if (!isUnauthorized(error) || skipAuth || silentOnError || !recoversOn(config.url)) throw error
      const renewed = await recoverFromUnauthorized(generation, token)
      if (!renewed) throw error
      return attempt(renewed)
    }
  }

  return {
    request,
    get: (url, options) => request({ ...options, url, method: 'get' }),
    delete: (url, options) => request({ ...options, url, method: 'delete' }),
    post: (url, data, options) => request({ ...options, url, data, method: 'post' }),
    put: (url, data, options) => request({ ...options, url, data, method: 'put' }),
    patch: (url, data, options) => request({ ...options, url, data, method: 'patch' }),
  }
}

const authEndpoints = [
  '/v1/auth/refresh',
  '/v1/auth/callcheck/verify',
  '/v1/auth/callcheck/init',
  '/v1/auth/desktop/confirm',
  '/v1/auth/logout',
]
const isAuthEndpoint = (url: string) => authEndpoints.some((endpoint) => url.includes(endpoint))

/** The chat service; with whole addresses also the services beside it. */
export const chatApi = createClient({
  baseURL: settings.chatApiBase,
  recoversOn: (url) => !isAuthEndpoint(url),
  reportsCancelling: true,
})

/** The auth service: accounts, sign-in, people. */
export const authHttp = createClient({
  baseURL: settings.authApiBase,
  recoversOn: () => true,
  reportsCancelling: false,
})
