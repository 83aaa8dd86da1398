// The one way out of a session, whoever asks for it: the user, a deleted account, a refused token. `signOut` of
// ./userSession holds its steps.
import { isPageOver } from './generation'

type SignOut = (forceRedirect: boolean) => Promise<void>

const leaving = new Set<() => void>()
let signOut: SignOut = async () => {}
let running: Promise<void> | null = null

/** Called once by wiring.ts: the steps need much that itself stands on the session. */
export const provideSignOut = (value: SignOut): void => void (signOut = value)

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
  if (running) return running
  void Promise.allSettled([...leaving].map(async (end) => end()))
  return (running = signOut(forceRedirect).finally(() => (running = null)))
}
