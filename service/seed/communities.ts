// How the seeded communities are written down.
import type { ChannelType } from '../world'
import type { Line } from './chats'
import type { Language } from './neighbours'

export interface Talk {
  lines: Line[]
  /** Minutes since the last line. */
  ended: number
  /** How many of the last lines somebody has not read. */
  unread?: Record<string, number>
}

export interface ChannelSeed extends Talk {
  /** The channel's id, after the community's. */
  key: string
  name: string
  type?: ChannelType
  category?: string
  /** Names of the roles that announce here, and what the others say to it. */
  posters?: string[]
  comments?: Talk
}

export interface CommunitySeed {
  id: string
  name: string
  description: string
  icon: string
  isPublic: boolean
  /** Nicknames; the first one owns the community. */
  members: string[]
  /** How many people from around belong to it too. */
  neighbours: Record<Language, number>
  /** The most important one first. The last one is everybody's. */
  roles: { name: string; rights: number; color?: number; members?: string[] }[]
  nicknames?: Record<string, string>
  mutedFor?: string[]
  categories: string[]
  channels: ChannelSeed[]
  inviteCode: string
}
