/*
 * Runs the privacy settings against a fake service that keeps one account record in memory, and
 * compares what a row shows with what was sent. Before each test the user's data and session are
 * dropped, and the account, the scripted replies and the log start afresh. A test sets `get` or
 * `patch` to choose how the service answers, then reads the PATCH bodies out of the log.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { fakeService, held, type Asked, type Reply } from '@/core/session/fakeService'
import { forgetUser } from '@/core/session/useAuth'
import { resetUserData } from '@/core/userDataReset'
import { applyPrivacySettingsChangedOnDevice } from '@/runtime/privacyCache'
import { useDmAccessPrefs } from './useDmAccessPrefs'
import { usePrivacySettings } from './usePrivacySettings'

vi.mock('@/runtime/privacyCache')

let account: Record<string, unknown>
let get: Reply | undefined
let patch: Reply | Promise<Reply> | undefined
let log: Asked[]
const sent = () => log.filter(({ call }) => call.startsWith('PATCH')).map(({ body }) => body)

beforeEach(async () => {
  await resetUserData()
  forgetUser()
  // `choose` calls `.catch` on what this returns, so the mock has to give a promise; a bare one
  // would return undefined. The reset also drops the rejection that one test sets.
  vi.mocked(applyPrivacySettingsChangedOnDevice).mockReset().mockResolvedValue()
  // 'strangers' is no visibility that the settings accept, and the call has no entry at all. Both
  // rows therefore fall back to their defaults, 'friends' and 'everyone'.
  account = {
    id: 'anna',
    phone_visibility: 'nobody',
    cover_visibility: 'strangers',
    dm_visibility: 'friends',
  }
  get = patch = undefined
  log = fakeService(async ({ call, body }) => {
    // Null is a reply of its own here, so only undefined stands for the ordinary answer.
    if (call.startsWith('GET')) return get === undefined ? { status: 200, body: account } : get
    // `patch` may be a promise that is still held, which keeps the request open until the test
    // answers it. The account changes only when there is no refusal.
    const refusal = await patch
    if (refusal === undefined) account = { ...account, ...(body as object) }
    return refusal === undefined ? { status: 200 } : refusal
  })
})

it("shows the account's choices, and defaults only for what it does not say", async () => {
  const { valueOf, load } = usePrivacySettings()
  await load()
  expect([valueOf('phone'), valueOf('cover'), valueOf('call')]).toEqual(['nobody', 'friends', 'everyone'])
  expect(sent()).toEqual([])
})

it('passes nothing off as the choice of an account that could not be read; any choice is sent', async () => {
  get = null
  const { valueOf, load, choose, isLoading } = usePrivacySettings()
  await load()
  expect([valueOf('phone'), valueOf('dm'), isLoading.value]).toEqual([null, null, false])
  get = undefined
  await choose('phone', 'friends')
  expect(sent()).toEqual([{ phone_visibility: 'friends' }])
  // `choose` has dropped its pending value by now, so this one comes from the account itself.
  await vi.waitFor(() => expect(valueOf('phone')).toBe('friends'))
})

it('shows a choice at once and takes it back when it is refused', async () => {
  const { valueOf, load, choose, isSaving } = usePrivacySettings()
  await load()
  const answer = held<Reply>()
  patch = answer.promise
  const saved = choose('phone', 'everyone')
  expect([valueOf('phone'), isSaving.value]).toEqual(['everyone', true])
  // Returns at once because a choice is already under way. It is not queued either: the log ends
  // with the phone's change alone.
  await choose('call', 'nobody') // one at a time
  answer.give({ status: 500 })
  await expect(saved).rejects.toThrow()
  // The account never took the refused value, so dropping the pending choice is enough to show
  // 'nobody' again.
  expect([valueOf('phone'), isSaving.value]).toEqual(['nobody', false])
  expect(sent()).toEqual([{ phone_visibility: 'everyone' }])
})

it('keeps a choice that the service took though this device could not refresh its names', async () => {
  vi.mocked(applyPrivacySettingsChangedOnDevice).mockRejectedValue(new Error('offline'))
  const { valueOf, load, choose } = usePrivacySettings()
  await load()
  await choose('phone', 'everyone')
  expect(valueOf('phone')).toBe('everyone')
})

// Each row gives the account's value, the device's, the one that holds and the changes sent.
// 'strangers' counts like no value, so the device's 'friends' goes to the account.
it.each([
  ['friends', 'nobody', 'friends', []],
  [undefined, 'nobody', 'nobody', [{ dm_visibility: 'nobody' }]],
  ['strangers', 'friends', 'friends', [{ dm_visibility: 'friends' }]],
] as const)(
  'direct messages: with %s in the account and %s on the device, %s holds',
  async (inAccount, onDevice, holds, changes) => {
    const { dmAccessMode, setDmAccessMode } = useDmAccessPrefs()
    setDmAccessMode(onDevice)
    account.dm_visibility = inAccount
    const { valueOf, load } = usePrivacySettings()
    await load()
    expect([valueOf('dm'), dmAccessMode.value]).toEqual([holds, holds])
    expect(sent()).toEqual(changes)
    await resetUserData()
    expect(dmAccessMode.value).toBe('everyone')
  },
)
