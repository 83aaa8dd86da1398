// What the seeded people have posted on their walls and on those of their groups.
import type { Visibility } from '../world'
import { postsInBelarusian } from './postsInBelarusian'
import { postsInEnglish } from './postsInEnglish'
import { postsInRussian } from './postsInRussian'

/** Who writes, and what. `as` names a comment, `to` the one it answers; people who react are given by nickname. */
export type SeededComment = [
  by: string,
  text: string,
  details?: { as?: string; to?: string; reactions?: Record<string, string> },
]

export interface SeededPost {
  by: string
  hoursAgo: number
  text?: string
  photos?: string[]
  video?: string
  poll?: {
    question: string
    /** Who voted, by option */
    options: Record<string, string>
    multiple?: boolean
    anonymous?: boolean
    hiddenForHours?: number
  }
  /** The group on whose wall it stands, by name */
  on?: string
  as?: string
  repostOf?: string
  visibility?: Visibility
  reactions?: Record<string, string>
  comments?: SeededComment[]
}

export const seededPosts: SeededPost[] = [...postsInEnglish, ...postsInRussian, ...postsInBelarusian].sort(
  (a, b) => b.hoursAgo - a.hoursAgo,
)
