/*
 * Checks that the stored profile comes back only to the user who wrote it, and that unreadable
 * storage counts as none; each test starts with empty storage and "anna" signed in.
 */
import { beforeEach, expect, it } from 'vitest'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { readCachedOwnProfile, writeCachedOwnProfile } from './profileCache'

const anna = {
  firstName: 'Anna',
  lastName: 'Berg',
  nickname: 'anna',
  avatarMediaId: 'm1',
  avatarUrl: 'blob:picture',
  steam: { link: null },
  savedAt: 5,
}

async function signInAgain(userId: string) {
  endUserSession()
  await resetUserData()
  beginUserSession(userId)
}

beforeEach(async () => {
  localStorage.clear()
  await signInAgain('anna')
})

it('shows a profile to its owner at the next sign-in, and to nobody else', async () => {
  writeCachedOwnProfile(anna)
  expect(readCachedOwnProfile()).toEqual(anna)

  await signInAgain('ben')
  expect(readCachedOwnProfile()).toBeNull()

  await signInAgain('anna')
  // The picture's address was only in memory, which the sign-ins emptied, so the stored copy
  // answers with null there.
  expect(readCachedOwnProfile()).toEqual({ ...anna, avatarUrl: null })
})

it('reads what it cannot use as no profile', async () => {
  writeCachedOwnProfile(anna)
  // Without this reset the copy in memory would answer, and the broken text would never be read.
  await resetUserData()
  localStorage.setItem('parlivo-profile-cache-v1', '{broken')
  expect(readCachedOwnProfile()).toBeNull()
})
