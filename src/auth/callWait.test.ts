/*
 * Drives the call-wait screen through the real router, with a scripted service behind it and a
 * fake clock that moves only when a test says so. One app is mounted by the first test and shared
 * by the others, so each test starts by navigating to the screen and ends by clearing the sign-in
 * and going elsewhere. The outcome is read from the route, the text on the page and the log of
 * requests. The order of the tests matters at the end: the last one switches on a flag that
 * nothing switches off.
 */
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { RouterView } from 'vue-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { router } from '@/core/navigation/router'
import { providePages, type Pages } from '@/core/navigation/routes'
import { fakeService, type Asked, type Reply } from '@/core/session/fakeService'
import { clearAuthState, provideSignOut } from '@/core/session/signOut'
import { signOut } from '@/core/session/userSession'
import AuthRouteShell from './AuthRouteShell.vue'
import CallWaitPage from './CallWaitPage.vue'

vi.mock('@/core/shell/AppShellLayout.vue', () => ({ default: { render: () => null } }))
// Each test stands for a page of its own.
const page = vi.hoisted(() => ({ isUsed: false }))
// All of the module stays real but `isPageUsed`, which reads the flag at each call, so a test can
// change it midway. The flag is hoisted because mock factories run before the ordinary constants
// of this module exist.
vi.mock('@/core/session/generation', async (load) => ({
  ...(await load<object>()),
  isPageUsed: () => page.isUsed,
}))
const blank = { render: () => null }
const pages: Partial<Record<string, unknown>> = { AuthRouteShell, CallWaitPage }
// Whatever page the router asks for by name gets a loader. Names other than the two real screens
// give a blank page, so arriving at `/contacts` needs nothing of the screen there.
providePages(
  new Proxy({} as Pages, { get: (_, name: string) => async () => ({ default: pages[name] ?? blank }) }),
)

provideSignOut(signOut)

const tokens = { access_token: 'access', refresh_token: 'refresh' }
const me = { id: 'anna', first_name: 'Anna', profile_completed: true }
/**
 * The async variant also lets promises settle between timers, which chains of requests and pauses
 * need.
 */
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
const text = () => document.body.textContent
const press = (label: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent.includes(label))!.click()

/** A service that knows a check; the replies may change while the test runs. */
function service(replies: { status: number; verify?: Reply; me?: Reply; seconds?: number }): Asked[] {
  return fakeService(async ({ call }) => {
    if (call.endsWith('/init'))
      return { status: 200, body: { check_id: '1', call_phone_pretty: '+7 (800) 555-01-23' } }
    // Null is a reply of its own here and must reach the fake service; `??` would turn it into the
    // ordinary record.
    if (call.endsWith('/users/me')) return replies.me === undefined ? { status: 200, body: me } : replies.me
    if (call.endsWith('/verify')) return replies.verify ?? { status: 200, body: tokens }
    // Built before the pause: a status that a test changes meanwhile shows only in the answer to
    // the next request.
    const answer = { status: 200, body: { status: replies.status } }
    await new Promise((resolve) => setTimeout(resolve, (replies.seconds ?? 0) * 1000))
    return answer
  })
}

const app = createApp(RouterView).use(createPinia()).use(router)
let mounted = false

const phone = '+79990000101'
async function waitForCall(state = { enteredPhone: phone }) {
  await router.push({ path: '/phone/call-wait', query: { phone, redirect: '/contacts' }, state })
  // Mounted after the first navigation, so that the first thing drawn is the call-wait screen.
  if (!mounted) app.mount(document.body.appendChild(document.createElement('div')))
  mounted = true
  await wait(1)
}

beforeEach(async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => new Response()) // the service hears who has left
  localStorage.setItem('locale', 'en')
})
afterEach(async () => {
  // Started, then awaited only once the clock has moved: a fake timer inside it could otherwise
  // hold up this hook for good.
  const left = clearAuthState()
  await wait(1)
  await left
  await router.push('/rules')
  vi.useRealTimers()
})

it('signs in once, however slowly the service answers, and shows the wanted page', async () => {
  // Each answer about the check takes 6 seconds, so the 20 seconds below have room for three in a
  // row, yet the tokens may be asked for only once.
  const log = service({ status: 401, seconds: 6 })
  await waitForCall()
  expect(text()).toContain('+7 800 555 01 23')
  await wait(20)
  expect(router.currentRoute.value.path).toBe('/contacts')
  expect(log.filter(({ call }) => call.endsWith('/verify'))).toHaveLength(1)
})

it('asks for no call from a number that was not entered here', async () => {
  const log = service({ status: 401 })
  // The address names the number ending in 101, the history state one ending in 102. The mismatch
  // must lead back to the login before even `/init` is asked, with the wanted page kept.
  await waitForCall({ enteredPhone: '+79990000102' }) // as a page has it that took the place of another
  expect(router.currentRoute.value.fullPath).toBe('/login?redirect=/contacts')
  expect(log).toEqual([])
})

it('offers an account for an unknown number, and goes on to the profile', async () => {
  const replies = { status: 401, verify: { status: 404, body: { code: 'phone_account_not_found' } } as Reply }
  service(replies)
  await waitForCall()
  await wait(4)
  expect(text()).toContain('Create a new account')
  replies.verify = { status: 200, body: { ...tokens, profile_required: true } }
  press('Create a new account')
  // A second press, as in a double click, must not upset the way to the profile.
  press('Create a new account')
  await wait(1)
  // `profile_required` makes `enter` choose the set-up, and the wanted page travels along in the
  // query because it is not the home page.
  expect(router.currentRoute.value).toMatchObject({
    path: '/setup/profile',
    query: { redirect: '/contacts' },
  })
})

it('still takes a call that comes when the time on the screen is up', async () => {
  const replies = { status: 100 }
  service(replies)
  await waitForCall()
  // Five minutes less the one second that `waitForCall` lets pass.
  expect(text()).toContain('4:59')
  await wait(301)
  expect(text()).toContain("Time's up")
  replies.status = 401
  await wait(3)
  expect(router.currentRoute.value.path).toBe('/contacts')
})

it('stays when the session does not start, and tries again without another call', async () => {
  // Without the user's record the session does not start, though the tokens have been given out.
  const replies = { status: 401, me: null as Reply | undefined }
  const log = service(replies)
  await waitForCall()
  await wait(4)
  expect(router.currentRoute.value.path).toBe('/phone/call-wait')
  expect(text()).toContain('Try again')
  replies.me = undefined
  press('Try again')
  await wait(1)
  expect(router.currentRoute.value.path).toBe('/contacts')
  // While the entrance is halfway, `signIn` goes straight on to `enter`, so the second try needs
  // no new tokens.
  expect(log.filter(({ call }) => call.endsWith('/verify'))).toHaveLength(1)
})

it('leaves nobody signed in who cancels at that point', async () => {
  service({ status: 401, me: null })
  await waitForCall()
  await wait(4)
  press('Cancel')
  await wait(1)
  expect(router.currentRoute.value.fullPath).toBe('/login')
  // The tokens were stored before the session failed to start, so turning back has to remove them.
  expect(localStorage.getItem('auth_token')).toBeNull()
})

// The last one: its screen waits for the page to go.
it('gives whoever signs in after somebody else a page of their own', async () => {
  page.isUsed = true
  // The stub keeps the test page in place; the promise of `loadAnew` never settles, so this screen
  // stays busy.
  const replace = vi.spyOn(location, 'replace').mockReturnValue()
  service({ status: 401 })
  await waitForCall()
  await wait(4)
  expect(replace).toHaveBeenCalledExactlyOnceWith('/contacts')
})
