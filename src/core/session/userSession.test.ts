/*
 * Follows a user's session from launch to sign-out, with the messenger, the pages and the service
 * replaced by controllable ones. A start takes the user id from storage or else from the service,
 * opens the messenger with it and may lead to the profile page. Session, user and route are module
 * state shared by the tests, so they are set anew before each. The window tests load their own
 * modules instead, because a page that has ended cannot be revived.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { provideMessenger } from '@/core/messenger'
import { router } from '@/core/navigation/router'
import { providePages, type Pages } from '@/core/navigation/routes'
import { fakeService, held } from './fakeService'
import { endUserSession, getSessionUserId } from './generation'
import { currentUser, forgetUser } from './useAuth'
import { startSessionAtLaunch, startUserSession, teardownMessengerRuntime } from './userSession'

const messenger = {
  bindNetwork: vi.fn(),
  init: vi.fn(async () => {}),
  dispose: vi.fn(async () => {}),
  deleteDatabase: vi.fn(async () => {}),
  prepareThread: vi.fn(async () => true),
  loadThread: vi.fn(async () => true),
  markRead: vi.fn(async () => {}),
}
provideMessenger(async () => messenger)

/**
 * Whatever page name the router asks for, the proxy below returns this loader of an empty
 * component, so navigation works without real pages.
 */
const blank = async () => ({ default: { render: () => null } })
providePages(new Proxy({} as Pages, { get: () => blank }))
vi.mock('@/core/shell/AppShellLayout.vue', () => ({ default: { render: () => null } }))

const anna = { id: 'anna', first_name: 'Anna', last_name: null, profile_completed: true }
const online = (value: boolean) => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(value)

beforeEach(async () => {
  endUserSession()
  forgetUser()
  localStorage.clear()
  localStorage.setItem('auth_token', 'access')
  vi.clearAllMocks()
  // The query is there on purpose: the redirect to the profile page must bring the user back to
  // the whole address, not just its path.
  await router.push('/messenger/calls?filter=missed')
})

describe('the start of a session', () => {
  it('needs no network when the user is known', async () => {
    localStorage.setItem('auth_user_id', 'anna')
    online(false)
    const log = fakeService(() => null)
    expect(await startUserSession()).toBe(true)
    // The name stays empty because only the id is stored, and offline the later refresh of the
    // user is skipped.
    expect(currentUser.value).toEqual({ id: 'anna', name: '' })
    expect(messenger.init).toHaveBeenCalledExactlyOnceWith('anna')
    expect(log).toEqual([])
  })

  it('asks the service who the user is, and sends an unfinished profile to be finished', async () => {
    // A record that lacks `profile_completed` counts as unfinished, just as an explicit false
    // would.
    fakeService(() => ({ status: 200, body: { ...anna, profile_completed: undefined } }))
    expect(await startUserSession()).toBe(true)
    expect(messenger.init).toHaveBeenCalledWith('anna')
    expect(router.currentRoute.value).toMatchObject({
      path: '/setup/profile',
      query: { redirect: '/messenger/calls?filter=missed' },
    })
  })

  it('goes on trying at launch until the service answers and the messenger starts', async () => {
    vi.useFakeTimers()
    let reachable = false
    fakeService(() => (reachable ? { status: 200, body: anna } : null))
    const started = startSessionAtLaunch()
    // With a pause of 5 seconds, tries fall at about 0, 5 and 10 seconds. All fail before the
    // messenger, as neither storage nor service tells the user id.
    await vi.advanceTimersByTimeAsync(12_000)
    expect(messenger.init).not.toHaveBeenCalled()
    reachable = true
    vi.spyOn(console, 'error').mockReturnValue()
    // The try at about 15 seconds now finds the user but fails in the messenger; the one at 20
    // succeeds. Both lie within the 22 seconds that pass in all.
    messenger.init.mockRejectedValueOnce(new Error('not loaded'))
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    expect(await started).toBe(true)
  })

  it('comes to nothing when the user signs out meanwhile', async () => {
    localStorage.setItem('auth_user_id', 'anna')
    fakeService(() => null)
    const opening = held<void>()
    messenger.init.mockReturnValueOnce(opening.promise)
    const started = startUserSession()
    // Ending the session earlier would stop the start at its first check. Here it is already
    // inside `init`, so only the stale generation can make it answer false.
    await vi.waitFor(() => expect(messenger.init).toHaveBeenCalled())
    endUserSession()
    opening.give()
    expect(await started).toBe(false)
    expect(getSessionUserId()).toBeNull()
  })
})

