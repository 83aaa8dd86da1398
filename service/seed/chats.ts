// How the seeded conversations are written down.
export interface Details {
  /** Minutes since the line before; 1 when absent. */
  after?: number
  /** A name by which later lines refer to this one. */
  as?: string
  replyTo?: string
  quote?: string
  edited?: boolean
  /** Nicknames by emoji, separated by blanks. */
  reactions?: Record<string, string>
  /** Names of seeded media. */
  photos?: string[]
  file?: string
  /** Seconds of a voice note; the line's text is what it says. */
  voice?: number
  /** The name of a seeded sticker, or of a round video */
  sticker?: string
  circle?: string
  forwardedFrom?: string
  pinnedBy?: string
  /** Makes it a system message: the event's name. */
  event?: string
  targets?: string[]
  params?: Record<string, unknown>
}

export type Line = [by: string, text: string, details?: Details]

export interface Chat {
  /** Nicknames; the first one opened the chat. */
  between: string[]
  /** Only groups have a name. */
  name?: string
  picture?: string
  isPublic?: boolean
  /** Minutes since the last line. */
  ended: number
  /** How many of the last lines somebody has not read. */
  unread?: Record<string, number>
  pinnedFor?: string[]
  mutedFor?: string[]
  lines: Line[]
}
