// Signing in by calling a number: start a check, ask after it until the service has seen the call, take the tokens.
import { shallowReadonly, shallowRef } from 'vue'
import { shareRunning } from '@/core/async'
import { RequestError } from '@/core/errors'
import { readWindow, writeWindow } from '@/core/localStore'
import { authApi, type AuthTokens } from './authApi'
import { clearAuthState } from './signOut'
import { signInWith } from './useAuth'

export type PhoneAuthStatus = 'calling' | 'confirmed' | 'account-not-found' | 'expired' | 'error'

export interface PhoneAuthState {
  phone: string
  checkId: string
  /** The number to call, as the service writes it. */
  callNumber: string
  startedAt: number
  status: PhoneAuthStatus
  /** The tokens are stored; nothing more is asked. */
  verifyComplete: boolean
  isNewUser?: boolean
  profileRequired?: boolean
}

const keptKey = 'parlivo-call-check'
const callReceived = 401
const statusOf = (code: number): PhoneAuthStatus =>
  code === 100 || code === 400 ? 'calling' : code === 402 ? 'expired' : 'error'

// One check at a time, whoever asks. Answers about an earlier one change nothing.
const phoneAuth = shallowRef<PhoneAuthState | null>(null)
let latest = 0

const statusNow = (): PhoneAuthStatus => phoneAuth.value?.status ?? 'error'
const isWaitingFor = (checkId: string) =>
  phoneAuth.value?.checkId === checkId && !phoneAuth.value.verifyComplete

function change(checkId: string, changes: Partial<PhoneAuthState>): PhoneAuthStatus {
  if (phoneAuth.value && isWaitingFor(checkId)) phoneAuth.value = { ...phoneAuth.value, ...changes }
  return statusNow()
}

async function initCall(phone: string): Promise<PhoneAuthState> {
  const mine = ++latest
  const check = await authApi.initCallcheck(phone)
  const state: PhoneAuthState = {
    phone,
    checkId: check.check_id,
    callNumber: check.call_phone_pretty,
    startedAt: Date.now(),
    status: 'calling',
    verifyComplete: false,
  }
  if (mine === latest) {
    phoneAuth.value = state
    writeWindow(keptKey, state) // until `reset` or the sign-in
  }
  return state
}

/** Phones drop a page that is left for the call. The one that is loaded in its place waits for the same call. */
function resumeCall(phone: string): PhoneAuthState | null {
  const kept = readWindow(keptKey) as PhoneAuthState | null
  return kept?.phone === phone ? (phoneAuth.value = kept) : null
}

async function accept(checkId: string, tokens: AuthTokens): Promise<PhoneAuthStatus> {
  if (!isWaitingFor(checkId)) return statusNow()
  await signInWith(tokens)
  if (!isWaitingFor(checkId)) {
    // Turned away while the tokens were being stored: nobody would start their session.
    await clearAuthState()
    return statusNow()
  }
  const { is_new_user: isNewUser, profile_required: profileRequired } = tokens
  return change(checkId, {
    status: 'confirmed',
    verifyComplete: true,
    isNewUser,
    profileRequired: profileRequired === true,
  })
}

// Polls may overlap; the check can be verified only once.
const askAfter = shareRunning(async (checkId: string): Promise<PhoneAuthStatus> => {
  try {
    const code = await authApi.getCallcheckStatus(checkId)
    if (code !== callReceived) return change(checkId, { status: statusOf(code) })
    return await accept(checkId, await authApi.verifyCallcheck(checkId))
  } catch (error) {
    return hasNoAccount(error) ? change(checkId, { status: 'account-not-found' }) : statusNow()
  }
})

function hasNoAccount(error: unknown): boolean {
  if (!(error instanceof RequestError) || error.response?.status !== 404) return false
  return (error.response.data as { code?: unknown } | null)?.code === 'phone_account_not_found'
}

/** Never fails: while the service cannot be reached, the last known status stands. */
async function checkStatus(): Promise<PhoneAuthStatus> {
  const check = phoneAuth.value
  if (!check) return 'error'
  return check.verifyComplete ? check.status : askAfter(check.checkId)
}

/** The user wants a new account for the number. */
async function confirmCreate(): Promise<PhoneAuthStatus> {
  const checkId = phoneAuth.value?.checkId
  if (!checkId) return 'error'
  try {
    return await accept(checkId, await authApi.verifyCallcheck(checkId, true))
  } catch {
    return change(checkId, { status: 'error' })
  }
}

function reset(): void {
  latest += 1
  phoneAuth.value = null
  writeWindow(keptKey, null)
}

export const usePhoneAuth = () => ({
  phoneAuth: shallowReadonly(phoneAuth),
  initCall,
  resumeCall,
  checkStatus,
  confirmCreate,
  reset,
})
