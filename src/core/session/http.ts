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

type Options = Omit<RequestConfig, 'url' | 'method' | 'baseURL'>

export interface HttpClient {
  /** `url` is a path below the service's address ("/v1/users/me") or a whole address. */
  request<Body = unknown>(config: Options & { url: string; method?: string }): Promise<Answer<Body>>
  get<Body = unknown>(url: string, options?: Options): Promise<Answer<Body>>
  /** A body goes into the option `data`. */
  delete<Body = unknown>(url: string, options?: Options): Promise<Answer<Body>>
  post<Body = unknown>(url: string, data?: unknown, options?: Options): Promise<Answer<Body>>
  put<Body = unknown>(url: string, data?: unknown, options?: Options): Promise<Answer<Body>>
  patch<Body = unknown>(url: string, data?: unknown, options?: Options): Promise<Answer<Body>>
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
  async function request<Body>(config: Options & { url: string; method?: string }): Promise<Answer<Body>> {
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
        const answer = await sendRequest<Body>({ timeout: timeoutMs, ...config, baseURL, headers })
        if (!isStaleGeneration(generation)) return answer
      } catch (error) {
        if (!isStaleGeneration(generation) || (reportsCancelling && isCancelled(error))) throw error
      }
      throw new StaleSessionError()
    }

    const token = await getAccessToken()
    if (isStaleGeneration(generation)) throw new StaleSessionError() // the token is the next user's
    try {
      return await attempt(token)
    } catch (error) {
      if (!isUnauthorized(error) || !recoversOn(config.url)) throw error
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
