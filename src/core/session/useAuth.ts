// Who is signed in, as the whole client sees it.
import { shallowReadonly, shallowRef } from 'vue'
import { essential } from '@/core/errors'
import { authApi, type AuthTokens, type AuthUser, type AuthUserChanges } from './authApi'
import { holdSession } from './generation'
import { clearAuthState } from './signOut'
import {
  getAccessToken,
  getStoredProfileCompleted,
  removeStoredUserId,
  setStoredProfileCompleted,
  setStoredUserId,
  storeTokens,
} from './tokenStore'

export interface SessionUser {
  id: string
  /** Empty until the own record has been loaded. */
  name: string
  inviteCode?: string
  avatar_media_id?: string | null
  /** An address for a picture uploaded just now; set by the settings screen. */
  avatar_url?: string
}

export const currentUser = shallowRef<SessionUser | null>(null)
export const isAuthenticated = shallowRef(false)
/** The whole own record as the service last confirmed it; null until then. */
export const ownAccount = shallowRef<AuthUser | null>(null)

let profileCompleted: boolean | null = null

/** Also for the next launch, which may have no network to ask. */
export function setAuthProfileCompletedKnown(completed: boolean): void {
  profileCompleted = completed
  void setStoredProfileCompleted(completed)
}

export async function checkTokenStatic(): Promise<boolean> {
  isAuthenticated.value = Boolean(await getAccessToken())
  return isAuthenticated.value
}

/** "unknown" holds nobody back: the answer comes with the own record. */
export async function getAuthProfileCompletionState(): Promise<'unknown' | 'complete' | 'incomplete'> {
  if (!(await getAccessToken())) return 'unknown'
  profileCompleted ??= await getStoredProfileCompleted()
  return profileCompleted === null ? 'unknown' : profileCompleted ? 'complete' : 'incomplete'
}

function toSessionUser(user: AuthUser): SessionUser {
  const name = [user.first_name, user.last_name].filter(Boolean).join(' ').trim()
  return {
    id: user.id,
    name: name || user.nickname || user.phone || '',
    inviteCode: user.invite_code?.trim() || undefined,
    avatar_media_id: user.avatar_media_id,
  }
}

/** Questions after the own record are numbered: an answer older than what is known changes nothing. */
let lastQuestion = 0
let knownSince = 0

function keepRecord(record: AuthUser): void {
  ownAccount.value = record
  currentUser.value = toSessionUser(record)
}

/** Loads the own record, or fails as the request does; null for a user who has left meanwhile. */
export async function loadOwnAccount(): Promise<SessionUser | null> {
  const holds = holdSession()
  const question = ++lastQuestion
  const record = await authApi.getMe()
  if (!holds()) return null
  if (question > knownSince) {
    knownSince = question
    keepRecord(record)
  }
  setAuthProfileCompletedKnown(record.profile_completed === true)
  isAuthenticated.value = true
  await setStoredUserId(record.id)
  return holds() ? toSessionUser(record) : null
}

/** The same, with null on any failure. */
export const fetchCurrentUser = (): Promise<SessionUser | null> => loadOwnAccount().catch(() => null)

/** What the service has just agreed to shows everywhere at once, before the record is loaded again. */
export function acceptOwnChanges(changes: Partial<AuthUser>): void {
  if (!ownAccount.value) return
  knownSince = lastQuestion
  keepRecord({ ...ownAccount.value, ...changes })
}

/** Changes the own record, or fails as the request does. */
export async function updateOwnAccount(changes: AuthUserChanges): Promise<void> {
  await authApi.updateMe(changes)
  acceptOwnChanges(changes)
  void fetchCurrentUser()
}

/**
 * Every sign-in and registration ends here. Nothing of an earlier user stays beside the new tokens, and answers still
 * on their way to somebody else are dropped: take `holdSession()` anew afterwards.
 */
export async function signInWith(tokens: AuthTokens): Promise<void> {
  essential(tokens.access_token)
  await clearAuthState()
  isAuthenticated.value = true
  const changes = [removeStoredUserId(), storeTokens(tokens.access_token, tokens.refresh_token)]
  if (typeof tokens.profile_required === 'boolean') setAuthProfileCompletedKnown(!tokens.profile_required)
  await Promise.all(changes)
}

/** The part of a sign-out that concerns this file. */
export function forgetUser(): void {
  profileCompleted = null
  isAuthenticated.value = false
  currentUser.value = null
  ownAccount.value = null
}

export const useAuth = () => ({
  currentUser: shallowReadonly(currentUser),
  isAuthenticated: shallowReadonly(isAuthenticated),
  fetchCurrentUser,
  logout: () => clearAuthState({ forceRedirect: true }),
})
