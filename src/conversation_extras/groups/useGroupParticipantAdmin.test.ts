/*
 * Checks the rules for single members and the composable that applies them, with the requests of
 * the repository mocked. The members and rights of group 7 are held in maps of the groupMembers
 * module, not in Pinia, so a fresh Pinia does not empty them. Whatever one test has loaded is
 * still there in the next, and the test that expects unknown rights at its start has to run before
 * those that load some.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { currentUser } from '@/core/session/useAuth'
import { defaultGroupAdminPermissions, GroupPermission, type GroupRole } from '@/data/groupPermissions'
import { ChatApiError } from '@/data/chatTransport'
import {
  fetchAdminPermissions,
  fetchParticipants,
  setParticipantRole,
} from '@/messages/repository/conversations'
import { participantActions, useGroupParticipantAdmin } from './useGroupParticipantAdmin'

// A change of role is refused with 403 unless a test says otherwise, which sends `act` through
// `lookAfter` into another load. Saved permissions come back as they were sent.
vi.mock('@/messages/repository/conversations', () => ({
  fetchAdminPermissions: vi.fn(),
  updateAdminPermissions: vi.fn((_id, permissions) => Promise.resolve(permissions)),
  fetchParticipants: vi.fn(() => Promise.resolve([])),
  setParticipantRole: vi.fn(() => Promise.reject(new ChatApiError(403, 'forbidden', ''))),
}))

const members = [
  { id: 'me', role: 'member' },
  { id: 'owner', role: 'owner' },
  { id: 'admin', role: 'admin' },
  { id: 'member', role: 'member' },
] as const

it.each<[GroupRole, number, Record<string, string[]>]>([
  ['member', 127, {}],
  ['admin', defaultGroupAdminPermissions, { member: ['remove'] }],
  ['admin', GroupPermission.ManageRoles, { admin: ['removeAdmin'], member: ['makeAdmin'] }],
  ['admin', GroupPermission.Administrator, { admin: ['removeAdmin'], member: ['makeAdmin', 'remove'] }],
  ['owner', 0, { admin: ['removeAdmin'], member: ['makeAdmin', 'remove'] }],
])('%s with rights %i', (role, permissions, expected) => {
  const actions = members.map((member) => [
    member.id,
    participantActions({ id: 'me', role }, permissions, member),
  ])
  expect(Object.fromEntries(actions.filter(([, list]) => list!.length))).toEqual(expected)
})

it('shows the rights of admins alike on every screen, whatever an earlier request answers', async () => {
  setActivePinia(createPinia())
  const [info, settings] = ['info', 'settings'].map((place) => useGroupParticipantAdmin(() => 7, place))
  let answer = (_permissions: number) => {}
  // The promise hands its resolve function to `answer` at once, so the test decides when the first
  // request is answered.
  vi.mocked(fetchAdminPermissions).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const loading = info!.load()
  expect(info!.permissions.value).toBeNull()
  // Saving registers a newer request for the same group while the load still waits. The default
  // rights answered afterwards are therefore dropped, and `info` shows ManageRoles although it was
  // `settings` that saved.
  await settings!.savePermissions(GroupPermission.ManageRoles)
  answer(defaultGroupAdminPermissions)
  await loading
  expect(info!.permissions.value).toBe(GroupPermission.ManageRoles)
})

it('offers no longer what is refused: somebody has taken the right away', async () => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  currentUser.value = { id: 'me', name: '' }
  vi.mocked(fetchParticipants).mockResolvedValue(
    members.map((one) => ({ ...one, role: one.id === 'me' ? 'admin' : one.role })),
  )
  const admin = useGroupParticipantAdmin(() => 7, 'settings')
  const ben = { ...members[3], name: 'Ben', isOnline: false }
  vi.mocked(fetchAdminPermissions).mockResolvedValueOnce(GroupPermission.ManageRoles)
  await admin.load()
  expect(admin.actionsFor(ben)).toEqual(['makeAdmin'])
  // Used up by the load that follows the refusal: with rights of 0 an admin has nothing left to
  // offer for Ben.
  vi.mocked(fetchAdminPermissions).mockResolvedValueOnce(0)
  await admin.act(ben, 'makeAdmin')
  expect(admin.actionsFor(ben)).toEqual([])
})

it('asks whether to remove somebody while another change hangs', () => {
  setActivePinia(createPinia())
  const admin = useGroupParticipantAdmin(() => 7, 'settings')
  const [ben, grace] = ['ben', 'grace'].map((id) => ({
    id,
    name: id,
    role: 'member' as const,
    isOnline: false,
  }))
  // Never settles, so it holds the queue of changes and a removal confirmed later cannot start its
  // request.
  vi.mocked(setParticipantRole).mockReturnValueOnce(new Promise(() => {}))
  void admin.act(ben!, 'makeAdmin')
  void admin.act(grace!, 'remove')
  // Choosing 'remove' only puts the question. The member counts as being removed from the
  // confirmation on, and at once, even while the request waits for its turn.
  expect(admin.isRemoving.value).toBe(false)
  void admin.confirmRemoval()
  expect(admin.isRemoving.value).toBe(true)
})
