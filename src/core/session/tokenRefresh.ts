// Renews the short-lived access token: when the server turns it down, at launch, and on every return to the app.
import { inTurnWithWindows, shareRunning, waitAtMost } from '@/core/async'
import { statusOf } from '@/core/errors'
import { onLookAgain } from '@/core/platform/lifecycle'
import { settings } from '@/core/settings'
import { getSessionGeneration, holdSession, isStaleGeneration, StaleSessionError } from './generation'
import { sendRequest } from './request'
import { clearAuthState, runningSignOut } from './signOut'
import { getAccessToken, getRefreshToken, storeTokens } from './tokenStore'

const refreshTimeoutMs = 30_000
const freshnessMarginMs = 120_000
const launchWaitMs = 6000

export type RefreshResult =
  { status: 'success'; accessToken: string } | { status: 'no_refresh' | 'auth_failed' | 'network_error' }

/** The session cannot be kept: whoever learns it signs the user out. */
export const isTerminalRefreshFailure = ({ status }: RefreshResult): boolean =>
  status === 'no_refresh' || status === 'auth_failed'

/**
 * A number is the status of a refusal. That may be about something else: the service answers 500 for a token that it no
 * longer knows, and for any trouble of its own, and somebody else may have answered in its place.
 */
type Renewal = { access: string; refresh: string } | 'network_error' | number

export async function askForTokens(refreshToken: string): Promise<Renewal> {
  try {
    const { status, data } = await sendRequest<{ access_token?: string; refresh_token?: string } | null>({
      method: 'post',
      baseURL: settings.authApiBase,
      url: '/v1/auth/refresh',
      data: { refresh_token: refreshToken },
      headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
      timeout: refreshTimeoutMs,
    })
    if (!data?.access_token || !data.refresh_token) return status
    return { access: data.access_token, refresh: data.refresh_token }
  } catch (error) {
    const status = statusOf(error)
    return status && [400, 401, 403, 500].includes(status) ? status : 'network_error'
  }
}

/** They need no token, though some services tell only those who are signed in whether a nickname is free. */
const openQuestions = [
  { url: '/v1/auth/nickname-available', params: { nickname: 'parlivo' } },
  { url: '/v1/auth/callcheck/0/status' },
]

/** A refusal is an answer, too, but not the same one: whoever answers in the service's place gives it to everything. */
async function isServiceWell(refusal: number): Promise<boolean> {
  for (const question of openQuestions) {
    const { status, data } = await sendRequest<{ available?: boolean } | null>({
      ...question,
      baseURL: settings.authApiBase,
      timeout: refreshTimeoutMs,
    }).catch((error) => ({ status: statusOf(error) ?? 500, data: null }))
    if (status >= 500) return false
    if (status !== refusal || data?.available !== undefined) return true
  }
  return false
}

export async function refreshTokens(): Promise<RefreshResult> {
  const holds = holdSession()
  const sent = await getRefreshToken()
  if (!sent) return { status: 'no_refresh' }
  // It works once: of two windows, the slower one would be refused before the faster one has stored the new pair.
  return inTurnWithWindows('parlivo-token-refresh', () => renew(sent, holds))
}

async function renew(sent: string, holds: () => boolean): Promise<RefreshResult> {
  const isStillStored = async () => (await getRefreshToken()) === sent
  const ask = async () => holds() && (await isStillStored()) && (await askForTokens(sent))
  let renewal = await ask()
  // Only a service that is well otherwise is believed, and only the second time: whoever is signed out loses everything.
  if (typeof renewal === 'number') renewal = (await isServiceWell(renewal)) ? await ask() : 'network_error'

  // Signed out meanwhile. These tokens are nobody's now, and what is stored is the next user's.
  if (!holds()) return { status: 'network_error' }
  if (!renewal || !(await isStillStored())) {
    // Another tab was faster, and a refusal means only that. Or it signed out.
    const accessToken = await getAccessToken()
    return accessToken ? { status: 'success', accessToken } : { status: 'no_refresh' }
  }
  if (renewal === 'network_error') return { status: renewal }
  if (typeof renewal === 'number') return { status: 'auth_failed' }
  await storeTokens(renewal.access, renewal.refresh)
  return { status: 'success', accessToken: renewal.access }
}

const refreshOnce = shareRunning(refreshTokens)

/** Joins the refresh under way, if there is one. A user never joins the refresh of the one before. */
export const refreshTokensOnce = (): Promise<RefreshResult> => refreshOnce(getSessionGeneration())

/**
 * What each of our clients does, once for every request, when the server answers 401. It takes the generation that held
 * when the request began (`getSessionGeneration()`) and the access token that the request carried. It answers
 * - a token: send the request again with it; that answer is final;
 * - null: the 401 stands. If the session could not be kept, the user has been signed out.
 * It throws StaleSessionError when the request's session has ended: sent again, it would go out as the next user's.
 */
export async function recoverFromUnauthorized(
  generation: number,
  sentToken: string | null,
): Promise<string | null> {
  const stored = await getAccessToken()
  if (isStaleGeneration(generation)) throw new StaleSessionError()
  if (stored && stored !== sentToken) return stored // renewed while the request was under way

  const result = await refreshTokensOnce()
  if (isTerminalRefreshFailure(result)) {
    // A sign-out under way may be waiting for this very request.
    if (!runningSignOut()) await clearAuthState()
    return null
  }
  if (isStaleGeneration(generation)) throw new StaleSessionError()
  return result.status === 'success' ? result.accessToken : null
}

/** When a token runs out, in milliseconds since the epoch; null when it does not say. */
export function decodeJwtExpiryMs(token: string): number | null {
  try {
    const payload = token.split('.')[1]!.replace(/-/g, '+').replace(/_/g, '/')
    const { exp } = JSON.parse(atob(payload)) as { exp?: unknown }
    return typeof exp === 'number' ? exp * 1000 : null
  } catch {
    return null
  }
}

async function isAccessTokenFresh(): Promise<boolean> {
  const token = await getAccessToken()
  const expiry = token && decodeJwtExpiryMs(token)
  return !!expiry && expiry > Date.now() + freshnessMarginMs
}

/** Renews the access token when it is about to run out; answers whether there is a usable one. */
export async function ensureFreshAccessToken(): Promise<boolean> {
  if (!(await getRefreshToken())) return (await getAccessToken()) !== null
  if (await isAccessTokenFresh()) return true
  const result = await refreshTokensOnce()
  if (isTerminalRefreshFailure(result)) await clearAuthState()
  return result.status === 'success'
}

/** The launch waits a moment for a new token; one that comes later, or is refused later, still counts. */
export async function refreshTokensOnLaunch(): Promise<void> {
  if (!(await getRefreshToken())) return
  await waitAtMost(launchWaitMs, ensureFreshAccessToken())
}

/** Renews the token on every return to the app. Answers how to stop. */
export const installTokenAutoRefresh = (): (() => void) => onLookAgain(() => void ensureFreshAccessToken())
