/*
 * Runs the set-up form against a fake service: load the account's record, type into the profile,
 * save, then compare the last request in the log with what should have been sent. The cases turn
 * on whose values win, those typed, those in the record or the defaults, and on which refusals the
 * form can recover from.
 */
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { fakeService, type Reply } from '@/core/session/fakeService'
import { signInWith } from '@/core/session/useAuth'
import { useProfileSetup } from './useProfileSetup'

/**
 * What a new account sends in any case. The visibility of name, phone and avatar is added only
 * when there is such a thing to show.
 */
const always = {
  nickname: 'kasia',
  profile_visibility: 'friends',
  nickname_visibility: 'everyone',
  dm_visibility: 'everyone',
  call_visibility: 'everyone',
}

// Each row holds the service's record, what is typed over it, and what is sent beyond `always`.
// Typed text is trimmed, and a first name of two spaces counts as empty, so it is left out.
it.each([
  [{}, {}, {}],
  [{ phone: '+375290000199' }, {}, { phone_visibility: 'friends' }],
  [{ avatar_media_id: 'm1' }, {}, { avatar_media_id: 'm1', avatar_visibility: 'friends' }],
  [
    { first_name: 'Kasia' },
    { lastName: ' Nowak ' },
    { first_name: 'Kasia', last_name: 'Nowak', name_visibility: 'everyone' },
  ],
  [{}, { email: ' k@example.com ', firstName: '  ' }, { email: 'k@example.com' }],
  [{ profile_visibility: 'everyone' }, {}, {}], // nobody has chosen what a new account comes with
])('an account with %j, %j typed, saves %j', async (record, typed, extra) => {
  const log = fakeService(() => ({ status: 200, body: { id: 'kasia', ...record } }))
  const { profile, load, save } = useProfileSetup()
  await load()
  Object.assign(profile, { nickname: ' kasia ', ...typed })
  await save(async () => {})
  expect(log.at(-1)!.call).toBe('PATCH /v1/users/me')
  expect(log.at(-1)!.body).toEqual({ ...always, ...extra })
})

it('undoes nothing for somebody past the set-up, who has changed the account since the last look', async () => {
  const privacy = { profile_visibility: 'everyone', nickname_visibility: 'friends', dm_visibility: 'nobody' }
  const record = { id: 'kasia', nickname: 'kasia', first_name: 'Kasia', profile_completed: true, ...privacy }
  const log = fakeService(() => ({ status: 200, body: record }))
  await useProfileSetup().load()
  // Gives the watcher its turn, which would keep a draft for somebody new. Here none may be kept,
  // or the second form would bring back the old values.
  await nextTick()
  const changes = { first_name: 'Kaśka', nickname_visibility: 'nobody' }
  // The fake service answers with this same object, so the next load sees the changes.
  Object.assign(record, changes)
  const { load, save } = useProfileSetup()
  await load()
  await save(async () => {})
  // The record lacks some visibilities, which therefore stay undefined; `toEqual` treats them as
  // absent.
  expect(log.at(-1)!.body).toEqual({ nickname: 'kasia', ...privacy, ...changes })
})

it.each([
  ['somebody new the usual choices', true, always],
  ['somebody past the set-up their own', false, { nickname: 'kasia' }],
])('leaves %s when the record is not here in time', async (_, isNew, body) => {
  // The record never comes, while saving works.
  const log = fakeService(({ call }) =>
    call.startsWith('GET') ? new Promise<never>(() => {}) : { status: 200 },
  )
  await signInWith({ access_token: 'access', refresh_token: 'refresh', profile_required: isNew })
  const { profile, load, save } = useProfileSetup()
  void load()
  // `load` sets the defaults for somebody new before it asks for the record, so waiting for a
  // request lets it get that far. It is not awaited itself, since it cannot end.
  await vi.waitFor(() => expect(log).not.toEqual([]))
  profile.nickname = 'kasia'
  await save(async () => {})
  expect(log.at(-1)!.body).toEqual(body)
})

it('keeps what was typed before the record came', async () => {
  fakeService(() => ({ status: 200, body: { id: 'kasia', nickname: 'old', first_name: 'Old' } }))
  const { profile, load } = useProfileSetup()
  const loading = load()
  profile.nickname = 'new'
  await loading
  // Loading fills only empty fields: the typed nickname stays, the untouched first name comes from
  // the record.
  expect(profile).toMatchObject({ nickname: 'new', firstName: 'Old' })
})

// Characters are checked before length: the two Cyrillic letters are invalid, not short, while
// "ab" is short of the minimum of 3. Outer spaces do not count.
it.each<[string, string | null]>([
  ['', null],
  ['ан', 'auth.setup.errors.nicknameInvalid'],
  ['a b', 'auth.setup.errors.nicknameInvalid'],
  ['ab', 'auth.setup.errors.nicknameShort'],
  [' a-b_1 ', null],
])('the nickname "%s" gives %s', (nickname, fault) => {
  const { profile, checkNickname, isNicknameValid } = useProfileSetup()
  profile.nickname = nickname
  checkNickname()
  expect(profile.nicknameError).toBe(fault)
  // An empty nickname shows no fault, yet is not valid either.
  expect(isNicknameValid.value).toBe(nickname !== '' && !fault)
})

it.each([400, 409, 422])('asks for another address when only that is refused, with %i', async (status) => {
  // Refuses whatever carries an e-mail address and takes the rest, so the retry without it tells
  // `save` what was wrong.
  const log = fakeService(({ body }) => ({ status: 'email' in (body as object) ? status : 200 }))
  const { profile, save } = useProfileSetup()
  Object.assign(profile, { nickname: 'kasia', email: 'kasia@', step: 4 })
  await save(async () => expect.unreachable())
  expect(profile).toMatchObject({ step: 3, isEmailRefused: true, nicknameError: null })
  // Whoever goes on without another one is not held back again.
  const enter = vi.fn(async () => {})
  await save(enter)
  // Three requests: with the address, without it, and the second save, which leaves the refused
  // address out from the start.
  expect([enter.mock.calls.length, log.length]).toEqual([1, 3])
})

// No address is typed, so there is no retry and the first refusal decides. A reply of null carries
// no status and counts as a failed save.
it.each<[Reply, string]>([
  [{ status: 409 }, 'nicknameTaken'],
  [{ status: 422 }, 'nicknameTaken'],
  [{ status: 400 }, 'nicknameInvalid'],
  [{ status: 500 }, 'saveFailed'],
  [null, 'saveFailed'],
])('says what is wrong after %j', async (reply, fault) => {
  fakeService(() => reply)
  const { profile, save } = useProfileSetup()
  await save(async () => expect.unreachable())
  // `saving` must be off again, or `save` would return at once on the next try.
  expect(profile).toMatchObject({ nicknameError: `auth.setup.errors.${fault}`, saving: false })
})
