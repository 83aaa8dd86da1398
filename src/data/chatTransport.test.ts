import { beforeEach, expect, it, vi } from 'vitest'
import { fakeService, held } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { storeTokens } from '@/core/session/tokenStore'
import { chatRequest, createChatClient } from './chatTransport'

type Sent = RequestInit & { url: string; headers: Record<string, string> }

/** Answers every request in turn; the last answer stays. */
function fakeFetch(...answers: (Response | Promise<Response> | Error)[]): Sent[] {
  const sent: Sent[] = []
  vi.stubGlobal('fetch', async (url: string, init: Sent) => {
    sent.push({ ...init, url })
    const answer = answers.length > 1 ? answers.shift()! : answers[0]!
    if (answer instanceof Error) throw answer
    return (await answer).clone()
  })
  return sent
}
const refusal = () => new Response('{"error":"expired"}', { status: 401 })

beforeEach(async () => {
  beginUserSession('anna')
  await storeTokens('old', 'refresh old')
})

it('sends JSON with the token and only the query values that there are', async () => {
  const sent = fakeFetch(new Response('{"id":7}'))
  const request = createChatClient('https://chat.test/api/')
  const answer = await request('/v1/things?sort=new', {
    method: 'POST',
    query: { q: 'a b&c', limit: 0, before: null, after: undefined },
    body: { text: 'hi', left: undefined },
  })
  expect(answer).toEqual({ id: 7 })
  expect(sent[0]).toMatchObject({
    url: 'https://chat.test/api/v1/things?sort=new&q=a+b%26c&limit=0',
    method: 'POST',
    body: '{"text":"hi"}',
    headers: { 'Content-Type': 'application/json', Authorization: 'Bearer old' },
  })

  const form = new FormData()
  await request('/v1/files', { method: 'POST', body: form, query: { none: null }, skipAuth: true })
  expect(sent[1]).toMatchObject({ url: 'https://chat.test/api/v1/files', body: form, headers: {} })
  expect(sent[1]!.headers).toEqual({})
})

it('answers nothing when there is no body', async () => {
  fakeFetch(new Response(null, { status: 204 }), new Response(' \n'))
  expect(await chatRequest('/v1/a')).toBeUndefined()
  expect(await chatRequest('/v1/a')).toBeUndefined()
})

it.each([
  ['{"error":"add_not_allowed"}', 'add_not_allowed', 'Not Allowed'],
  ['{"error":{"code":"inner","message":"Inner"}}', 'inner', 'Inner'],
  ['{"code":"outer","message":"Outer","error":{"code":"inner","message":"Inner"}}', 'outer', 'Outer'],
  ['{"code":5,"message":"  "}', 'unknown_error', 'Not Allowed'],
  ['<html>Bad gateway</html>', 'unknown_error', 'Not Allowed'],
  ['', 'unknown_error', 'Not Allowed'],
])('reads the reason for a failure from %s', async (body, code, message) => {
  fakeFetch(new Response(body, { status: 405, statusText: 'Not Allowed' }))
  await expect(chatRequest('/v1/a')).rejects.toMatchObject({
    name: 'ChatApiError',
    status: 405,
    code,
    message,
  })
})

it('renews a refused token once for all requests, and tries each of them once more', async () => {
  const asked = fakeService(() => ({
    status: 200,
    body: { access_token: 'new', refresh_token: 'refresh new' },
  }))
  const sent = fakeFetch(refusal(), refusal(), new Response('1'), refusal())
  const [first, second] = await Promise.allSettled([chatRequest('/v1/a'), chatRequest('/v1/b')])
  expect(first).toMatchObject({ value: 1 })
  expect(second).toMatchObject({ reason: { status: 401, code: 'expired' } })
  expect(sent.map(({ headers }) => headers.Authorization)).toEqual([
    'Bearer old',
    'Bearer old',
    'Bearer new',
    'Bearer new',
  ])
  expect(asked).toHaveLength(1)

  for (const option of [{ silentOnError: true }, { skipAuth: true }])
    await expect(chatRequest('/v1/a', option)).rejects.toMatchObject({ status: 401 })
  expect(asked).toHaveLength(1)
})

it('keeps an answer from the next user', async () => {
  const answer = held<Response>()
  const sent = fakeFetch(answer.promise)
  const request = chatRequest('/v1/messages')
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  endUserSession()
  answer.give(new Response('["secret"]'))
  await expect(request).rejects.toMatchObject({ name: 'StaleSessionError' })
})

it('says when no answer came, and when it took too long', async () => {
  fakeFetch(new TypeError('Failed to fetch'))
  await expect(chatRequest('/v1/a?q=secret')).rejects.toMatchObject({
    name: 'RequestError',
    code: 'ERR_NETWORK',
    path: '/v1/a',
  })
  vi.stubGlobal(
    'fetch',
    (_: string, { signal }: RequestInit) =>
      new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason as Error))),
  )
  await expect(chatRequest('/v1/a', { timeoutMs: 5 })).rejects.toMatchObject({ code: 'ECONNABORTED' })
})
