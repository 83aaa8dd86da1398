// For tests: answers every request of the clients in place of the network, and keeps what was asked.
import axios, { AxiosError, type AxiosResponse, type InternalAxiosRequestConfig } from 'axios'

export interface Asked {
  /** "POST /v1/auth/login" */
  call: string
  /** The whole address, with the query */
  address: string
  token: string | undefined
  body: unknown
}

/** A status, with a body where one matters, as it is or as `text`. `null` stands for no answer at all. */
export type Reply = { status: number; statusText?: string; body?: unknown; text?: string } | null

export function fakeService(answer: (asked: Asked) => Reply | Promise<Reply>): Asked[] {
  const log: Asked[] = []
  axios.defaults.adapter = async (config: InternalAxiosRequestConfig): Promise<AxiosResponse> => {
    const asked: Asked = {
      call: `${config.method?.toUpperCase()} ${config.url}`,
      address: axios.getUri(config),
      token: config.headers.get('Authorization')?.toString().replace('Bearer ', ''),
      body: typeof config.data === 'string' ? JSON.parse(config.data) : config.data,
    }
    log.push(asked)
    const reply = await answer(asked)
    if (!reply) throw new AxiosError('Network Error', AxiosError.ERR_NETWORK, config)
    const isFile = config.responseType === 'blob'
    const data = isFile ? reply.body : (reply.text ?? JSON.stringify(reply.body) ?? '')
    const response = { status: reply.status, statusText: reply.statusText ?? '', data, headers: {}, config }
    if (reply.status < 400) return response
    throw new AxiosError(`Status ${reply.status}`, AxiosError.ERR_BAD_REQUEST, config, undefined, response)
  }
  return log
}

/** An answer that is given when the test says so. */
export function held<T>() {
  let give: (value: T) => void = () => {}
  const promise = new Promise<T>((resolve) => (give = resolve))
  return { promise, give }
}