// With a token stored, a window goes on only if the stored user id is its own; without one, only
// if it has no user. A token without an id therefore matches neither kind of window. A window that
// must leave goes to the login from a page that requires sign-in, and reloads elsewhere.
it.each([
  ['anna', '/messenger', { auth_token: 'renewed', auth_user_id: 'anna' }, 'goes on'],
  ['anna', '/messenger', { auth_token: 'of ben', auth_refresh_token: 'of ben' }, 'asks for a sign-in'],
  ['anna', '/messenger', {}, 'asks for a sign-in'],
  ['anna', '/privacy', {}, 'loads its page again'],
  [null, '/login', { auth_token: 'of ben' }, 'loads its page again'],
  [null, '/login', {}, 'goes on'],
])('a window of %s at %s, after another one has left %o, %s', async (own, path, stored, outcome) => {
  vi.resetModules() // a page that is over stays so
  const { followOtherWindows } = await import('./userSession')
  const { router: ownRouter } = await import('@/core/navigation/router')
  const { currentUser: ownUser } = await import('./useAuth')
  const { authHttp } = await import('./http')
  const { clearAuthState } = await import('./signOut')
  const { refreshTokens } = await import('./tokenRefresh')
  const [replace, reload] = [vi.spyOn(location, 'replace'), vi.spyOn(location, 'reload')]
  for (const leave of [replace, reload]) leave.mockReturnValue()
  // Records what gets registered, so it can be removed below. A listener left over from one row
  // would also react to the next row's event.
  const listen = vi.spyOn(window, 'addEventListener')
  followOtherWindows()
  // Set directly, so that no navigation or guard runs and changes the outcome.
  ownRouter.currentRoute.value = ownRouter.resolve(path) as typeof ownRouter.currentRoute.value
  if (own) ownUser.value = { id: own, name: '' }
  localStorage.clear()
  Object.assign(localStorage, stored)
  // Browsers send this event only to the other windows, never to the one that wrote, so it is
  // dispatched by hand.
  dispatchEvent(new StorageEvent('storage', { key: 'auth_token' }))
  await new Promise((resolve) => setTimeout(resolve))
  for (const [type, listener] of listen.mock.calls) removeEventListener(type, listener as EventListener)

  expect([replace.mock.calls, reload.mock.calls.length]).toEqual([
    outcome === 'asks for a sign-in' ? [['/login']] : [],
    outcome === 'loads its page again' ? 1 : 0,
  ])
  if (outcome === 'goes on') return
  // Until the page has gone, nothing in it may use the tokens of the other, use them up or take them away.
  const log = fakeService(() => ({ status: 200 }))
  await expect(authHttp.patch('/v1/users/me', {})).rejects.toThrow('session changed')
  await refreshTokens()
  await clearAuthState()
  // No request went out, and storage is exactly as the other window left it.
  expect([log, { ...localStorage }]).toEqual([[], stored])
})

it('the end of a session deletes the database even when the messenger does not stop', async () => {
  // The steps run side by side and each failure is collected, so the deletion is still called, and
  // the error is thrown once all have settled.
  messenger.dispose.mockRejectedValueOnce(new Error('stuck'))
  await expect(teardownMessengerRuntime('anna')).rejects.toThrow('stuck')
  expect(messenger.deleteDatabase).toHaveBeenCalledWith('anna')
})

// A name of blanks counts as missing: ' ' falls through to the nickname, and an empty nickname to
// the phone number. A null last name leaves no trailing space.
it.each([
  [{ first_name: 'Anna', last_name: null }, 'Anna'],
  [{ first_name: 'Anna', last_name: 'Lee' }, 'Anna Lee'],
  [{ first_name: ' ', nickname: 'annie' }, 'annie'],
  [{ nickname: '', phone: '+7999' }, '+7999'],
])('a user record %o is shown as "%s"', async (names, name) => {
  fakeService(() => ({
    status: 200,
    body: { id: 'anna', invite_code: '  ', profile_completed: true, ...names },
  }))
  await startUserSession()
  expect(currentUser.value).toMatchObject({ name, inviteCode: undefined })
})
