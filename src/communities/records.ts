// Communities as their service sends them: they keep its names everywhere.

export interface Community {
  id: string
  name: string
  description?: string
  /** The address of a picture */
  icon_url?: string
  is_public: boolean
  owner_id: string
  created_at: string
  /** Bits of `CommunityPermission`; missing in what comes from the cache */
  my_permissions?: number
}

export interface CommunityCategory {
  id: string
  community_id: string
  name: string
  position: number
  created_at: string
}

export type ChannelType = 'text' | 'voice' | 'announcement'

/** Messages can be written in any channel, also in one of a kind that is not known here. */
export const channelTypeOf = (type: unknown): ChannelType =>
  type === 'voice' || type === 'announcement' ? type : 'text'

export interface CommunityChannel {
  id: string
  community_id: string
  type: ChannelType
  name: string
  position: number
  category_id: string | null
  created_at: string
  /** Of an announcement channel: where its comments are written */
  discussion_channel_id?: string
  /** Missing in what comes from the cache */
  my_permissions?: number
}

export interface CommunityMember {
  user_id: string
  role_ids: string[]
  nickname?: string
}

export interface CommunityRole {
  id: string
  name: string
  /** Higher is more important. */
  position: number
  /** Every member has it. */
  is_everyone: boolean
  /** 0xRRGGBB */
  color?: number
}

/** Channels that stand together in the list: first those without a category. */
export interface CommunitySection {
  category: CommunityCategory | null
  channels: CommunityChannel[]
}

export interface CommunityChannelDraft {
  type: ChannelType
  name: string
  category_id: string | null
  /** Who may write in an announcement channel */
  poster_role_ids?: string[]
}

export interface CommunityInvitePreview {
  community: Pick<Community, 'id' | 'name' | 'icon_url'>
  member_count: number
  is_member: boolean
}

/** The colour of a role's dot. */
export const roleColor = ({ color }: CommunityRole): string =>
  color ? `#${color.toString(16).padStart(6, '0')}` : '#71717a'

export const rolesByRank = (roles: readonly CommunityRole[]): CommunityRole[] =>
  [...roles].sort((a, b) => b.position - a.position)
