/*
 * Checks what a chat client sends and how each kind of answer reaches the caller: as a parsed
 * body, as nothing, or as one of several errors. The fake service takes a function that gives the
 * replies and returns a list of the requests it got, so a test can look at both sides. Each test
 * starts with a session for the same user and the token "old", on which the expected tokens and
 * the renewal depend.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { storeTokens } from '@/core/session/tokenStore'
import { chatRequest, createChatClient } from './chatTransport'

beforeEach(async () => {
  beginUserSession('anna')
  await storeTokens('old', 'refresh old')
})

// A limit of 0 is a value and is sent; only null and undefined are dropped. The path already has a
// query, so the others are joined to it with "&".
it('sends JSON with the token and only the query values that there are', async () => {
  const asked = fakeService(() => ({ status: 200, body: { id: 7 } }))
  const request = createChatClient('https://chat.test/api/')
  const answer = await request('/v1/things?sort=new', {
    method: 'POST',
    query: { q: 'a b&c', limit: 0, before: null, after: undefined },
    body: { text: 'hi', left: undefined },
  })
  expect(answer).toEqual({ id: 7 })
  const form = new FormData()
  await request('/v1/files', { method: 'POST', body: form, query: { none: null }, skipAuth: true })
  expect(asked).toMatchObject([
    {
      call: 'POST /v1/things?sort=new',
      address: 'https://chat.test/api/v1/things?sort=new&q=a+b%26c&limit=0',
      token: 'old',
      body: { text: 'hi' },
    },
    { address: 'https://chat.test/api/v1/files', token: undefined, body: form },
  ])
})

// The reply is built anew for each request, so changing the variable changes the next answer.
// Blank text counts as no body, but "OK" reaches JSON.parse and its error is passed on unchanged.
it('answers nothing when there is no body, and refuses what is no JSON', async () => {
  let text = ''
  fakeService(() => ({ status: 200, text }))
  expect(await chatRequest('/v1/a')).toBeUndefined()
  text = ' \n'
  expect(await chatRequest('/v1/a')).toBeUndefined()
  text = 'OK'
  await expect(chatRequest('/v1/a')).rejects.toThrow(SyntaxError)
})

// The outer code and message win over the inner ones. A code that is no text and a blank message
// count as absent, which leaves "unknown_error" and the status text.
it.each([
  ['{"error":"add_not_allowed"}', 'add_not_allowed', 'Not Allowed'],
  ['{"error":{"code":"inner","message":"Inner"}}', 'inner', 'Inner'],
  ['{"code":"outer","message":"Outer","error":{"code":"inner","message":"Inner"}}', 'outer', 'Outer'],
  ['{"code":5,"message":"  "}', 'unknown_error', 'Not Allowed'],
  ['<html>Bad gateway</html>', 'unknown_error', 'Not Allowed'],
  ['', 'unknown_error', 'Not Allowed'],
])('reads the reason for a failure from %s', async (text, code, message) => {
  fakeService(() => ({ status: 405, statusText: 'Not Allowed', text }))
  await expect(chatRequest('/v1/a')).rejects.toMatchObject({
    name: 'ChatApiError',
    status: 405,
    code,
    message,
  })
})

it('renews a refused token, unless the request says otherwise', async () => {
  const asked = fakeService(({ call, token }) => {
    if (call.endsWith('/refresh'))
      return { status: 200, body: { access_token: 'new', refresh_token: 'refresh new' } }
    return token === 'new' ? { status: 200, body: 1 } : { status: 401, body: { error: 'expired' } }
  })
  for (const option of [{ silentOnError: true }, { skipAuth: true }])
    await expect(chatRequest('/v1/a', option)).rejects.toMatchObject({ status: 401, code: 'expired' })
  // One request for each option: a renewal or a second try would have made the list longer.
  expect(asked).toHaveLength(2)
  // Refused with "old", renewed, then asked again with "new", which alone gets the 1.
  expect(await chatRequest('/v1/a')).toBe(1)
})

it('keeps an answer from the next user', async () => {
  const answer = held<Reply>()
  const asked = fakeService(() => answer.promise)
  const request = chatRequest('/v1/messages')
  // The request must be on its way before the session ends; the answer is given only afterwards.
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  endUserSession()
  answer.give({ status: 200, body: ['secret'] })
  await expect(request).rejects.toMatchObject({ name: 'StaleSessionError' })
})

it('says when no answer came', async () => {
  fakeService(() => null)
  // The path in the error comes without its query, so what was searched for does not get into it.
  await expect(chatRequest('/v1/a?q=secret')).rejects.toMatchObject({
    name: 'RequestError',
    code: 'ERR_NETWORK',
    path: '/v1/a',
  })
})
