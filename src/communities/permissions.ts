// What somebody may do in a community decides which controls they see.
import type { Community, CommunityChannel } from './records'

export const CommunityPermission = {
  /** Everything below that concerns the community */
  Administrator: 1,
  EditCommunity: 4,
  ManageCommunityRoles: 8,
  ManageChannels: 16,
  KickCommunityMembers: 32,
  CreateInvite: 128,
  /** Given for each channel */
  PostMessages: 2048,
} as const

type Viewer = string | null | undefined

export function communityCan(community: Community | null | undefined, userId: Viewer, bit: number): boolean {
  if (!community) return false
  if (userId && userId === community.owner_id) return true
  return ((community.my_permissions ?? 0) & (CommunityPermission.Administrator | bit)) !== 0
}

const test = (bit: number) => (community: Community | null | undefined, userId: Viewer) =>
  communityCan(community, userId, bit)

export const canEditCommunity = test(CommunityPermission.EditCommunity)
export const canManageCommunityRoles = test(CommunityPermission.ManageCommunityRoles)
export const canKickCommunityMembers = test(CommunityPermission.KickCommunityMembers)
export const canManageCommunityChannels = test(CommunityPermission.ManageChannels)
export const canInviteToCommunity = test(CommunityPermission.CreateInvite | CommunityPermission.EditCommunity)

/** Nobody is kept from writing where it is not known yet; the service decides. */
export const canPostInChannel = (channel: CommunityChannel | null | undefined): boolean =>
  channel?.my_permissions == null || (channel.my_permissions & CommunityPermission.PostMessages) !== 0
