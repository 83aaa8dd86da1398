// From a failed request to the sentence that a person reads.

interface RequestFailure {
  method: string
  path: string
  /** The request client's code: "ERR_NETWORK" when the server is out of reach. */
  code?: string
  /** What the server answered, if it did. */
  response?: { status: number; statusText?: string; data: unknown }
}

/** What the request clients throw. No headers, no body that was sent: errors are written to the log. */
export class RequestError extends Error implements RequestFailure {
  override readonly name = 'RequestError'
  readonly method: string
  readonly path: string
  readonly code?: string
  readonly response?: RequestFailure['response']

  constructor(message: string, { method, path, code, response }: RequestFailure) {
    super(message)
    this.method = method
    this.path = path
    this.code = code
    this.response = response
  }
}

/**
 * For what no answer of the service lacks: without it, somebody else has answered in its place. An empty list may be null.
 */
export function essential<Value>(value: Value | undefined): Value {
  if (value === undefined) throw new RequestError('The service did not answer', { method: '', path: '' })
  return value
}

/** The failure's own words, if it has any. */
export const messageOf = (error: unknown, fallback: string): string =>
  (error instanceof Error && error.message) || fallback

/** What the server answered, if it did, whichever client asked. */
export function statusOf(error: unknown): number | undefined {
  const { response, status } = Object(error) as { response?: { status: number }; status?: number }
  return response?.status ?? status
}

/** What is gone already counts as removed: somebody else was faster, or the answer to an earlier try was lost. */
export async function removal(request: Promise<unknown>): Promise<void> {
  try {
    await request
  } catch (error) {
    if (![404, 410].includes(statusOf(error) ?? 0)) throw error
  }
}

export type ApiErrorKind =
  'auth' | 'conflict' | 'validation' | 'rate_limit' | 'server' | 'network' | 'unknown'

export interface ClassifiedApiError {
  kind: ApiErrorKind
  message: string
  /** Present when the server answered. */
  status?: number
}

function kindOfStatus(status: number): ApiErrorKind {
  if (status === 401 || status === 403) return 'auth'
  if (status === 409) return 'conflict'
  if (status === 422) return 'validation'
  if (status === 429) return 'rate_limit'
  return status >= 500 ? 'server' : 'unknown'
}

function messageFromServer(body: unknown): string | undefined {
  const { message, error } = Object(body) as { message?: unknown; error?: unknown }
  return [message, error].find((text): text is string => typeof text === 'string' && text !== '')
}

export function classifyApiError(failure: unknown): ClassifiedApiError {
  if (!(failure instanceof Error)) return { kind: 'unknown', message: 'Неизвестная ошибка' }
  if (!(failure instanceof RequestError)) return { kind: 'unknown', message: failure.message }
  const message = messageFromServer(failure.response?.data) || failure.message || 'Запрос не выполнен'
  if (failure.response) {
    const { status } = failure.response
    return { kind: kindOfStatus(status), message, status }
  }
  return {
    kind: 'network',
    message: failure.code === 'ERR_NETWORK' ? 'Нет сети или сервер недоступен.' : message,
  }
}

export function userMessageForError({ kind, message }: ClassifiedApiError): string {
  switch (kind) {
    case 'network':
      return 'Проверьте подключение к интернету и повторите попытку.'
    case 'auth':
      return 'Сессия устарела. Войдите снова.'
    case 'validation':
      return message || 'Проверьте введённые данные.'
    case 'conflict':
      return message || 'Конфликт данных. Обновите экран.'
    case 'rate_limit':
      return 'Слишком много запросов. Подождите немного.'
    case 'server':
      return 'Сервер временно недоступен. Попробуйте позже.'
    case 'unknown':
      return message || 'Что-то пошло не так.'
  }
}

const inviteCodeMessages: Record<string, string> = {
  invalid: 'Код недействителен.',
  expired: 'Срок действия кода истёк.',
  rate_limited: 'Слишком много попыток. Подождите.',
  blocked: 'Действие недоступно из-за ограничений.',
  not_found: 'Код не найден.',
  unavailable: 'Сервис приглашений пока недоступен (проверьте API или сеть).',
}

/** Why an invite code did not work. */
export const inviteCodeErrorMessage = (code: string): string =>
  inviteCodeMessages[code] ?? 'Не удалось обработать код.'
