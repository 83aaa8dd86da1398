import { beforeEach, describe, expect, it, vi } from 'vitest'
import { provideMessenger } from './messenger'
import { router } from './navigation/router'
import { providePages, type Pages } from './navigation/routes'
import { fakeService } from './session/fakeService'
import { setStoredProfileCompleted, storeTokens } from './session/tokenStore'
import { signOut } from './session/userSession'

// The phone: keeps what was asked of it, and lets the test send its events.
const phone = vi.hoisted(() => ({
  platform: 'android',
  cleared: [] as string[],
  // These three do nothing until the mocked addListener calls replace them with functions that
  // pass the event to the app's callback.
  tap: (_id: string) => {},
  deliver: (_id: string | number) => {},
  becomeActive: (_active: boolean) => {},
  pending: null as string | null,
  isRegistered: true,
}))
vi.mock('@capacitor/core', () => ({
  Capacitor: {
    getPlatform: () => phone.platform,
    isNativePlatform: () => phone.platform !== 'web',
    isPluginAvailable: () => phone.platform === 'android',
  },
  SystemBars: {},
  registerPlugin: () => ({
    clearAllNotifications: async () => phone.cleared.push('all'),
    clearConversationNotifications: async (asked: { conversationId: string }) =>
      phone.cleared.push(asked.conversationId),
    setActiveConversation: async () => {},
    setAppInForeground: async () => {},
    consumePendingOpenConversation: async () => ({ conversationId: phone.pending }),
    addListener: async () => ({ remove: async () => {} }),
  }),
}))
vi.mock('@capacitor/device', () => ({ Device: { getId: async () => ({ identifier: 'device' }) } }))
vi.mock('@capacitor/preferences', () => ({
  Preferences: { get: async () => ({ value: null }), set: async () => {}, remove: async () => {} },
}))
vi.mock('@capacitor/app', () => ({
  App: {
    getState: async () => ({ isActive: true }),
    addListener: async (_: string, callback: (state: { isActive: boolean }) => void) => {
      phone.becomeActive = (isActive) => callback({ isActive })
      return { remove: async () => {} }
    },
  },
}))
vi.mock('@capacitor/push-notifications', () => ({
  PushNotifications: {
    requestPermissions: async () => ({ receive: 'granted' }),
    removeAllDeliveredNotifications: async () => {
      // Stands for iOS before registration. The throw keeps such an early call out of `cleared`,
      // so the registration test can tell that clearing was asked for again later.
      if (!phone.isRegistered) throw new Error('not called')
      phone.cleared.push('all delivered')
    },
    register: async () => {},
    addListener: async (event: string, callback: (value: unknown) => void) => {
      if (event === 'registration') {
        // Set before the callback runs, because push.ts reacts to the token by setting the active
        // conversation again, which on iOS has to find the phone registered.
        phone.isRegistered = true
        callback({ value: 'push token' })
      }
      if (event === 'pushNotificationReceived')
        phone.deliver = (id) => callback({ data: { conversation_id: id } })
      if (event === 'pushNotificationActionPerformed')
        phone.tap = (id) => callback({ notification: { data: { conversation_id: id } } })
      return { remove: async () => {} }
    },
  },
}))
vi.mock('./shell/AppShellLayout.vue', () => ({ default: { render: () => null } }))

const push = await import('./push')
const { setAccessToken } = await import('./session/tokenStore')

const messenger = {
  bindNetwork: () => {},
  init: async () => {},
  dispose: async () => {},
  deleteDatabase: async () => {},
  prepareThread: vi.fn(async () => true),
  loadThread: vi.fn(async () => true),
  markRead: vi.fn(async () => {}),
}
provideMessenger(async () => messenger)
// Whatever page name the routes ask for, the proxy answers with a loader of an empty component, so
// no page has to be listed here.
providePages(new Proxy({} as Pages, { get: () => async () => ({ default: { render: () => null } }) }))

