// @vitest-environment node
import { expect, it } from 'vitest'
import { classifyApiError, removal, RequestError, userMessageForError } from './errors'

/**
 * With a response the status alone decides the kind.
 */
const answered = (status: number, data: unknown = {}) =>
  new RequestError('Request failed', { method: 'GET', path: '/', response: { status, data } })
/**
 * Without a response the kind is 'network' whatever the code; the code only chooses the message.
 */
const silent = (code: string) =>
  new RequestError('timeout of 10000ms exceeded', { method: 'GET', path: '/', code })

// `message` is what classifying yields and `shown` what the person reads. For auth, rate limit,
// server and network failures the shown sentence is fixed; the other kinds pass their message on
// and fall back to a set text when it is empty. A body such as '<html>' has no message field, so
// the error's own words are used, and an empty `message` gives way to `error`.
it.each([
  {
    failure: answered(403, { message: 'no' }),
    kind: 'auth',
    message: 'no',
    shown: 'Сессия устарела. Войдите снова.',
  },
  { failure: answered(409), kind: 'conflict', message: 'Request failed', shown: 'Request failed' },
  {
    failure: answered(422, { message: 'Too short' }),
    kind: 'validation',
    message: 'Too short',
    shown: 'Too short',
  },
  {
    failure: answered(429),
    kind: 'rate_limit',
    message: 'Request failed',
    shown: 'Слишком много запросов. Подождите немного.',
  },
  {
    failure: answered(502, '<html>'),
    kind: 'server',
    message: 'Request failed',
    shown: 'Сервер временно недоступен. Попробуйте позже.',
  },
  {
    failure: answered(404, { message: '', error: 'not_found' }),
    kind: 'unknown',
    message: 'not_found',
    shown: 'not_found',
  },
  {
    failure: silent('ERR_NETWORK'),
    kind: 'network',
    message: 'Нет сети или сервер недоступен.',
    shown: 'Проверьте подключение к интернету и повторите попытку.',
  },
  {
    failure: silent('ECONNABORTED'),
    kind: 'network',
    message: 'timeout of 10000ms exceeded',
    shown: 'Проверьте подключение к интернету и повторите попытку.',
  },
  { failure: new Error(''), kind: 'unknown', message: '', shown: 'Что-то пошло не так.' },
  { failure: 'thrown text', kind: 'unknown', message: 'Неизвестная ошибка', shown: 'Неизвестная ошибка' },
])('$kind: $shown', ({ failure, kind, message, shown }) => {
  const classified = classifyApiError(failure)
  const status = failure instanceof RequestError ? failure.response?.status : undefined
  // A status is expected only in the rows where the server answered.
  expect(classified).toEqual({ kind, message, ...(status && { status }) })
  expect(userMessageForError(classified)).toBe(shown)
})

it('counts what is gone already as removed, and nothing else', async () => {
  // Turns both outcomes into words, since `Promise.all` would otherwise reject at the first
  // failure and hide the rest.
  const remove = (failure: object) =>
    removal(Promise.reject(failure)).then(
      () => 'removed',
      () => 'failed',
    )
  // The plain objects carry the status at the top level, where it is looked for when there is no
  // `response`. The silent failure has no status at all; it counts as 0, which is not among the
  // removed ones, and is thrown on.
  const failures = [
    answered(404),
    answered(410),
    { status: 404 },
    answered(403),
    { status: 500 },
    silent('ERR'),
  ]
  expect(await Promise.all(failures.map(remove))).toEqual([
    ...['removed', 'removed', 'removed'],
    ...['failed', 'failed', 'failed'],
  ])
})
