// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { openTestDatabase } from '@/data/sqlite/memory'
import { useFriendRequest } from './useFriendRequest'

vi.mock('@/data/realtime/tryAgain')

it('offers to add nobody before the service has said that they are no friend', async () => {
  // A new Pinia plays a restart: the store begins empty, while the database keeps its rows.
  const starts = () => {
    setActivePinia(createPinia())
    return usePeerProfilesStore()
  }
  const database = await openTestDatabase()
  const body = { data: [{ id: 'ben', name: 'Ben', is_friend: true }] }
  fakeService(() => ({ status: 200, body }))
  await starts().ensure(['ben'])
  // The profile may reach the database after `ensure` is done, and a restart before that would
  // find nothing.
  await vi.waitFor(async () =>
    expect((await database.query('SELECT * FROM user_profiles')).values).toHaveLength(1),
  )

  // From here the service gives no answer, so Ben can only come from the database.
  fakeService(() => null)
  const people = starts()
  await people.ensure(['ben'])
  const { state } = useFriendRequest(() => people.getProfile('ben'))
  expect(state.value).toBe('friend')

  // Changes the very object that the fake service returns next.
  body.data[0]!.is_friend = false
  fakeService(() => ({ status: 200, body }))
  await people.ensure(['ben'])
  // The watcher that sets `state` runs a tick after the profile has changed.
  await nextTick()
  expect(state.value).toBe('none')
})
