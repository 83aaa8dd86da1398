/*
 * Sends real navigations through an in-memory router with the app's routes and compares the
 * address where each one ends. Who the user is gets written to storage before the navigation;
 * storage and the remembered user are cleared before each test. The pages render nothing, since
 * only the address counts.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installAuthGuard, safeRedirectPath } from './guard'
import { providePages, routes, type Pages } from './routes'
import { forgetUser } from '../session/useAuth'

const blank = async () => ({ default: { render: () => null } })
// Answers to whatever page name the routes ask for, so the names need not be listed here.
providePages(new Proxy({} as Pages, { get: () => blank }))
vi.mock('../shell/AppShellLayout.vue', () => ({ default: { render: () => null } }))

beforeEach(() => {
  localStorage.clear()
  forgetUser()
})

/**
 * Not encoded, because the router leaves slashes, question marks and equals signs in a query value
 * as they are.
 */
const login = (redirect: string) => `/login?redirect=${redirect}`

// Each row holds the user's state, the wanted address and the one that is reached. A `redirect`
// given twice arrives as an array, not a string, and so falls back to '/messenger'.
it.each([
  ['signed out', '/', login('/messenger')],
  ['signed out', '/settings?modal=theme', login('/settings?modal=theme')],
  ['signed out', '/login?redirect=/contacts', '/login?redirect=/contacts'],
  ['signed out', '/setup/profile', login('/setup/profile')],
  ['signed out', '/privacy', '/privacy'],
  ['signed out', '/calls-lab', '/calls-lab'],
  ['signed out', '/nowhere/at/all', login('/messenger')],
  ['signed out', '/__auth', '/login'],
  ['signed out', '/join/a-b', login('/messenger?joinCommunity=a-b')],
  ['complete', '/login?redirect=/messenger?joinCommunity=a-b', '/messenger?joinCommunity=a-b'],
  ['complete', '/invite?code=A', '/invite?code=A'],
  ['complete', '/g/7', '/messenger?joinGroup=7'],
  ['complete', '/', '/messenger'],
  ['complete', '/login?redirect=/contacts', '/contacts'],
  ['complete', '/login?redirect=https://example.org', '/messenger'],
  ['complete', '/login?redirect=//example.org', '/messenger'],
  ['complete', '/login?redirect=/feed&redirect=/join', '/messenger'],
  ['complete', '/setup/profile', '/setup/profile'],
  ['incomplete', '/rules', '/setup/profile?redirect=/rules'],
  ['incomplete', '/login', '/setup/profile'],
  ['incomplete', '/messenger/chat/7?reply=1', '/setup/profile?redirect=/messenger/chat/7?reply=1'],
  ['unknown', '/messenger', '/messenger'],
])('%s: %s leads to %s', async (user, wanted, expected) => {
  if (user !== 'signed out') localStorage.setItem('auth_token', 'access')
  // For 'unknown' neither value is written. The guard diverts only on 'incomplete', so such a user
  // gets through to the chats.
  if (user === 'complete') localStorage.setItem('auth_profile_completed', 'true')
  if (user === 'incomplete') localStorage.setItem('auth_profile_completed', 'false')
  const router = createRouter({ history: createMemoryHistory(), routes })
  installAuthGuard(router)
  await router.push(wanted)
  expect(router.currentRoute.value.fullPath).toBe(expected)
})

// Browsers drop tabs and line breaks from an address, so '/\t/evil.example' would be read as
// '//evil.example'. That is why the check also looks behind white space after the first slash.
it.each([undefined, '//evil.example', '/\\evil.example', '/\t/evil.example', '/\n\\evil.example'])(
  'the redirect %j leads to the chats',
  (redirect) => expect(safeRedirectPath(redirect)).toBe('/messenger'),
)

it.each([
  ['/g/8', '/messenger/chat/7?joinGroup=8'],
  ['/join/a-b', '/messenger/chat/7?joinCommunity=a-b'],
])('the link %s, tapped in a chat, leaves it open', async (link, expected) => {
  // No guard is installed here: the routes alone turn the link into a query of the chat that is
  // open.
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/messenger/chat/7')
  await router.push(link)
  expect(router.currentRoute.value.fullPath).toBe(expected)
})
