// From a signed-in user to a running messenger, and back.
import { inTurnWithWindows, waitAtMost } from '@/core/async'
import { forgetUserStorage, forgetWindowStorage } from '@/core/localStore'
import { useMessenger } from '@/core/messenger'
import { isNetworkOnline } from '@/core/platform/network'
import {
  clearAllNativeNotifications,
  registerPushTokenForSession,
  unregisterCurrentPushToken,
} from '@/core/push'
import { leaveForLogin, redirectIfProfileIncomplete, router } from '@/core/navigation/router'
import { authApi } from './authApi'
import {
  beginUserSession,
  endPage,
  endUserSession,
  getSessionUserId,
  holdSession,
  isStaleGeneration,
  markPageUsed,
} from './generation'
import { clearAuthState } from './signOut'
import { askForTokens } from './tokenRefresh'
import {
  clearAllAuthKeys,
  getAccessToken,
  getRefreshToken,
  getStoredUserId,
  onTokensChangedInOtherWindow,
  removeStoredUserId,
  setStoredUserId,
} from './tokenStore'
import { currentUser, fetchCurrentUser, forgetUser, isAuthenticated } from './useAuth'

const retryMs = 5000
const cleanUpMs = 5000
const signOutTurn = 'parlivo-sign-out'

async function openSession(userId: string): Promise<boolean> {
  const generation = beginUserSession(userId)
  const messenger = await useMessenger()
  messenger?.bindNetwork()
  await messenger?.init(userId)
  if (isStaleGeneration(generation)) return false
  void registerPushTokenForSession()
  return true
}

async function refreshUser(): Promise<void> {
  if ((await isNetworkOnline()) && (await fetchCurrentUser())) await redirectIfProfileIncomplete()
}

/**
 * Starts the messenger for whoever is signed in; asked again, it only makes sure. With a stored user id it needs no
 * network. Answers false when the user is not known and the service cannot tell, and fails when the messenger cannot
 * start: in both cases nobody should be led to the chats yet.
 */
export async function startUserSession(): Promise<boolean> {
  const holds = holdSession()
  const storedId = await getStoredUserId()
  if (!holds()) return false
  if (storedId) {
    isAuthenticated.value = true
    currentUser.value ??= { id: storedId, name: '' }
    const started = await openSession(storedId)
    if (started) refreshUser().catch(() => {})
    return started
  }
  if (!(await isNetworkOnline())) return false
  const user = await fetchCurrentUser()
  if (!user || !holds() || !(await openSession(user.id))) return false
  await redirectIfProfileIncomplete()
  return true
}

/**
 * The start for a user who was signed in at launch. Without a network the service may have to say who that is, or the
 * messenger be loaded, so it is tried until it works, or until somebody signs out or in.
 */
export async function startSessionAtLaunch(): Promise<boolean> {
  const holds = holdSession()
  while (holds()) {
    try {
      if (await startUserSession()) return true
    } catch (error) {
      console.error('[auth] session start failed:', error)
    }
    await new Promise((resolve) => setTimeout(resolve, retryMs))
  }
  return false
}

/**
 * Windows share their tokens. One that went on with the former user, or with a sign-up, would write in the name of the new
 * one, and one that still asks for a sign-in would put a second user in the place of the first, whose messages then stay
 * on the device.
 */
export function followOtherWindows(): void {
  onTokensChangedInOtherWindow(async () => {
    const own = currentUser.value?.id
    if ((await getAccessToken()) ? own === (await getStoredUserId()) : !own) return
    endPage()
    forgetWindowStorage()
    if (router.currentRoute.value.meta.requiresAuth) location.replace('/login')
    else location.reload()
  })
}

/**
 * Leaves nothing of the user on the device. Every step is taken, and none waits for another, which may never answer; the
 * first failure is told afterwards.
 */
export async function teardownMessengerRuntime(userId: string | null): Promise<void> {
  const failures: unknown[] = []
  const steps: (() => Promise<unknown>)[] = [clearAllNativeNotifications]
  if (userId !== null)
    steps.unshift(
      async () => (await useMessenger())?.dispose(),
      async () => (await useMessenger())?.deleteDatabase(userId),
    )
  await Promise.all(steps.map((step) => step().catch((error: unknown) => failures.push(error))))
  if (failures.length) throw failures[0]
}

/**
 * All that a sign-out does; `clearAuthState` is how to ask for it. The device forgets at once. The service learns of it by
 * itself: on a slow line the next person would find everything open.
 */
export async function signOut(forceRedirect: boolean): Promise<void> {
  const userId = getSessionUserId() ?? (await getStoredUserId())
  const [accessToken, refreshToken] = await Promise.all([getAccessToken(), getRefreshToken()])
  // All in one go: no late answer writes anything for this user, nothing that begins now finds their token, and whoever
  // signs in in another window keeps what is theirs. The tokens first: the window may be closed in this very moment.
  endUserSession()
  const keysGone = clearAllAuthKeys()
  forgetUserStorage()
  forgetUser()
  if (userId) void setStoredUserId(userId) // without a token it says that files of theirs are left
  if (accessToken) void tellService(accessToken, refreshToken)

  await keysGone
  const left = leaveForLogin(forceRedirect).catch(() => {})
  // A storage that no longer answers keeps nobody from signing in. What it still does later must not meet the next user.
  await inTurnWithWindows(signOutTurn, () => waitAtMost(cleanUpMs, deleteFiles(userId)))
  if (await getStoredUserId()) markPageUsed()
  await left
}

async function deleteFiles(userId: string | null): Promise<void> {
  try {
    await teardownMessengerRuntime(userId)
    if (!(await getAccessToken())) await removeStoredUserId() // or it is the next user's
  } catch (error) {
    console.error('[auth] messenger teardown failed:', error)
  }
}

/** For a start without a token: the window may have been closed before the last user's files were gone. */
export async function finishSignOut(): Promise<void> {
  const userId = await inTurnWithWindows(signOutTurn, getStoredUserId) // another window may still be at it
  if (userId && !(await getAccessToken())) await clearAuthState()
}

/** The push token first: taking it back needs a session. */
async function tellService(accessToken: string, refreshToken: string | null): Promise<void> {
  const status = await unregisterCurrentPushToken(accessToken)
  if (!refreshToken) return
  const renewed = status === 401 && (await askForTokens(refreshToken))
  if (typeof renewed !== 'object') return void (await authApi.revokeRefreshToken(refreshToken, accessToken))
  await unregisterCurrentPushToken(renewed.access)
  await authApi.revokeRefreshToken(renewed.refresh, renewed.access)
}
