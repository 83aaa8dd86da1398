// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { effect } from 'vue'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { fakeService, held, type Asked, type Reply } from '@/core/session/fakeService'
import { resetUserData } from '@/core/userDataReset'
import {
  fetchPeerProfile,
  fetchPerson,
  peerProfileFromWire,
  profileDisplayName,
  setContactAlias,
  usePeerProfilesStore,
} from './peerProfiles'
import type { DatabaseConnection } from './sqlite/binding'
import { tryAgainWhileConnected } from './realtime/tryAgain'
import { openTestDatabase } from './sqlite/memory'

// The retry helper becomes a spy, so nothing is tried again by itself. One test below takes the
// callback it was given and calls it by hand.
vi.mock('./realtime/tryAgain', () => ({ tryAgainWhileConnected: vi.fn() }))

describe('a person of the service', () => {
  // The last column is what profileDisplayName returns. Null means no usable name was sent, and
  // the profile then carries the placeholder User with nameHidden set.
  it.each([
    [{ name: ' Anna ' }, 'Anna', 'Anna'],
    [{ first_name: 'Anna', last_name: ' ' }, 'Anna', 'Anna'],
    [{ nickname: 'anna' }, '@anna', '@anna'],
    [{ name: 5 }, 'User', null],
  ])('with %j is called %s', (fields, name, shown) => {
    // Here the person is wrapped in data and has a numeric id, which becomes text; the access test
    // below passes the bare object. Both forms have to work.
    const profile = peerProfileFromWire({ data: { id: 7, ...fields } })
    expect(profile).toMatchObject({ id: '7', name, nameHidden: shown === null })
    expect(profileDisplayName(profile)).toBe(shown)
    // The user's own alias wins in every row, even where the name is hidden.
    expect(profileDisplayName({ ...profile!, localAlias: ' Sis ' })).toBe('Sis')
  })

  // Being oneself or a friend opens a restricted profile, but an explicit profile_accessible of
  // false outweighs visibility for everyone.
  it.each([
    [{}, true],
    [{ profile_visibility: 'nobody' }, false],
    [{ profile_visibility: 'nobody', is_self: true }, true],
    [{ profile_visibility: 'friends', is_friend: true }, true],
    [{ profile_visibility: 'everyone', profile_accessible: false }, false],
  ])('with %j has a profile to open: %s', (fields, accessible) => {
    expect(peerProfileFromWire({ id: 'a', ...fields })?.profileAccessible).toBe(accessible)
  })
})

it('asks about one person, whatever their id looks like', async () => {
  const asked = fakeService(({ call }) =>
    call.endsWith('aliases')
      ? {
          status: 200,
          body: {
            aliases: [
              { user_id: 'a/b', alias: ' Sis ' },
              { user_id: 'ben', alias: 'B' },
            ],
          },
        }
      : { status: 200, body: {} },
  )
  expect(await fetchPeerProfile('a/b')).toMatchObject({
    name: 'User',
    localAlias: 'Sis',
    profileAccessible: true,
  })
  // A blank alias means removing it, hence the DELETE among the calls below.
  await setContactAlias('a/b', ' ')
  await expect(setContactAlias('..', 'x')).rejects.toThrow('Not an id')
  await expect(fetchPeerProfile('.')).rejects.toThrow('Not an id')
  // The slash travels as %2F, so it stays inside one path segment. The two refused ids left no
  // request at all.
  expect(asked.map(({ call }) => call)).toEqual([
    'GET /v1/users/a%2Fb/profile',
    'GET /v1/chat/contacts/aliases',
    'DELETE /v1/chat/contacts/aliases/a%2Fb',
  ])
})

it('knows somebody whose page is closed from the list, as long as they are there', async () => {
  // Answers 403 for the profile page and the alias for Ben; every other call gets the given people
  // as the list.
  const closed = (data: object[]) =>
    fakeService(({ call }) => {
      if (call.endsWith('/ben/profile')) return { status: 403 }
      if (call.endsWith('aliases'))
        return { status: 200, body: { aliases: [{ user_id: 'ben', alias: 'B' }] } }
      return { status: 200, body: { data } }
    })
  closed([{ id: 'ben', first_name: 'Ben' }])
  expect(await fetchPerson('ben')).toMatchObject({ name: 'Ben', localAlias: 'B', profileAccessible: false })
  // With nobody in the list, the 403 of the profile page is the error that comes out.
  closed([])
  await expect(fetchPerson('ben')).rejects.toMatchObject({ response: { status: 403 } })
})

