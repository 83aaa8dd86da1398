// What the parts of the lab draw. Values are in states.ts, posts.ts and steam.ts.
import type { UserPresence } from '@/data/types'

export interface LabProfile {
  /** May be empty, like the next two */
  displayName: string
  /** Without the at sign */
  nickname: string
  initials: string
  hasAvatar: boolean
  hasCover: boolean
  steam: { persona_name: string | null; profile_url: string | null } | null
  hasStats: boolean
  isFriend: boolean
  isPublicProfile: boolean
  stats: { posts: number; friends: number; followers: number }
  presence: UserPresence | null
}

export interface LabPoll {
  question: string
  options: { id: string; text: string; votes?: number }[]
  total: number
  /** Ids of the options; empty for whoever has not voted */
  myVotes: string[]
}

export interface LabReaction {
  emoji: string
  count: number
  me: boolean
}

export interface LabPostContent {
  /** Unique within a feed */
  id: string
  justNow: boolean
  views: number
  text: string
  /** How many pictures it has */
  media: number
  visibility: 'everyone' | 'friends' | 'nobody'
  /** Whose post it repeats */
  repostOf: string | null
  reactions: LabReaction[]
  comments: number
  poll: LabPoll | null
}

export interface LabPost extends LabPostContent {
  author: string
  initials: string
  isMine: boolean
}

export interface LabStory {
  initials: string
  label: string
  seen: boolean
}

export interface LabAlbum {
  /** Unique within a tray */
  title: string
  count: number
  mine: boolean
}
