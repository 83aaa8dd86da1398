// A phone's web view has no passkeys of its own. This gives it the standard interface (`navigator.credentials`) on top of
// the device's authenticator, so that signing in is written once. The native side is the package
// capacitor-passkey-plugin; it speaks base64url where the standard has bytes.
import { registerPlugin } from '@capacitor/core'
import { bytesOf } from './base64'
import { isPhone, platform } from './device'

interface NativeCredential {
  id: string
  rawId: string
  response: Record<string, string | null | undefined>
}

interface NativePasskeys {
  createPasskey: (options: { publicKey: unknown }) => Promise<NativeCredential>
  authenticate: (options: { publicKey: unknown }) => Promise<NativeCredential>
}

const native = registerPlugin<NativePasskeys>('PasskeyPlugin')

function toText(bytes: Uint8Array): string {
  const text = btoa(String.fromCharCode(...bytes))
  return text.replace(/\+/g, '-').replace(/\//g, '_').replace(/=+$/, '')
}

const toBytes = (text: string): ArrayBuffer => bytesOf(text.replace(/-/g, '+').replace(/_/g, '/')).buffer

/** The same record with text in place of bytes. */
function encode(value: unknown): unknown {
  if (value instanceof ArrayBuffer) return toText(new Uint8Array(value))
  if (ArrayBuffer.isView(value))
    return toText(new Uint8Array(value.buffer, value.byteOffset, value.byteLength))
  if (Array.isArray(value)) return value.map(encode)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value)
      .filter(([key]) => key !== 'transports' || platform() !== 'ios') // it refuses all when one is "internal"
      .map(([key, field]) => [key, encode(field)]),
  )
}

async function ask(call: NativePasskeys['authenticate'], publicKey: unknown) {
  try {
    const { id, rawId, response } = await call({ publicKey: encode(publicKey) })
    const fields = Object.entries(response).map(([name, text]) => [name, text ? toBytes(text) : null])
    return { id, rawId: toBytes(rawId), type: 'public-key', response: Object.fromEntries(fields) }
  } catch (error) {
    const { code, message } = error as { code?: string; message?: string }
    throw code === 'CANCELLED' || code === 'TIMEOUT' ? new DOMException(message, 'NotAllowedError') : error
  }
}

export function installPasskeyBridge(): void {
  if (!isPhone()) return
  const credentials = {
    create: ({ publicKey }: CredentialCreationOptions) => ask(native.createPasskey, publicKey),
    get: ({ publicKey }: CredentialRequestOptions) => ask(native.authenticate, publicKey),
  }
  Object.defineProperty(navigator, 'credentials', { value: credentials, configurable: true })
}