describe('the store of people', () => {
  let database: DatabaseConnection
  let people: ReturnType<typeof usePeerProfilesStore>
  let asked: Asked[]
  const idsIn = ({ body }: Asked) => (body as { user_ids: string[] }).user_ids
  // Leaves out people it does not know but still answers 200, which is how the store learns that
  // somebody has no name to show.
  const knows =
    (...names: string[]) =>
    (request: Asked): Reply => ({
      status: 200,
      body: { data: idsIn(request).flatMap((id) => (names.includes(id) ? { id, name: `${id}!` } : [])) },
    })
  const cached = async () =>
    (await database.query('SELECT user_id FROM user_profiles')).values.map((row) => row.user_id)

  // The reset comes first so that nothing of the previous test's user remains, and the new Pinia
  // must be active before the store is taken from it.
  beforeEach(async () => {
    await resetUserData()
    database = await openTestDatabase()
    setActivePinia(createPinia())
    people = usePeerProfilesStore()
    asked = fakeService(knows('anna', 'ben', 'eve'))
  })

  it('asks once for everybody who is wanted in the same moment, and never again for who was answered', async () => {
    await Promise.all([people.ensure(['anna', '', 'gone']), people.ensure(['ben', 'anna'])])
    await people.ensure(['gone', 'ben', 'eve'])
    // The first two calls share one request, with anna once and the empty id left out. The missing
    // person counts as answered, so the second request holds only eve.
    expect(asked.map(idsIn)).toEqual([['anna', 'gone', 'ben'], ['eve']])
    expect(people.nameFor('anna')).toBe('anna!')
    expect(people.nameFor('gone')).toBeNull()
  })

  it('shows who it knew at the last start while nobody answers, and asks again later', async () => {
    await people.ensure(['anna'])
    // Polls the table, because the row may be written after ensure has resolved.
    await vi.waitFor(async () => expect(await cached()).toEqual(['anna']))
    // A new Pinia over the same database plays the next start of the app: memory is empty, the
    // cached row is still there.
    setActivePinia(createPinia())
    people = usePeerProfilesStore()
    asked = fakeService(() => null)
    const { query } = database
    // Delays reading the cache, so the name must appear even if the silent service is done first.
    database.query = async (...question) => {
      await new Promise((resolve) => setTimeout(resolve, 20)) // the phone is busy with its start
      return query(...question)
    }
    await people.ensure(['anna'])
    expect(people.nameFor('anna')).toBe('anna!')
    await people.ensure(['anna'])
    // One request for each ensure: a name from the cache does not count as an answer.
    expect(asked).toHaveLength(2)
  })

  it('calls nobody nameless whose name is on its way, also while the service is ill', async () => {
    const shown = () => ['anna', 'gone', ''].map((id) => people.nameOr(id, 'Member'))
    asked = fakeService(() => ({ status: 500 }))
    await people.ensure(['anna', 'gone'])
    // The ellipsis means still unknown, while the empty id gets the fallback at once, as there is
    // nobody to ask about.
    expect(shown()).toEqual(['…', '…', 'Member'])
    asked = fakeService(knows('anna'))
    // Runs the callback last handed to the retry helper, as if the time for another try had come.
    vi.mocked(tryAgainWhileConnected).mock.lastCall![0]()
    await vi.waitFor(() => expect(shown()).toEqual(['anna!', 'Member', 'Member']))
  })

  it('redraws only who has changed', async () => {
    await people.ensure(['anna', 'ben'])
    const draws = vi.fn(() => people.nameFor('anna'))
    effect(() => void draws())
    people.setName('ben', 'Benny')
    // The effect draws once when it is created, so a single call here means that Ben's change did
    // not touch it.
    expect(draws).toHaveBeenCalledOnce()
    people.setName('anna', 'Annie')
    expect(draws).toHaveLastReturnedWith('Annie')
  })

  it('does not bring back a name that was hidden while the answer was under way', async () => {
    const answer = held<Reply>()
    asked = fakeService(() => answer.promise)
    people.setName('anna', 'Anna')
    const loading = people.ensure(['anna'])
    // The first request must be out before the service is swapped, otherwise the new one would
    // answer it.
    await vi.waitFor(() => expect(asked).toHaveLength(1))
    asked = fakeService((request) => ({ status: 200, body: { data: [{ id: idsIn(request)[0] }] } }))
    const renewing = people.invalidateUserIds(['anna'])
    // The old name goes at once, before the renewed answer has arrived.
    expect(people.nameFor('anna')).toBeNull()
    await renewing
    // The older request answers last, still with the name, and must not overwrite the newer result
    // or reach the cache.
    answer.give({ status: 200, body: { data: [{ id: 'anna', name: 'Anna' }] } })
    await loading
    expect(people.getProfile('anna')).toMatchObject({ name: 'User', nameHidden: true })
    expect(await cached()).toEqual([])
  })

  it('shows the name and the picture of last time until the new ones are here', async () => {
    await people.ensure(['anna'])
    const answer = held<Reply>()
    asked = fakeService(() => answer.promise)
    const renewing = people.renew('anna')
    await vi.waitFor(() => expect(asked).toHaveLength(1))
    // Unlike invalidateUserIds, renew keeps the old name on show while the answer is held back.
    expect(people.nameFor('anna')).toBe('anna!')
    answer.give({ status: 200, body: { data: [{ id: 'anna', name: 'Annie' }] } })
    await renewing
    expect(people.nameFor('anna')).toBe('Annie')
  })

  it('asks again for people whose names may have changed while they were on their way', async () => {
    const loading = people.ensure(['anna'])
    // Without ids this concerns everybody, including the person whose first request is still open.
    await people.invalidateUserIds()
    await loading
    expect(people.nameOr('anna', 'Member')).toBe('anna!')
  })

  it('signs a picture when it is drawn, not when the name arrives', async () => {
    asked = fakeService(({ call }) =>
      call.endsWith('/sign')
        ? { status: 200, body: { access_url: 'address', expires_at: Date.now() + 3_600_000 } }
        : { status: 200, body: { data: [{ id: 'anna', avatar_media_id: 'face' }] } },
    )
    await people.ensure(['anna'])
    expect(asked).toHaveLength(1)
    // The first call finds no address yet and sets off the signing; a later call returns it.
    expect(people.getUrl('anna')).toBeNull()
    await vi.waitFor(() => expect(people.getUrl('anna')).toBe('address'))
  })

  it('forgets everybody for the next user', async () => {
    await people.ensure(['anna'])
    await resetUserData()
    expect(people.getProfile('anna')).toBeNull()
  })
})
