import { expect, it } from 'vitest'
import { fakeService, type Reply } from '@/core/session/fakeService'
import { useProfileSetup } from './useProfileSetup'

const always = {
  nickname: 'kasia',
  profile_visibility: 'friends',
  nickname_visibility: 'everyone',
  dm_visibility: 'everyone',
  call_visibility: 'everyone',
}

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
])('an account with %j, %j typed, saves %j', async (record, typed, extra) => {
  const log = fakeService(() => ({ status: 200, body: record }))
  const { profile, load, save } = useProfileSetup()
  await load()
  Object.assign(profile, { nickname: ' kasia ', ...typed })
  await save(async () => {})
  expect(log.at(-1)).toMatchObject({ call: 'PATCH /v1/users/me', body: { ...always, ...extra } })
  expect(Object.keys(log.at(-1)!.body as object)).toHaveLength(5 + Object.keys(extra).length)
})

it('keeps what was typed before the record came', async () => {
  fakeService(() => ({ status: 200, body: { nickname: 'old', first_name: 'Old' } }))
  const { profile, load } = useProfileSetup()
  const loading = load()
  profile.nickname = 'new'
  await loading
  expect(profile).toMatchObject({ nickname: 'new', firstName: 'Old' })
})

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
  expect(isNicknameValid.value).toBe(nickname !== '' && !fault)
})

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
  expect(profile).toMatchObject({ nicknameError: `auth.setup.errors.${fault}`, saving: false })
})
