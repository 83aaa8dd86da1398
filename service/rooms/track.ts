// One track that somebody publishes: its packets go to everybody who wants to see or hear it.
import { TrackInfo, TrackSource, TrackType, VideoQuality, type AddTrackRequest } from '@livekit/protocol'
import { randomUUID } from 'node:crypto'
import type { RtpPacket } from 'werift'
import type { Label, MediaLine } from './mediaLine'
import { extensionId, type ExtensionName, type Section } from './sdp'

export const newId = (kind: string) => `${kind}_${randomUUID().replaceAll('-', '').slice(0, 12)}`

/** Decibels below the loudest possible sound; what is quieter is no speech. */
const quietest = 50

export class Track {
  readonly kind: 'audio' | 'video'
  readonly info: TrackInfo
  /** The client's own name for it. */
  readonly cid: string
  /** The section of the owner's offers in which it is sent, once there is one. */
  section?: Section
  readonly viewers = new Map<MediaLine, Label>()
  /** When this voice was last loud enough to be one, and how loud it is, from 0 to 1. */
  spokeAt = 0
  loudness = 0
  /** By number, each stream of packets that belongs here, and whether it is the one that is handed on. */
  private readonly streams = new Map<number, boolean>()

  constructor(
    { cid, type, name, source, muted, width, height, layers }: AddTrackRequest,
    readonly ownerId: string,
    /** The line on which it comes in. */
    readonly line: MediaLine,
    private readonly begins: (track: Track) => void,
  ) {
    this.cid = cid
    this.kind = type === TrackType.AUDIO ? 'audio' : 'video'
    const mimeType = this.kind === 'audio' ? 'audio/opus' : 'video/VP8'
    const [sid, simulcast] = [newId('TR'), layers.length > 1]
    this.info = new TrackInfo({ sid, type, name, source, muted, width, height, layers, mimeType, simulcast })
  }

  hasStream = (ssrc: number) => this.streams.get(ssrc) === true

  /** Answers whether the packet belongs to this track. */
  take(packet: RtpPacket): boolean {
    const isWanted = this.streams.get(packet.header.ssrc) ?? this.recognise(packet)
    if (isWanted === undefined) return false
    if (this.info.source === TrackSource.MICROPHONE) this.measure(packet)
    if (isWanted) for (const [line, label] of this.viewers) line.send(packet, label)
    return true
  }

  private read({ header }: RtpPacket, name: ExtensionName): Buffer | undefined {
    const wanted = this.section && extensionId(this.section, name)
    return header.extensions.find(({ id }) => id === wanted)?.payload
  }

  /** Packets name their section, and the size of the picture when there are several. */
  private recognise(packet: RtpPacket): boolean | undefined {
    if (!this.section || String(this.read(packet, 'mid')) !== this.section.mid) return
    const isLargest = String(this.read(packet, 'size') ?? '') === (this.section.sizes.at(-1) ?? '')
    const isFirst = this.streams.size === 0
    this.streams.set(packet.header.ssrc, isLargest)
    if (isFirst) this.begins(this)
    this.allow()
    return isLargest
  }

  private measure(packet: RtpPacket) {
    const decibels = (this.read(packet, 'level')?.[0] ?? 127) & 127
    this.loudness = 10 ** (-decibels / 20)
    if (decibels < quietest) this.spokeAt = Date.now()
  }

  /** Without hearing again and again how much is welcome, a browser sends a small picture. */
  allow() {
    if (this.streams.size) this.line.allow([...this.streams.keys()])
  }

  /** Tells the sender that nobody needs the smaller sizes of a picture: they would only cost time. */
  get largestOnly() {
    const { sid, layers } = this.info
    const largest = Math.max(...layers.map(({ quality }) => quality))
    const qualities = [VideoQuality.LOW, VideoQuality.MEDIUM, VideoQuality.HIGH].map((quality) => ({
      quality,
      enabled: quality === largest,
    }))
    return {
      trackSid: sid,
      subscribedQualities: qualities,
      subscribedCodecs: [{ codec: 'vp8', qualities }],
    }
  }
}
