import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { defaultGroupAdminPermissions, GroupPermission, type GroupRole } from '@/data/groupPermissions'
import { fetchAdminPermissions } from '@/messages/repository/conversations'
import { participantActions, useGroupParticipantAdmin } from './useGroupParticipantAdmin'

vi.mock('@/messages/repository/conversations', () => ({
  fetchAdminPermissions: vi.fn(),
  updateAdminPermissions: vi.fn((_id, permissions) => Promise.resolve(permissions)),
  fetchParticipants: () => Promise.resolve([]),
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
  vi.mocked(fetchAdminPermissions).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const loading = info!.load()
  expect(info!.permissions.value).toBeNull()
  await settings!.savePermissions(GroupPermission.ManageRoles)
  answer(defaultGroupAdminPermissions)
  await loading
  expect(info!.permissions.value).toBe(GroupPermission.ManageRoles)
})
