import type { AxiosError, AxiosRequestConfig, AxiosStatic } from 'axios'
import { RequestError } from '@/core/errors'
import { parsed } from '@/core/json'
import { settings } from '@/core/settings'

export type RequestConfig = Pick<
  AxiosRequestConfig,
  | 'url'
  | 'method'
  | 'baseURL'
  | 'params'
  | 'data'
  | 'headers'
  | 'timeout'
  | 'signal'
  | 'responseType'
  | 'onUploadProgress'
  | 'onDownloadProgress'
>

export interface Answer<Body> {
  status: number
  data: Body
}

/**
 * A guard, a company's proxy or a web server may answer in the service's place: with a page, or by its own word that
 * something is forbidden or not found. The service says that in JSON, or without a word. Files are not looked into.
 */
function isFromSomebodyElse({ status, data }: Answer<unknown>): boolean {
  if (typeof data !== 'string') return false
  if (status < 300) return data.trimStart().startsWith('<')
  return [403, 404].includes(status) && data.trim() !== '' && parsed(data) === null
}

/**
 * Loaded with the first request: no first screen waits for one. Safari forgets at an import that the user has just tapped,
 * and what needs a tap, such as a passkey, often follows an answer.
 */
let axios: AxiosStatic | undefined

/** One plain request: no token, no second try. Fails with a RequestError. */
export async function sendRequest<Body>(config: RequestConfig): Promise<Answer<Body>> {
  try {
    axios ??= (await import('axios')).default
    // Nor may the client look for its cookie first, which the service doesn't use: Safari forgets the tap then, too.
    const { status, data } = await axios.request<Body>({ ...config, withXSRFToken: false })
    if (isFromSomebodyElse({ status, data })) throw new Error('The service did not answer')
    return { status, data }
  } catch (error) {
    // The client's own failure holds the token and everything that was sent, so none of it goes further.
    // Without a code the client itself could not be loaded: the server is out of reach.
    const { message, code = 'ERR_NETWORK', response } = error as AxiosError
    // When it had agreed, the line broke off in the middle of the answer: none has come.
    const refusal = response && response.status >= 300 && !isFromSomebodyElse(response) ? response : undefined
    throw new RequestError(message, {
      method: (config.method ?? 'get').toUpperCase(),
      path: (config.url ?? '').replace(/[?#].*/, ''),
      code,
      response: refusal && { status: refusal.status, statusText: refusal.statusText, data: refusal.data },
    })
  }
}

/**
 * For a user whom the device has forgotten: takes their token along, and goes out even when the page closes. Answers the
 * auth service's status, or 0.
 */
export async function sendLast(
  method: string,
  path: string,
  body: object,
  accessToken: string,
): Promise<number> {
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${accessToken}` }
  const request = { method, headers, body: JSON.stringify(body), keepalive: true }
  return fetch(settings.authApiBase + path, request).then(
    ({ status }) => status,
    () => 0,
  )
}
