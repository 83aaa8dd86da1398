// The one way out of a session, whoever asks for it: the user, a deleted account, a refused token.
import { waitAtMost } from '@/core/async'
import { forgetUserStorage } from '@/core/localStore'
import { endUserSession, getSessionUserId, isPageOver } from './generation'
import { clearAllAuthKeys, getStoredUserId } from './tokenStore'

/** What leaving means to the parts that stand on the session. wiring.ts connects them. */
export interface SignOutSteps {
  withdrawPushToken: () => Promise<void>
  forgetUser: () => void
  endMessenger: (userId: string | null) => Promise<void>
  leavePage: (force: boolean) => Promise<void>
}

const pushTimeoutMs = 3000

const leaving = new Set<() => void>()
let steps: SignOutSteps | undefined
let running: Promise<void> | null = null

export const provideSignOutSteps = (value: SignOutSteps): void => void (steps = value)

/** For what must end at once and wants to say so while the connection still stands, such as a call. */
export const onSignOut = (end: () => void): void => void leaving.add(end)

/** The sign-out under way, or null. */
export const runningSignOut = (): Promise<void> | null => running

/**
 * Signs out; never fails. While a sign-out runs, further calls share it, their options included. Afterwards the login
 * page is shown when the page needed a user, or always with `forceRedirect`.
 */
export function clearAuthState({ forceRedirect = false } = {}): Promise<void> {
  if (isPageOver()) return Promise.resolve() // what is stored belongs to whoever signed in elsewhere
  running ??= signOut(forceRedirect).finally(() => (running = null))
  return running
}

async function signOut(forceRedirect: boolean): Promise<void> {
  const boundUserId = getSessionUserId()
  endUserSession() // first of all: from here on no late answer writes anything for this user
  for (const end of leaving) void quietly(end)
  const userId = boundUserId ?? (await getStoredUserId())
  // The server asks for the access token, so this comes before the keys go.
  if (steps) await waitAtMost(pushTimeoutMs, steps.withdrawPushToken())
  forgetUserStorage() // not later: somebody may sign in in another window as soon as the keys have gone
  await clearAllAuthKeys()
  endUserSession() // once more: what began meanwhile still carried the token, and would bring back what is forgotten now
  await quietly(() => steps?.forgetUser())
  try {
    await steps?.endMessenger(userId)
  } catch (error) {
    console.error('[auth] messenger teardown failed:', error)
  }
  await quietly(() => steps?.leavePage(forceRedirect))
}

async function quietly(step: () => unknown): Promise<void> {
  try {
    await step()
  } catch {
    // the next step runs all the same
  }
}
