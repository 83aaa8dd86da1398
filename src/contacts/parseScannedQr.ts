export type ScannedQr =
  | { kind: 'cancelled' }
  | { kind: 'desktop_login'; token: string }
  | { kind: 'invite_code'; code: string }
  | { kind: 'user_id'; userId: string }
  | { kind: 'raw'; value: string }

/** What a code means to this app: its links in every form that was ever written into one. */
export function parseScannedQr(text: string): ScannedQr {
  const raw: ScannedQr = { kind: 'raw', value: text }
  try {
    return readLink(new URL(text)) ?? raw
  } catch {
    return raw // no link, or one that breaks off within a character
  }
}

function readLink({ host, pathname, searchParams }: URL): ScannedQr | null {
  const token = searchParams.get('token')?.trim()
  if (token && (host === 'desktop-login' || pathname.includes('desktop-login')))
    return { kind: 'desktop_login', token }
  const code = searchParams.get('code')
  if (code) return { kind: 'invite_code', code: decodeURIComponent(code).trim() }
  const invited = /\/(?:social|messenger)\/invite\/([^/]+)/.exec(pathname)?.[1] ?? searchParams.get('user_id')
  return invited ? { kind: 'user_id', userId: invited } : null
}
