// Signing in on a computer: it shows a code, and somebody who is signed in on a phone confirms it.
import { randomUUID } from 'node:crypto'
import encodeQR from 'qr'
import { Answer, open, Refusal, signedIn, text } from './router'
import { records } from './world'

/** Who has confirmed, by the token in the code; null while the computer waits. */
const computersIn = records(() => new Map<string, string | null>())

export const desktopRoutes = [
  signedIn('POST /v1/auth/desktop/confirm', ({ world, me, body }) => {
    const token = text(body.token)
    if (computersIn(world).get(token) !== null) throw new Refusal(404, 'desktop_login_expired')
    computersIn(world).set(token, me.nickname)
  }),
  // Plays the computer: a page with the code, which tells who has signed in there.
  open('GET /test/desktop', ({ world, query }) => {
    const token = query.get('token') ?? randomUUID()
    const computers = computersIn(world)
    if (!computers.has(token)) computers.set(token, null)
    const nickname = computers.get(token)
    const code = encodeQR(`parlivo://desktop-login?token=${token}`, 'svg')
    const content = nickname
      ? `<p>${nickname} is signed in here.</p>`
      : `<meta http-equiv="refresh" content="2;url=?token=${token}"><div style="width: 20rem">${code}</div>`
    return new Answer(200, Buffer.from(`<!doctype html><title>A computer</title>${content}`), {
      'Content-Type': 'text/html; charset=utf-8',
    })
  }),
]
