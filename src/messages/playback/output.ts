/** What a note sounds through. What happens to it comes back through `OutputEvents`. */
export interface Output {
  /** Fails when the source is refused. */
  start: (source: PlayableSource, rate: number) => Promise<void>
  pause: () => void
  resume: () => void
  stop: () => void
  seek: (seconds: number, thenPlay: boolean) => void
  setRate: (rate: number) => void
}

export interface PlayableSource {
  address: string
  mimeType: string
  senderName: string
}

export interface OutputEvents {
  changed: (state: 'loading' | 'playing' | 'paused' | 'stopped' | 'error') => void
  /** Without a duration when it is not known yet */
  moved: (seconds: number, duration: number | null) => void
  ended: () => void
}