/**
 * Event handlers start their work without returning a promise, so a test can only give it time: 20
 * ms let pending promises and page loads finish.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20))
const page = () => router.currentRoute.value.path

beforeEach(async () => {
  phone.platform = 'android'
  await setAccessToken('access')
  await setStoredProfileCompleted(true)
  fakeService(() => ({ status: 200 }))
  // Adds listeners the first time only; later calls return at once, and the callbacks already in
  // `phone` stay in use.
  push.listenForPushes()
  await router.push('/messenger/chat/7')
  await settle()
  // Comes after the navigation to chat 7 has settled, so that nothing the setup caused is counted.
  // It forgets calls but keeps the spies' answers.
  vi.clearAllMocks()
  phone.cleared = []
})

describe('a tap on a notification', () => {
  it('of another chat opens it, which then asks the server once', async () => {
    phone.tap('8')
    await settle()
    expect(page()).toBe('/messenger/chat/8')
    expect(messenger.loadThread).not.toHaveBeenCalled()
    // The mark is a set entry, and asking deletes it: the first call finds 8, the second no longer
    // does.
    expect([push.consumeOpenedFromPush(8), push.consumeOpenedFromPush(8)]).toEqual([true, false])
    expect(phone.cleared).toEqual(['8'])
  })

  it('of the open chat brings it up to date in place', async () => {
    const entries = history.length
    phone.tap('7')
    await settle()
    expect(messenger.loadThread).toHaveBeenCalledExactlyOnceWith(7)
    expect(messenger.markRead).toHaveBeenCalledExactlyOnceWith(7)
    expect(push.consumeOpenedFromPush(7)).toBe(false)
    expect(history.length).toBe(entries)
  })

  // With prepareThread answering false, even the chat on screen takes the path through the router.
  // The mark stays for the page to consume, and the check here also removes it for later tests.
  it('before the messenger runs only goes to the chat', async () => {
    messenger.prepareThread.mockResolvedValueOnce(false)
    phone.tap('7')
    await settle()
    expect(messenger.loadThread).not.toHaveBeenCalled()
    expect(push.consumeOpenedFromPush(7)).toBe(true)
  })

  it('that does not arrive at the chat still loads it: its new messages wait for that', async () => {
    // beforeEach answers how to remove the guard. Left in place, it would also refuse the
    // navigation to chat 7 with which the next test starts.
    const refuse = router.beforeEach(() => false)
    phone.tap('9')
    await settle()
    refuse()
    expect(page()).toBe('/messenger/chat/7')
    expect(messenger.loadThread).toHaveBeenCalledExactlyOnceWith(9)
    expect(messenger.markRead).not.toHaveBeenCalled()
  })

  // Zero and -3 are not positive, 'seven' becomes NaN and Infinity is not finite, so each returns
  // before a mark is set or the messenger is asked.
  it.each(['0', '-3', 'seven', 'Infinity'])('with the id %s does nothing', async (id) => {
    phone.tap(id)
    await settle()
    expect(page()).toBe('/messenger/chat/7')
    expect(messenger.prepareThread).not.toHaveBeenCalled()
  })
})

// Of three deliveries only the second counts: 8 is another chat, '7' equals the active 7 once made
// a number, and the last 7 comes in the background.
it('a notification that arrives for the chat on screen is taken away, unless the app is in the background', async () => {
  push.setActiveNotificationConversation(7)
  phone.deliver(8)
  phone.deliver('7')
  phone.becomeActive(false)
  phone.deliver(7)
  phone.becomeActive(true)
  await settle()
  expect(phone.cleared).toEqual(['7'])
})

// Leaving the chat with null must clear nothing, hence one entry and not two.
it('on iOS opening any chat takes all notifications away', async () => {
  phone.platform = 'ios'
  push.setActiveNotificationConversation(7)
  push.setActiveNotificationConversation(null)
  await settle()
  expect(phone.cleared).toEqual(['all delivered'])
})

it('the chat whose notification started the app is opened', async () => {
  phone.pending = '8'
  await push.openPendingConversation()
  expect(page()).toBe('/messenger/chat/8')
})

it('the device is registered for every user who starts a session', async () => {
  phone.platform = 'ios'
  phone.isRegistered = false // until then it takes no notification away
  push.setActiveNotificationConversation(7)
  // A request is logged before it is answered, so the first sees a length of 1 and gets no answer;
  // later ones succeed.
  const log = fakeService(() => (log.length > 1 ? { status: 200 } : null))
  await push.registerPushTokenForSession()
  await settle()
  expect(phone.cleared).toEqual(['all delivered'])
  phone.becomeActive(true) // the first attempt has failed
  await settle()
  phone.becomeActive(true)
  await push.registerPushTokenForSession()
  const registration = { token: 'push token', platform: 'ios', device_id: 'device' }
  // One entry is the failed first attempt, one the retry on becoming active, one the explicit
  // call. The second becomeActive adds none, since the retry had succeeded.
  expect(log.map(({ call, body }) => [call, body])).toEqual([
    ['POST /v1/users/device-token', registration],
    ['POST /v1/users/device-token', registration],
    ['POST /v1/users/device-token', registration],
  ])
})

it('the device is taken back from whoever signs out, though their access token has run out', async () => {
  await storeTokens('old', 'refresh old')
  fakeService(() => ({ status: 200, body: { access_token: 'new', refresh_token: 'refresh new' } }))
  const told: string[] = []
  // sendLast uses fetch directly, so the fake service sees only the token renewal. Paths here
  // include that of the service's base address, hence /api in front.
  vi.stubGlobal('fetch', async (address: string, { method, headers, body }: RequestInit) => {
    const { Authorization: token } = headers as Record<string, string>
    told.push([method, new URL(address).pathname, token, body].join(' '))
    // The old token is refused with 401, which leads to a renewal and a second withdrawal; logout
    // then carries the renewed pair.
    return new Response(null, { status: token === 'Bearer old' ? 401 : 204 })
  })
  await signOut(false)
  await vi.waitFor(() => expect(told).toHaveLength(3))
  const withdrawal = (token: string) =>
    `DELETE /api/v1/users/device-token Bearer ${token} {"token":"push token"}`
  expect(told).toEqual([
    withdrawal('old'),
    withdrawal('new'),
    'POST /api/v1/auth/logout Bearer new {"refresh_token":"refresh new"}',
  ])
})
