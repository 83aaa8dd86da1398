// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { fakeService } from '@/core/session/fakeService'
import type { DatabaseConnection } from '../sqlite/binding'
import { openTestDatabase } from '../sqlite/memory'
import { usePresenceStore } from './presence'

let database: DatabaseConnection
let presence: ReturnType<typeof usePresenceStore>
/**
 * A new pinia gives a store with an empty map, while the rows in `database` stay. So whatever `of`
 * finds after this came through `loadFromCache`.
 */
const restart = () => {
  setActivePinia(createPinia())
  presence = usePresenceStore()
  return presence.loadFromCache()
}
const of = (userId: string) => presence.byUserId.get(userId)
const rows = async () => (await database.query('SELECT user_id, is_online FROM user_presence')).values

beforeEach(async () => {
  database = await openTestDatabase()
  // Without fake timers this mocks only the date. `setTimeout` and `vi.waitFor` go on in real
  // time, which the tests below need.
  vi.setSystemTime('2026-03-01T10:00:00Z')
  await restart()
})

it('remembers when somebody was there, and takes nobody for online after a restart', async () => {
  presence.setOnline('ben')
  presence.setOffline('eve', ' 2026-02-01T09:00:00Z ')
  // The store saves in a microtask and does not wait for the write, so the rows turn up some time
  // after the calls.
  await vi.waitFor(async () => expect(await rows()).toHaveLength(2))
  // Four days pass so that the time expected for ben can only be that of his row. He was online
  // and had no `last_seen_at`, so the query falls back to `updated_at`.
  vi.setSystemTime('2026-03-05T10:00:00Z')
  await restart()
  expect(of('ben')).toEqual({ isOnline: false, lastSeenAt: '2026-03-01T10:00:00.000Z' })
  expect(of('eve')).toEqual({ isOnline: false, lastSeenAt: '2026-02-01T09:00:00Z' })
})

it('writes a whole list of members at once, and nothing that is known already', async () => {
  const write = vi.spyOn(database, 'runBatch')
  // The first change queues the save and the other 299 only join the set of unsaved ids, as no
  // microtask runs within the loop.
  for (let member = 0; member < 300; member++) presence.mergeFromServer(`u${member}`, true, null)
  await vi.waitFor(async () => expect(await rows()).toHaveLength(300))
  presence.setOnline('u1')
  presence.mergeFromServer('u2', true, null)
  // A timer fires after all queued microtasks, so a second save would have been counted by then.
  await new Promise((resolve) => setTimeout(resolve))
  expect(write).toHaveBeenCalledOnce()
})

it('takes no older word of the device for who was found online meanwhile', async () => {
  presence.setOffline('ben', '2026-02-01T09:00:00Z')
  await vi.waitFor(async () => expect(await rows()).toHaveLength(1))
  // Not `restart()`, since that would load the cache first. Here the answer must be in the map
  // before the rows are read: `loadFromCache` passes over ids that it finds there.
  setActivePinia(createPinia())
  presence = usePresenceStore()
  presence.mergeFromServer('ben', true, null)
  await presence.loadFromCache()
  expect(presence.isUserOnline('ben')).toBe(true)
})

it('asks the service about those who are online here and not in an answer', async () => {
  for (const userId of ['ben', 'eve', 'tom']) presence.setOnline(userId)
  const asked = fakeService(() => ({
    status: 200,
    body: {
      data: [
        { user_id: 'ben', is_online: false, last_seen_at: january },
        { user_id: 'eve', is_online: true },
      ],
    },
  }))
  // An offline answer about somebody online changes nothing yet. Both doubts are gathered until
  // the microtask and go out as one request, without tom.
  presence.mergeFromServer('ben', false, null)
  presence.mergeFromServer('eve', false, january)
  await vi.waitFor(() => expect(of('ben')).toEqual({ isOnline: false, lastSeenAt: january }))
  expect(of('eve')?.isOnline).toBe(true)
  expect(asked.map(({ body }) => body)).toEqual([{ user_ids: ['ben', 'eve'] }])
})

/**
 * Declared above `it.each`, which reads both times while the file is still loading. The tests
 * further up read them only when they run.
 */
const january = '2026-01-01T10:00:00Z'
const february = '2026-02-01T10:00:00Z'
it.each([
  ['nobody knows', undefined, january, january],
  ['who was seen earlier', january, february, february],
  ['who was seen later', february, january, february],
  ['who was seen, with no time', january, 'soon', january],
  ['who is online', 'online', january, null],
])('takes from a request about somebody %s only what is newer', (_, before, answer, expected) => {
  if (before === 'online') presence.setOnline('ben')
  else if (before) presence.setOffline('ben', before)
  // For somebody online this only notes a doubt. The check below runs before any microtask, so it
  // still sees the null that `setOnline` stored.
  presence.mergeFromServer('ben', false, answer)
  expect(of('ben')?.lastSeenAt).toBe(expected)
})

it('asks after a drop who is still there, and who has come', async () => {
  for (const userId of ['ben', 'eve', 'tom']) presence.setOnline(userId)
  const asked = fakeService(() => ({
    status: 200,
    body: {
      data: [
        { user_id: 'ben', is_online: true },
        { user_id: 'eve', is_online: false, last_seen_at: january },
        { user_id: 'ida', is_online: true },
        { user_id: 'kim', is_online: false, last_seen_at: january },
      ],
    },
  }))
  await presence.recheckOnline(['ben', 'ida', 'kim'])
  // Those online here come first, then the others; ben is in both lists and is asked about once.
  expect(asked[0]?.body).toEqual({ user_ids: ['ben', 'eve', 'tom', 'ida', 'kim'] })
  expect(of('ben')?.isOnline).toBe(true)
  expect(of('eve')).toEqual({ isOnline: false, lastSeenAt: january })
  // The answer leaves tom out, and `recheckOnline` takes that for having left.
  expect(of('tom')?.isOnline).toBe(false)
  expect(of('ida')?.isOnline).toBe(true)
  expect(of('kim')).toEqual({ isOnline: false, lastSeenAt: january })

  // With no records to read, `ask` gives an empty set and not null, so everybody who was online
  // here is set offline.
  fakeService(() => null)
  await presence.recheckOnline()
  expect(presence.isUserOnline('ben')).toBe(false)
})
