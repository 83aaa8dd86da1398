import type { CallVideoTrack } from '../CallMediaRoom'

/** Somebody in the voice room that is on screen */
export interface VoicePerson {
  userId: string
  name: string
  initials: string
  muted: boolean
  /** Shows a screen */
  isStreaming: boolean
  isSelf: boolean
  videoTrack: CallVideoTrack | null
}

/** On the window */
export interface Point {
  x: number
  y: number
}
