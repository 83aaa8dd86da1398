// Signing in, signing up and adding a key with the device's own passkeys.
import { onScopeDispose, shallowRef } from 'vue'
import { RequestError } from '@/core/errors'
import { deviceName } from '@/core/platform/device'
import type { AuthTokens } from '@/core/session/authApi'
import { signInWith } from '@/core/session/useAuth'
import {
  beginPasskeyEnrollment,
  beginPasskeyLogin,
  beginPasskeyRegistration,
  completePasskeyEnrollment,
  completePasskeyLogin,
  completePasskeyRegistration,
  decodeCreationOptions,
  decodeRequestOptions,
  serializeAssertion,
  serializeAttestation,
} from './passkeyApi'

export interface PasskeyError {
  code:
    | 'network_error'
    | 'passkey_not_found'
    | 'server_error'
    | 'insecure_context'
    | 'user_cancelled'
    | 'generic'
    | 'unsupported'
  message: string
}

export function classifyPasskeyError(failure: unknown): PasskeyError {
  const error: Partial<Error> & { code?: unknown } = failure instanceof Error ? failure : {}
  const { name = '', message = String(failure), code } = error
  if (failure instanceof RequestError) {
    if (!failure.response) return { code: 'network_error', message }
    const unknownKey = [401, 404].includes(failure.response.status)
    return unknownKey
      ? { code: 'passkey_not_found', message: 'No passkey registered' }
      : { code: 'server_error', message }
  }
  if (code === 'NO_CREDENTIAL') return { code: 'passkey_not_found', message } // an Android phone without keys
  if (name === 'SecurityError' || message.includes('insecure')) return { code: 'insecure_context', message }
  // The phones' bridge tells what happened in the message, browsers in the name.
  const cancelled = /AbortError|NotAllowedError|cancelled/
  return { code: cancelled.test(name) || cancelled.test(message) ? 'user_cancelled' : 'generic', message }
}

/** Each of the three operations fails with the `PasskeyError` that `error` then holds. */
export function usePasskey() {
  const supported = Boolean(navigator.credentials)
  const loading = shallowRef(false)
  const error = shallowRef<PasskeyError | null>(null)

  // Leaving the screen closes the device's prompt: a browser shows no second one while the first is open.
  const left = new AbortController()
  onScopeDispose(() => left.abort())

  async function run(name: string, steps: () => Promise<void>): Promise<void> {
    if (!supported) {
      error.value = { code: 'unsupported', message: 'WebAuthn not supported in this browser' }
      throw error.value
    }
    loading.value = true
    error.value = null
    try {
      await steps()
    } catch (failure) {
      if (!left.signal.aborted) console.error(`[passkey] ${name} failed:`, failure)
      error.value = classifyPasskeyError(failure)
      throw error.value
    } finally {
      loading.value = false
    }
  }

  async function create(options: Parameters<typeof decodeCreationOptions>[0]) {
    const publicKey = decodeCreationOptions(options)
    const credential = await navigator.credentials.create({ publicKey, signal: left.signal })
    if (!credential) throw new Error('User cancelled passkey creation')
    return serializeAttestation(credential as PublicKeyCredential)
  }

  async function accept(tokens: AuthTokens): Promise<void> {
    left.signal.throwIfAborted() // whoever went back to choose another way in is not signed in by this one
    await signInWith(tokens)
  }

  return {
    supported,
    loading,
    error,

    /** Adds a passkey to the account that is signed in. */
    enrollPasskey: () =>
      run('enrollPasskey', async () => {
        const name = deviceName()
        const { options } = await beginPasskeyEnrollment()
        const credential = await create(options)
        await completePasskeyEnrollment((await name) || 'Passkey', credential)
      }),

    /** Creates an account that a new passkey opens, and signs in. */
    registerSelf: () =>
      run('registerSelf', async () => {
        const name = deviceName()
        const { session_id: session, options } = await beginPasskeyRegistration()
        const credential = await create(options)
        await accept(await completePasskeyRegistration(session, credential, await name))
      }),

    loginWithPasskey: () =>
      run('loginWithPasskey', async () => {
        const { session_id: session, options } = await beginPasskeyLogin()
        const publicKey = decodeRequestOptions(options)
        const credential = await navigator.credentials.get({ publicKey, signal: left.signal })
        if (!credential) throw new Error('User cancelled authentication')
        await accept(
          await completePasskeyLogin(session, serializeAssertion(credential as PublicKeyCredential)),
        )
      }),
  }
}
