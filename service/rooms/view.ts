// What one browser is shown: which track in which of the sections where it offers to receive something.
import type { MediaLine } from './mediaLine'
import { extensionId, type Section } from './sdp'
import type { Track } from './track'

interface Place {
  section: Section
  track: Track | null
}

export class View {
  private places: Place[] = []

  constructor(private readonly line: MediaLine) {}

  trackIn = ({ mid }: Section) => this.places.find(({ section }) => section.mid === mid)?.track ?? null

  private isShown = (track: Track) => this.places.some((place) => place.track === track)

  /** Fills the sections of a new offer with the wanted tracks. */
  arrange(sections: Section[], wanted: Track[]) {
    const before = this.places
    for (const { track } of before) track?.viewers.delete(this.line)
    const trackBefore = sections.map(this.trackIn)
    this.places = sections.map((section, index) => {
      const track = trackBefore[index]!
      return { section, track: track && wanted.includes(track) ? track : null }
    })
    for (const [index, place] of this.places.entries()) {
      // Where a track has ended, nothing follows at once: the browser is to notice the end.
      if (!trackBefore[index])
        place.track = wanted.find((one) => one.kind === place.section.kind && !this.isShown(one)) ?? null
      const { mid, payloadType } = place.section
      const extension = extensionId(place.section, 'mid')
      place.track?.viewers.set(this.line, { mid, payloadType, extension })
    }
  }

  /** How many sections are missing for what is wanted now; nothing when all is as it should be. */
  missing(wanted: Track[]) {
    const waiting = wanted.filter((track) => !this.isShown(track))
    const hasEnded = this.places.some(({ track }) => track && !wanted.includes(track))
    if (!waiting.length && !hasEnded) return null
    const count = (kind: string) => {
      const free = this.places.filter(({ section, track }) => section.kind === kind && !track)
      return Math.max(0, waiting.filter((track) => track.kind === kind).length - free.length)
    }
    return { numAudios: count('audio'), numVideos: count('video') }
  }
}
