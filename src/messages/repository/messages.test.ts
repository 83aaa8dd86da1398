// @vitest-environment node
import { expect, it } from 'vitest'
import { fakeService } from '@/core/session/fakeService'
import { isOutage } from '@/data/chatTransport'
import { fetchMessageContext, fetchMessagesPage } from './messages'

it('a chat is empty when the service says so, and not when somebody answers in its place', async () => {
  // The handler reads `body` at each call, so assigning it anew changes the next answer.
  let body: object = { data: null }
  fakeService(() => ({ status: 200, body }))
  expect(await fetchMessagesPage(1)).toEqual({ messages: [], hasMore: false })
  body = {}
  // The failure becomes `isOutage`'s verdict; a page that loaded would be an object and fail the
  // check.
  expect(await fetchMessagesPage(1).catch(isOutage)).toBe(true)
})

it.each([
  [404, '404 page not found'],
  [404, '{"code":"not_found"}'],
  [405, ''],
])('pages tell what lies around a message when a context is answered with %i %s', async (status, text) => {
  const target = { id: 7, conversation_id: 1, sender_id: 'ben', body: 'Hi' }
  fakeService(({ call }) =>
    call.includes('/context') ? { status, text } : { status: 200, body: { data: [target] } },
  )
  // The fake gives the same page for both directions and nothing removes duplicates, so message 7
  // comes twice.
  expect((await fetchMessageContext(1, 7, null)).messages).toMatchObject([{ id: 7 }, { id: 7 }])
})
