/*
 * Runs participantActions for one viewer, 'me', against a group that holds every role, and
 * compares what is offered for each member id. The function works from its arguments alone, so no
 * store, request or mounted page is needed.
 */
import { expect, it } from 'vitest'
import { defaultGroupAdminPermissions, GroupPermission, type GroupRole } from '@/data/groupPermissions'
import { participantActions } from './useGroupParticipantAdmin'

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
  // Members with an empty list are left out before comparing, so a row names just those who can be
  // acted on; 'me' and 'owner' have to be missing from all of them.
  expect(Object.fromEntries(actions.filter(([, list]) => list!.length))).toEqual(expected)
})
