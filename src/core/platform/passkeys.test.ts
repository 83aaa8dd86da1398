/*
 * Puts the bridge over a fake plugin and calls it through navigator.credentials, following the
 * bytes to text on the way in and back to bytes on the way out.
 */
import { expect, it, vi } from 'vitest'
import { installPasskeyBridge } from './passkeys'

const native = vi.hoisted(() => ({ createPasskey: vi.fn(), authenticate: vi.fn() }))
vi.mock('./device', () => ({ isPhone: () => true, platform: () => 'ios' }))
vi.mock('@capacitor/core', () => ({ registerPlugin: () => native }))

const bytes = (...values: number[]) => Uint8Array.from(values)

it('the standard interface reaches the authenticator of the phone, which speaks base64url', async () => {
  installPasskeyBridge()
  // Bytes 251 and 255 are "+/8=" in base64, hence "-_8" here; the single byte 1 is "AQ".
  native.authenticate.mockResolvedValueOnce({ id: '-_8', rawId: '-_8', response: { signature: 'AQ' } })
  const publicKey = {
    challenge: bytes(251, 255),
    allowCredentials: [{ type: 'public-key', id: bytes(1).buffer, transports: ['internal'] }],
  }
  const credential = await navigator.credentials.get({ publicKey } as CredentialRequestOptions)
  expect(native.authenticate).toHaveBeenCalledWith({
    publicKey: { challenge: '-_8', allowCredentials: [{ type: 'public-key', id: 'AQ' }] },
  })
  expect(credential).toEqual({
    id: '-_8',
    type: 'public-key',
    rawId: bytes(251, 255).buffer,
    response: { signature: bytes(1).buffer },
  })

  // The plugin's code decides the name of the error: CANCELLED turns into the NotAllowedError that
  // the standard interface gives.
  native.createPasskey.mockRejectedValueOnce(Object.assign(new Error('Dismissed'), { code: 'CANCELLED' }))
  await expect(navigator.credentials.create({})).rejects.toMatchObject({ name: 'NotAllowedError' })
})
