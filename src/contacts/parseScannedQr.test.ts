/*
 * Checks what scanned texts are taken to mean, then feeds the links of inviteLink back into the
 * parser so that the two stay in step.
 */
import { expect, it } from 'vitest'
import { inviteLink } from './inviteLink'
import { parseScannedQr } from './parseScannedQr'

// A code wins over a user id in the same link, and an empty token is no login. 50%25 is read as
// 50%, which cannot be decoded again, so the whole text comes back raw.
it.each([
  ['parlivo://join?code=AB%2BCD', { kind: 'invite_code', code: 'AB+CD' }],
  ['https://a.b/invite?code=50%25', { kind: 'raw', value: 'https://a.b/invite?code=50%25' }],
  ['https://a.b/social/invite/42/extra', { kind: 'user_id', userId: '42' }],
  ['parlivo://invite?user_id=7', { kind: 'user_id', userId: '7' }],
  ['parlivo://desktop-login?token=', { kind: 'raw', value: 'parlivo://desktop-login?token=' }],
  ['parlivo://desktop-login?token=t', { kind: 'desktop_login', token: 't' }],
  ['https://a.b/x/desktop-login?token=t', { kind: 'desktop_login', token: 't' }],
  ['https://a.b/?user_id=7&code=C', { kind: 'invite_code', code: 'C' }],
  ['HELLO', { kind: 'raw', value: 'HELLO' }],
])('reads %s', (text, meaning) => {
  expect(parseScannedQr(text)).toEqual(meaning)
})

// An empty base gives links in the app's own scheme, so both forms are read back.
it.each([
  [{ id: '7', inviteCode: 'A+B' }, 'https://a.b/', { kind: 'invite_code', code: 'A+B' }],
  [{ id: '7', inviteCode: 'A+B' }, '', { kind: 'invite_code', code: 'A+B' }],
  [{ id: '7' }, 'https://a.b', { kind: 'user_id', userId: '7' }],
  [{ id: '7' }, '', { kind: 'user_id', userId: '7' }],
])('reads what it wrote for %j on "%s"', (user, base, meaning) => {
  expect(parseScannedQr(inviteLink(user, base))).toEqual(meaning)
})
