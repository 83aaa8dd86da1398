/*
 * Checks which question comes before a passkey is deleted; an empty phone counts as none, and a
 * password outweighs a missing phone.
 */
import { expect, it } from 'vitest'
import { askBeforeDeleting } from './lastPasskey'

it.each([
  [1, null, false, 'blocking'],
  [1, '', false, 'blocking'],
  [1, '+79990000101', false, 'warn-nopass'],
  [1, null, true, 'confirm'],
  [1, '+79990000101', true, 'confirm'],
  [2, null, false, 'confirm'],
])('%i passkeys, phone %s, password %s: %s', (passkeys, phone, hasPassword, question) => {
  expect(askBeforeDeleting(passkeys, phone, hasPassword)).toBe(question)
})
