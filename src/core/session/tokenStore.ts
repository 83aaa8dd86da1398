// What keeps the user signed in from one launch to the next. One device holds at most one session. `clearAuthState` of
// ./signOut is the only way out of it.
import { readValue, removeValue, writeValue } from '@/core/platform/keyValueStore'

const accessToken = 'auth_token'
const refreshToken = 'auth_refresh_token'
const userId = 'auth_user_id'
const profileCompleted = 'auth_profile_completed'

export const getAccessToken = () => readValue(accessToken)
export const setAccessToken = (token: string) => writeValue(accessToken, token)
export const removeAccessToken = () => removeValue(accessToken)

export const getRefreshToken = () => readValue(refreshToken)
export const setRefreshToken = (token: string) => writeValue(refreshToken, token)
export const removeRefreshToken = () => removeValue(refreshToken)

export async function getStoredUserId(): Promise<string | null> {
  const id = await readValue(userId)
  return id && id !== 'undefined' ? id : null
}
export const setStoredUserId = (id: string) => writeValue(userId, id)
export const removeStoredUserId = () => removeValue(userId)

/** Calls back when another window has signed somebody in or out, or has renewed the tokens. */
export function onTokensChangedInOtherWindow(callback: () => void): void {
  addEventListener('storage', ({ key }) => key === accessToken && callback())
  // A page that the browser keeps for the way back sleeps, and hears nothing.
  let before: string | null = null
  addEventListener('pagehide', async () => void (before = await getAccessToken()))
  addEventListener(
    'pageshow',
    async ({ persisted }) => persisted && (await getAccessToken()) !== before && callback(),
  )
}

export async function getStoredProfileCompleted(): Promise<boolean | null> {
  const text = await readValue(profileCompleted)
  return text === 'true' ? true : text === 'false' ? false : null
}
export const setStoredProfileCompleted = (completed: boolean) =>
  writeValue(profileCompleted, String(completed))
export const removeStoredProfileCompleted = () => removeValue(profileCompleted)

// The writes below all begin at once. With a pause between them a sign-out and a refresh that end together could each
// write half of what they mean to, and leave a token behind on a device that shows nobody signed in.

export async function storeTokens(access: string, refresh: string): Promise<void> {
  await Promise.all([setAccessToken(access), setRefreshToken(refresh)])
}

export async function clearAllAuthKeys(): Promise<void> {
  await Promise.all([
    removeAccessToken(),
    removeRefreshToken(),
    removeStoredUserId(),
    removeStoredProfileCompleted(),
  ])
}
