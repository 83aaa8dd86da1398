/*
 * Runs the contacts API against a fake service that gives a set reply and records what was asked.
 * It covers how replies and failures become results, and how an id is put into a path.
 */
import { expect, it } from 'vitest'
import { fakeService, type Reply } from '@/core/session/fakeService'
import { listContactBook, removeContact, resolveContactInvite, sendFriendRequest } from './contactsApi'

const ok = (body: unknown): Reply => ({ status: 200, body })

// Each row is a label, the reply and the result. The number 17 becomes the string "17", and
// without an action the result falls back to open_dm; the id 0 counts as nobody. 418 has no entry
// in the error table, so it ends as unavailable, as does a missing answer.
it.each<[string, Reply, unknown]>([
  ['a number', ok({ data: { userId: 17 } }), { ok: true, userId: '17', nextAction: 'open_dm' }],
  [
    'an action',
    ok({ data: { user_id: 'u1', next_action: 'add_contact' } }),
    { ok: true, userId: 'u1', nextAction: 'add_contact' },
  ],
  ['nobody', ok({ data: { user_id: 0 } }), { ok: false, errorCode: 'invalid' }],
  ['an empty id', ok({ data: { user_id: '' } }), { ok: false, errorCode: 'invalid' }],
  ['no data', ok({}), { ok: false, errorCode: 'invalid' }],
  ['422', { status: 422 }, { ok: false, errorCode: 'invalid' }],
  ['403', { status: 403 }, { ok: false, errorCode: 'blocked' }],
  ['410', { status: 410 }, { ok: false, errorCode: 'expired' }],
  ['418', { status: 418 }, { ok: false, errorCode: 'unavailable' }],
  ['no answer', null, { ok: false, errorCode: 'unavailable' }],
])('reads the answer to an invite code: %s', async (_, reply, result) => {
  const asked = fakeService(() => reply)
  expect(await resolveContactInvite({ rawCode: 'ABC' })).toEqual(result)
  // toEqual ignores undefined fields, so the unset qr_payload does not matter here.
  expect(asked[0]?.body).toEqual({ raw_code: 'ABC' })
})

it('survives answers that are not what was agreed, and lets no id choose the path', async () => {
  // The data is no list and the status no text, so the book is empty and the status falls back to
  // pending.
  const asked = fakeService(() => ok({ data: 'soon', status: 7 }))
  expect(await listContactBook()).toEqual([])
  expect(await sendFriendRequest('u1')).toEqual({ status: 'pending' })
  await removeContact('a/b')
  expect(asked.at(-1)?.call).toBe('DELETE /v1/users/contacts/a%2Fb')
  // Percent-encoding leaves dots as they are, so this id cannot be escaped like the slash above
  // and has to be refused.
  await expect(removeContact('..')).rejects.toThrow()
})
