// What the admins of a group may do. One value for each group holds for all its admins.
export const GroupPermission = {
  Administrator: 1,
  ManageRoles: 2,
  KickMembers: 4,
  ManageMessages: 8,
  RenameGroup: 16,
  ClearHistory: 32,
  AddMembers: 64,
} as const

export type GroupRole = 'owner' | 'admin' | 'member'

/** Taken for a group's own value until that is loaded. */
export const defaultGroupAdminPermissions =
  GroupPermission.KickMembers |
  GroupPermission.ManageMessages |
  GroupPermission.RenameGroup |
  GroupPermission.ClearHistory

/** Everybody may add members. */
export function groupRoleCan(role: GroupRole, adminPermissions: number, needed: number): boolean {
  if (role === 'owner') return true
  if (role === 'admin' && adminPermissions & GroupPermission.Administrator) return true
  const held = GroupPermission.AddMembers | (role === 'admin' ? adminPermissions : 0)
  return (held & needed) === needed
}
