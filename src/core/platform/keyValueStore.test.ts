/*
 * Runs the token store and the real key-value store against a fake phone: a Map in place of the
 * device's storage, a count of reads and a switch that makes reads fail. The cases share that
 * state and depend on their order, as the first leaves remembered answers behind which the second
 * has to drop.
 */
import { expect, it, vi } from 'vitest'
import {
  clearAllAuthKeys,
  getAccessToken,
  getStoredUserId,
  setStoredUserId,
  storeTokens,
} from '../session/tokenStore'

const device = vi.hoisted(() => ({ values: new Map([['auth_token', 'old']]), reads: 0, broken: false }))
vi.mock('./device', () => ({ isPhone: () => true }))
vi.mock('@capacitor/preferences', () => ({
  Preferences: {
    get: async ({ key }: { key: string }) => {
      if (device.broken) throw new Error('locked')
      device.reads += 1
      return { value: device.values.get(key) ?? null }
    },
    set: async ({ key, value }: { key: string; value: string }) => void device.values.set(key, value),
    remove: async ({ key }: { key: string }) => void device.values.delete(key),
  },
}))

it('a phone is asked once for each value, and told every change', async () => {
  expect([await getAccessToken(), await getAccessToken(), device.reads]).toEqual(['old', 'old', 1])
  await storeTokens('new', 'refresh')
  // Still one read: a write replaces the remembered value too, so the new token comes without
  // asking the device again.
  expect([await getAccessToken(), device.values.get('auth_token'), device.reads]).toEqual(['new', 'new', 1])

  // A sign-out and a late refresh: whoever comes last has the last word on both sides.
  await Promise.all([storeTokens('late', 'late'), clearAllAuthKeys()])
  expect([await getAccessToken(), device.values.size]).toEqual([null, 0])
})

it('a store that cannot be read holds nobody, and "undefined" is nobody either', async () => {
  await setStoredUserId('undefined')
  expect(await getStoredUserId()).toBeNull()
  // Forgets the loaded modules, so the import below starts with nothing remembered. Otherwise the
  // null left by the sign-out would answer, and the failing read would never be tried.
  vi.resetModules()
  device.broken = true
  const afterRestart = await import('../session/tokenStore')
  expect(await afterRestart.getAccessToken()).toBeNull()
})
