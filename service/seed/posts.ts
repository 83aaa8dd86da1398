// How the seeded posts are written down, on the walls of people and of their groups.
import type { Visibility } from '../world'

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
