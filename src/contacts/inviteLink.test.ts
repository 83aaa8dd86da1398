/*
 * Resolves the written links against the app's real routes, so a path or parameter changed on one
 * side alone fails here.
 */
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { routes } from '@/core/navigation/routes'
import { inviteLink } from './inviteLink'

const router = createRouter({ history: createMemoryHistory(), routes })

it.each([
  [
    { id: '7', inviteCode: 'A+B' },
    { name: 'social-join', query: { code: 'A+B' }, params: {} },
  ],
  [{ id: '7' }, { name: 'social-invite-by-user', query: {}, params: { userId: '7' } }],
])('leads to the page for %j', (user, page) => {
  // The plus has to travel as %2B, since a bare one in a query is read as a space.
  const { pathname, search } = new URL(inviteLink(user, 'https://parlivo.example'))
  expect(router.resolve(pathname + search)).toMatchObject(page)
})
