import { expect, it } from 'vitest'
import { GroupPermission, groupRoleCan, type GroupRole } from './groupPermissions'

const { Administrator, AddMembers, ClearHistory, KickMembers, ManageRoles } = GroupPermission

it.each<[GroupRole, number, number, boolean]>([
  ['owner', 0, ManageRoles, true],
  ['admin', Administrator, ManageRoles, true],
  ['admin', KickMembers, KickMembers, true],
  ['admin', KickMembers, KickMembers | ClearHistory, false],
  ['admin', 0, AddMembers, true],
  ['member', Administrator | KickMembers, KickMembers, false],
  ['member', 0, AddMembers, true],
])('a group with the %s of %i: may they %i? %s', (role, permissions, needed, may) => {
  expect(groupRoleCan(role, permissions, needed)).toBe(may)
})
