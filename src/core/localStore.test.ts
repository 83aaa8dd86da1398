/*
 * Follows one user through signing in and out, and checks which keys survive in storage and which
 * writes are still accepted afterwards.
 */
import { expect, it } from 'vitest'
import { forgetUserStorage, writeLocal } from './localStore'
import { beginUserSession, endUserSession } from './session/generation'

it('keeps for the next user what serves the device, and for its own what nobody else has', () => {
  const kept = { theme_mode: 'dark', 'parlivo-polls-v1/anna/db': '{}' }
  beginUserSession('anna')
  for (const [key, value] of Object.entries({ ...kept, 'something-new': 'of anna' })) writeLocal(key, value)
  sessionStorage.setItem('draft', 'of anna')
  expect(localStorage).toHaveLength(3)

  // With no user id left, the late write of 'something-new' below is dropped, while 'locale' still
  // gets through.
  endUserSession()
  forgetUserStorage()
  writeLocal('something-new', 'that took its time')
  writeLocal('locale', 'be')
  expect([{ ...localStorage }, sessionStorage.length]).toEqual([{ ...kept, locale: 'be' }, 0])
})
