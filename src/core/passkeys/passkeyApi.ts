// The auth service's calls about passkeys, and the two forms of what they carry: JSON there, bytes at the browser.
import { removal } from '@/core/errors'
import { pathSegment } from '@/core/pathSegment'
import type { AuthTokens } from '@/core/session/authApi'
import { authHttp } from '@/core/session/http'
import { base64UrlDecode, base64UrlEncode } from './base64url'

export interface PasskeyCredential {
  id: string
  name: string
  device_type: 'platform' | 'cross-platform'
  created_at: string
}

interface CredentialId {
  id: string
  type: 'public-key'
  transports?: AuthenticatorTransport[]
}

interface CreationOptions {
  challenge: string
  rp: PublicKeyCredentialRpEntity
  user?: { id: string; name: string; displayName: string }
  pubKeyCredParams: PublicKeyCredentialParameters[]
  timeout?: number
  authenticatorSelection?: AuthenticatorSelectionCriteria
  attestation?: AttestationConveyancePreference
  excludeCredentials?: CredentialId[]
}

interface RequestOptions {
  challenge: string
  timeout?: number
  rpId?: string
  userVerification?: UserVerificationRequirement
  allowCredentials?: CredentialId[]
}

/** The service sends its options bare or in a wrapper. */
type Sent<Options> = Options | { publicKey: Options }

/**
 * Takes the body out of the HTTP client's answer, so callers never see the envelope. The path
 * joins the address unescaped, which suits the fixed texts passed here; a variable id goes through
 * pathSegment first, as in deletePasskeyCredential.
 */
const post = async <Body>(path: string, data?: unknown): Promise<Body> =>
  (await authHttp.post<Body>(`/v1/auth/passkey/${path}`, data)).data

/**
 * The session_id of this answer has to come back in completePasskeyRegistration. Enrollment
 * carries none in either of its two calls.
 */
export const beginPasskeyRegistration = () =>
  post<{ session_id: string; options: Sent<CreationOptions> }>('register/begin')

export const completePasskeyRegistration = (session: string, response: SerializedAttestation, name = '') =>
  post<AuthTokens>('register/complete', { session_id: session, credential_name: name, response })

export const beginPasskeyEnrollment = () => post<{ options: Sent<CreationOptions> }>('credentials/begin')

export const completePasskeyEnrollment = (name: string, response: SerializedAttestation) =>
  post<void>('credentials/complete', { credential_name: name, response })

/**
 * The first `data` is the HTTP body, the second the service's own field. A null list becomes an
 * empty one, and empty entries are dropped, so callers can read every item's fields.
 */
export const listPasskeyCredentials = async () =>
  (
    await authHttp.get<{ data: PasskeyCredential[] | null }>('/v1/auth/passkey/credentials')
  ).data.data?.filter(Boolean) ?? []

/**
 * For '', '.' and '..' pathSegment throws before a request is made, and the caller sees a rejected
 * promise. An id like "a/b" travels as "a%2Fb" and stays one segment.
 */
export async function deletePasskeyCredential(id: string): Promise<void> {
  await removal(authHttp.delete(`/v1/auth/passkey/credentials/${pathSegment(id)}`))
}

export const beginPasskeyLogin = () =>
  post<{ session_id: string; options: Sent<RequestOptions> }>('login/begin')

export const completePasskeyLogin = (session: string, response: SerializedAssertion) =>
  post<AuthTokens>('login/complete', { session_id: session, response })

/**
 * Both decoders pass through here, so a wrapped and a bare answer look alike afterwards. The
 * challenge is read as unknown because the declared type proves nothing about what arrived. For {
 * publicKey: { rp } } the error names "publicKey" as raw keys and "rp" as data keys: key names
 * only, no values.
 */
function unwrap<Options extends { challenge: string }>(sent: Sent<Options>): Options {
  const options = 'publicKey' in sent ? sent.publicKey : sent
  const { challenge }: { challenge: unknown } = options
  if (typeof challenge === 'string') return options
  const [raw, data] = [sent, options].map((record) => Object.keys(record).join(','))
  throw new Error(
    `Expected challenge to be a string, got ${typeof challenge}; raw keys: ${raw}, data keys: ${data}`,
  )
}

/**
 * Copies the item and swaps its text id for bytes; the other fields, such as type and transports,
 * stay as they are. It serves the user as well as the listed credentials.
 */
const withBytes = <Item extends { id: string }>(item: Item) => ({ ...item, id: base64UrlDecode(item.id) })

/**
 * Only the fields named here reach the browser; a new option from the service has to be added by
 * hand.
 */
export function decodeCreationOptions(sent: Sent<CreationOptions>): PublicKeyCredentialCreationOptions {
  const options = unwrap(sent)
  const { rp, user, pubKeyCredParams, timeout, authenticatorSelection, attestation } = options
  return {
    challenge: base64UrlDecode(options.challenge),
    rp,
    // Without a user the browser itself refuses, with a better message than ours would be.
    user: user && withBytes(user),
    pubKeyCredParams,
    timeout,
    authenticatorSelection,
    attestation,
    ...(options.excludeCredentials && { excludeCredentials: options.excludeCredentials.map(withBytes) }),
  } as PublicKeyCredentialCreationOptions
}

/**
 * Without allowCredentials the spread adds no key at all, while an empty list stays an empty list.
 */
export function decodeRequestOptions(sent: Sent<RequestOptions>): PublicKeyCredentialRequestOptions {
  const options = unwrap(sent)
  const { timeout, rpId, userVerification } = options
  return {
    challenge: base64UrlDecode(options.challenge),
    timeout,
    rpId,
    userVerification,
    ...(options.allowCredentials && { allowCredentials: options.allowCredentials.map(withBytes) }),
  }
}

/**
 * Picks the fields by name because the browser's credential exposes them as getters on its
 * prototype, which an object spread would not copy.
 */
const frame = ({ id, rawId, type }: PublicKeyCredential) => ({ id, rawId: base64UrlEncode(rawId), type })

/**
 * Both types follow from what the serializers return, so a field changed there also changes what
 * the complete calls accept.
 */
export type SerializedAttestation = ReturnType<typeof serializeAttestation>
export type SerializedAssertion = ReturnType<typeof serializeAssertion>

/** A credential that was just created. */
export function serializeAttestation(credential: PublicKeyCredential) {
  const response = credential.response as AuthenticatorAttestationResponse
  return {
    ...frame(credential),
    response: {
      attestationObject: base64UrlEncode(response.attestationObject),
      clientDataJSON: base64UrlEncode(response.clientDataJSON),
      transports: response.getTransports?.() ?? [],
    },
  }
}

/** The proof that the user holds a credential. */
export function serializeAssertion(credential: PublicKeyCredential) {
  // The cast is not checked at run time: only a credential from navigator.credentials.get has
  // these fields. A null userHandle stays null instead of being encoded.
  const response = credential.response as AuthenticatorAssertionResponse
  return {
    ...frame(credential),
    response: {
      authenticatorData: base64UrlEncode(response.authenticatorData),
      clientDataJSON: base64UrlEncode(response.clientDataJSON),
      signature: base64UrlEncode(response.signature),
      userHandle: response.userHandle && base64UrlEncode(response.userHandle),
    },
  }
}
