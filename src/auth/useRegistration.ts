// What somebody has typed into the registration, and whether it will do. It outlives the view: going back to look at
// another way in loses nothing.
import { computed, shallowReactive } from 'vue'
import { RequestError } from '@/core/errors'
import { authApi, type AuthTokens } from '@/core/session/authApi'
import { nicknameFault } from './useProfileSetup'

const checkDelayMs = 500

const statusOf = (error: unknown) => (error instanceof RequestError ? error.response?.status : undefined)

const empty = {
  nickname: '',
  password: '',
  confirmation: '',
  /** What the service says about the nickname. */
  availability: null as 'available' | 'taken' | null,
  checking: false,
  submitting: false,
  failure: null as 'validation' | 'other' | null,
}

export function useRegistration() {
  const state = shallowReactive({ ...empty })
  let timer: ReturnType<typeof setTimeout> | undefined
  let latestCheck = 0

  const fault = computed(() => nicknameFault(state.nickname.trim()))
  const mismatch = computed(() => state.confirmation !== '' && state.confirmation !== state.password)
  const canSubmit = computed(
    () =>
      !state.submitting &&
      !state.checking &&
      state.availability !== 'taken' &&
      state.nickname.trim().length > 0 &&
      state.password.trim().length >= 6 &&
      state.password === state.confirmation,
  )

  function forgetCheck(): void {
    clearTimeout(timer)
    latestCheck += 1 // an answer on its way is about another nickname
    Object.assign(state, { availability: null, checking: false })
  }

  /** To be called at each change of the nickname. */
  function checkNickname(): void {
    forgetCheck()
    const nickname = state.nickname.trim()
    if (nicknameFault(nickname)) return // it may be free, and yet nobody can have it
    const mine = latestCheck
    timer = setTimeout(async () => {
      state.checking = true
      const available = await authApi.isNicknameAvailable(nickname).catch(() => null)
      if (mine !== latestCheck) return
      state.availability = available === null ? null : available ? 'available' : 'taken'
      state.checking = false
    }, checkDelayMs)
  }

  /** The last account asked for. Its answer may have been lost on the way, and the account exists. */
  let asked = ''

  async function createAccount(): Promise<AuthTokens> {
    const nickname = state.nickname.trim()
    const { password } = state
    const account = JSON.stringify([nickname, password])
    const again = account === asked
    asked = account
    try {
      return await authApi.registerAccount(nickname, password)
    } catch (error) {
      if (statusOf(error) === 409 && again) return authApi.loginWithPassword(nickname, password)
      if (statusOf(error)) asked = ''
      throw error
    }
  }

  /** Runs `signIn` with the new account's tokens and keeps what went wrong. */
  async function submit(signIn: (createAccount: () => Promise<AuthTokens>) => Promise<void>): Promise<void> {
    if (!canSubmit.value) return
    clearTimeout(timer) // once the account exists, its own nickname would count as taken
    Object.assign(state, { submitting: true, failure: null })
    try {
      await signIn(async () => ({ ...(await createAccount()), profile_required: true }))
    } catch (error) {
      if (statusOf(error) === 409) state.availability = 'taken'
      else state.failure = statusOf(error) === 400 ? 'validation' : 'other'
    }
    state.submitting = false
  }

  function reset(): void {
    forgetCheck()
    Object.assign(state, empty)
  }

  return { state, fault, mismatch, canSubmit, checkNickname, submit, reset }
}
