import { beforeEach, describe, expect, it, vi } from 'vitest'
import { provideMessenger } from '@/core/messenger'
import { router } from '@/core/navigation/router'
import { providePages, type Pages } from '@/core/navigation/routes'
import { fakeService, held } from './fakeService'
import { beginUserSession, endUserSession, getSessionUserId } from './generation'
import { currentUser, forgetUser } from './useAuth'
import {
  followOtherTabs,
  startSessionAtLaunch,
  startUserSession,
  teardownMessengerRuntime,
} from './userSession'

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
  await router.push('/messenger/calls?filter=missed')
})

describe('the start of a session', () => {
  it('needs no network when the user is known', async () => {
    localStorage.setItem('auth_user_id', 'anna')
    online(false)
    const log = fakeService(() => null)
    expect(await startUserSession()).toBe(true)
    expect(currentUser.value).toEqual({ id: 'anna', name: '' })
    expect(messenger.init).toHaveBeenCalledExactlyOnceWith('anna')
    expect(log).toEqual([])
  })

  it('asks the service who the user is, and sends an unfinished profile to be finished', async () => {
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
    await vi.advanceTimersByTimeAsync(12_000)
    expect(messenger.init).not.toHaveBeenCalled()
    reachable = true
    vi.spyOn(console, 'error').mockReturnValue()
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
    await vi.waitFor(() => expect(messenger.init).toHaveBeenCalled())
    endUserSession()
    opening.give()
    expect(await started).toBe(false)
    expect(getSessionUserId()).toBeNull()
  })
})

it.each([
  ['anna', 'anna', 0],
  ['anna', 'ben', 1],
  ['anna', null, 1],
  [null, 'ben', 1],
  [null, null, 0],
])('a tab of %s where another tab is now used by %s starts again %i times', (own, newValue, times) => {
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
  const listen = vi.spyOn(window, 'addEventListener')
  followOtherTabs()
  if (own) beginUserSession(own)
  dispatchEvent(new StorageEvent('storage', { key: 'auth_user_id', newValue }))
  expect(reload).toHaveBeenCalledTimes(times)
  removeEventListener('storage', listen.mock.calls[0]![1] as EventListener)
})

it('the end of a session deletes the database even when the messenger does not stop', async () => {
  messenger.dispose.mockRejectedValueOnce(new Error('stuck'))
  await expect(teardownMessengerRuntime('anna')).rejects.toThrow('stuck')
  expect(messenger.deleteDatabase).toHaveBeenCalledWith('anna')
})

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
