/*
 * Pins down the passkey steps that need no authenticator: bytes to text and back, the server's
 * options turned into the form with real bytes, and failures sorted into codes. Inputs are
 * literals, so each case stands by itself.
 */
import { expect, it } from 'vitest'
import { RequestError } from '@/core/errors'
import { base64UrlDecode, base64UrlEncode } from './base64url'
import { decodeCreationOptions, decodeRequestOptions } from './passkeyApi'
import { classifyPasskeyError } from './usePasskey'

it.each([
  [[], ''],
  [[255], '_w'],
  [[255, 239], '_-8'],
  [[255, 239, 190], '_---'],
  [[0, 16, 131, 16], 'ABCDEA'],
])('bytes %j travel as "%s"', (bytes, text) => {
  expect(base64UrlEncode(new Uint8Array(bytes))).toBe(text)
  // Back again, the length must fit too: "ABCDEA" has 6 characters, and 6 * 3 / 4 rounded down is
  // 4 bytes.
  expect([...base64UrlDecode(text)]).toEqual(bytes)
})

it('reads plain base64 as well', () => {
  // Here `/` and `+` stand for 63 and 62, and the `=` signs are cut off before the length is
  // worked out.
  expect([...base64UrlDecode('/++/8A==')]).toEqual([255, 239, 191, 240])
})

it('takes options bare or wrapped, and refuses them without a challenge', () => {
  const rp = { name: 'Parlivo' }
  const user = { id: 'AAE', name: 'anna', displayName: 'Anna' }
  const options = { challenge: '_w', rp, user, pubKeyCredParams: [], extensions: {} }
  const decoded = decodeCreationOptions(options)
  expect(decoded).toEqual(decodeCreationOptions({ publicKey: options }))
  // "AAE" is 0, 0, 4 in groups of six bits: two whole bytes, 0 and 1, and two spare bits that are
  // dropped.
  expect(decoded).toMatchObject({ challenge: new Uint8Array([255]), user: { id: new Uint8Array([0, 1]) } })
  expect(decoded).not.toHaveProperty('extensions')

  const allowCredentials = [{ id: '_w', type: 'public-key' as const }]
  expect(decodeRequestOptions({ challenge: '_w', allowCredentials }).allowCredentials).toEqual([
    { id: new Uint8Array([255]), type: 'public-key' },
  ])
  // Parsed from text, because the compiler would not accept a number as the challenge in a
  // literal. The message is to list the keys of both the wrapper and the options inside it.
  const broken = JSON.parse('{"publicKey":{"challenge":5,"rpId":"localhost"}}')
  expect(() => decodeRequestOptions(broken)).toThrow(
    'Expected challenge to be a string, got number; raw keys: publicKey, data keys: challenge,rpId',
  )
})

/**
 * Without a status there is no `response` at all, which is how a request that got no answer looks.
 */
const refused = (status?: number) =>
  new RequestError('failed', {
    method: 'POST',
    path: '/v1/auth/passkey/login/complete',
    response: status ? { status, data: null } : undefined,
  })

// The same refusal may come as a DOM exception, as a plain error that has the name only in its
// message, or as a bare string, so its class alone does not decide. "no such thing" makes sure
// that a mere "no" is not taken for a missing passkey.
it.each([
  [refused(), 'network_error'],
  [refused(404), 'passkey_not_found'],
  [refused(401), 'passkey_not_found'],
  [refused(500), 'server_error'],
  [new DOMException('The operation is insecure.', 'SecurityError'), 'insecure_context'],
  [new DOMException('Timed out or not allowed.', 'NotAllowedError'), 'user_cancelled'],
  [new DOMException('Aborted', 'AbortError'), 'user_cancelled'],
  [new Error('androidx: NotAllowedError'), 'user_cancelled'],
  [new Error('User cancelled authentication'), 'user_cancelled'],
  [Object.assign(new Error('No passkey found'), { code: 'NO_CREDENTIAL' }), 'passkey_not_found'],
  [new Error('no such thing'), 'generic'],
  ['cancelled by the bridge', 'user_cancelled'],
])('%s counts as %s', (failure, code) => {
  expect(classifyPasskeyError(failure).code).toBe(code)
})
