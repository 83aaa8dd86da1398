// One person's connection to a room: what the room client says on its signalling socket, and what it is told.
import {
  ClientConfigSetting,
  DisconnectReason,
  JoinRequest,
  LeaveRequest_Action,
  ParticipantInfo_State,
  SignalRequest,
  SignalResponse,
  TrackSource,
  WrappedJoinRequest,
  WrappedJoinRequest_Compression,
  type AddTrackRequest,
  type SessionDescription,
  type UpdateSubscription,
} from '@livekit/protocol'
import { gunzipSync } from 'node:zlib'
import type { WebSocket } from 'ws'
import { MediaLine } from './mediaLine'
import type { Guest, Message, Room } from './room'
import { readOffer, writeAnswer, type Section } from './sdp'
import type { RoomToken } from './token'
import { newId, Track } from './track'
import { View } from './view'

const [pingSeconds, silentSeconds] = [5, 15]
/** A client that hears of the end of its call leaves by itself; one that does not is put out after this time. */
const unwelcomeTime = 3_000

function readJoinRequest(value: string): JoinRequest {
  const { compression, joinRequest } = WrappedJoinRequest.fromBinary(Buffer.from(value, 'base64url'))
  const isPacked = compression === WrappedJoinRequest_Compression.GZIP
  return JoinRequest.fromBinary(isPacked ? gunzipSync(joinRequest) : joinRequest)
}

export class Participant implements Guest {
  readonly sid = newId('PA')
  readonly identity: string
  tracks: Track[] = []

  private readonly line = new MediaLine()
  private readonly view = new View(this.line)
  /** How the browser reaches its line, once that is open. */
  private transport: string[] | null = null
  private state = ParticipantInfo_State.JOINED
  private version = 0
  private readonly joinedAt = BigInt(Date.now())
  private heardAt = Date.now()
  private welcomeAt = Date.now()
  private wantsAll = true
  /** Ids of tracks that the client asked for, or does not want. */
  private readonly wishes = new Map<string, boolean>()

  constructor(
    private readonly room: Room,
    private readonly token: RoomToken,
    private readonly socket: WebSocket,
  ) {
    this.identity = token.sub
  }

  get isGone() {
    return this.state === ParticipantInfo_State.DISCONNECTED
  }

  info = () => ({
    sid: this.sid,
    identity: this.identity,
    name: this.token.name,
    state: this.state,
    tracks: this.tracks.map(({ info }) => info),
    joinedAt: this.joinedAt / 1000n,
    joinedAtMs: this.joinedAt,
    version: (this.version += 1),
    permission: {
      canSubscribe: true,
      canPublish: true,
      canPublishSources: this.token.sources.flatMap(
        (name) => TrackSource[name.toUpperCase() as keyof typeof TrackSource] ?? [],
      ),
    },
    isPublisher: this.tracks.length > 0,
  })

  send(message: Message) {
    this.socket.send(new SignalResponse({ message }).toBinary())
  }

  async join(request: string) {
    const { publisherOffer, connectionSettings } = readJoinRequest(request)
    this.wantsAll = connectionSettings?.autoSubscribe ?? true
    // Whoever comes back before the old line was seen to be lost takes their own place.
    this.room.people.get(this.identity)?.leave(DisconnectReason.DUPLICATE_IDENTITY)
    this.send({
      case: 'join',
      value: {
        room: { sid: 'RM_1', name: this.token.room },
        participant: this.info(),
        otherParticipants: [...this.room.people.values()].map((other) => other.info()),
        serverInfo: { version: '1.9.0', protocol: 18 },
        pingInterval: pingSeconds,
        pingTimeout: silentSeconds,
        // Nothing is kept for a client that lost its line: it joins anew.
        clientConfiguration: { resumeConnection: ClientConfigSetting.DISABLED },
        enabledPublishCodecs: [{ mime: 'video/VP8' }, { mime: 'audio/opus' }],
      },
    })
    this.room.enter(this)
    if (publisherOffer) await this.answer(publisherOffer)
  }

  async hear(data: Uint8Array) {
    this.heardAt = Date.now()
    const { message } = SignalRequest.fromBinary(data)
    if (message.case === 'offer') await this.answer(message.value)
    if (message.case === 'addTrack') this.publish(message.value)
    if (message.case === 'mute') this.mute(message.value.sid, message.value.muted)
    if (message.case === 'subscription') this.choose(message.value)
    if (message.case === 'leave') this.leave()
    if (message.case === 'pingReq') {
      const lastPingTimestamp = message.value.timestamp
      this.send({ case: 'pongResp', value: { lastPingTimestamp, timestamp: BigInt(Date.now()) } })
    }
  }

  /** Ends the connection. A client that hears a reason does not come back. */
  leave(reason?: DisconnectReason) {
    if (this.isGone) return
    this.state = ParticipantInfo_State.DISCONNECTED
    if (reason) this.send({ case: 'leave', value: { reason, action: LeaveRequest_Action.DISCONNECT } })
    this.tracks = []
    this.view.arrange([], [])
    this.room.leave(this)
    this.socket.close()
    this.line.close()
  }

  cut() {
    this.socket.terminate()
  }

  private publish(request: AddTrackRequest) {
    const begins = (track: Track) => {
      if (track.info.simulcast) this.send({ case: 'subscribedQualityUpdate', value: track.largestOnly })
    }
    const track = new Track(request, this.sid, this.line, begins)
    this.tracks.push(track)
    this.send({ case: 'trackPublished', value: { cid: request.cid, track: track.info } })
    this.room.tellAbout(this)
  }

  private mute(sid: string, muted: boolean) {
    const track = this.tracks.find(({ info }) => info.sid === sid)
    if (!track) return
    track.info.muted = muted
    this.room.tellAbout(this)
  }

  private choose({ trackSids, participantTracks, subscribe }: UpdateSubscription) {
    for (const sid of [...trackSids, ...participantTracks.flatMap((one) => one.trackSids)])
      this.wishes.set(sid, subscribe)
    this.review()
  }

  private get wanted() {
    return this.room.tracks.filter(
      ({ ownerId, info }) => ownerId !== this.sid && (this.wishes.get(info.sid) ?? this.wantsAll),
    )
  }

  /** Only the client makes offers: it is asked for one when there is something new to see, or no more. */
  review() {
    const value = this.transport && this.view.missing(this.wanted)
    if (value) this.send({ case: 'mediaSectionsRequirement', value })
  }

  private async answer({ sdp, id }: SessionDescription) {
    const sections = readOffer(sdp)
    this.transport ??= await this.connect(sdp)
    if (this.isGone) return
    this.findOwn(sections.filter(({ sends }) => sends))
    const receiving = sections.filter(({ receives }) => receives)
    this.view.arrange(receiving, this.wanted)
    const shown = (section: Section) => {
      const track = this.view.trackIn(section)
      return track && { trackId: track.info.sid, streamId: `${track.ownerId}|${track.info.sid}` }
    }
    const midToTrackId = Object.fromEntries(
      receiving.flatMap((section) => {
        const track = this.view.trackIn(section)
        return track ? [[section.mid, track.info.sid]] : []
      }),
    )
    const answer = writeAnswer(sections, this.transport, shown)
    this.send({ case: 'answer', value: { type: 'answer', sdp: answer, id, midToTrackId } })
    this.review()
  }

  private async connect(offer: string) {
    const transport = await this.line.open(offer)
    this.line.listen({
      open: () => {
        if (this.isGone) return
        this.state = ParticipantInfo_State.ACTIVE
        this.room.tellAbout(this)
      },
      packet: (packet) => void this.tracks.some((track) => track.take(packet)),
      report: (ssrc, packet) => {
        for (const viewer of this.room.trackOf(ssrc)?.viewers.keys() ?? []) viewer.sendReport(packet)
      },
      wish: (ssrc, packet) => this.room.trackOf(ssrc)?.line.sendReport(packet),
    })
    return transport
  }

  /** Finds the own tracks in the sections in which the browser sends. A track that is in none any more has ended. */
  private findOwn(sending: Section[]) {
    const isSent = ({ section }: Track) => !section || sending.some(({ mid }) => mid === section.mid)
    const hasEnded = !this.tracks.every(isSent)
    this.tracks = this.tracks.filter(isSent)
    for (const section of sending) {
      const free = this.tracks.filter((track) => !track.section && track.kind === section.kind)
      const track =
        this.tracks.find((one) => one.section?.mid === section.mid) ??
        free.find(({ cid }) => cid === section.trackId) ??
        free[0] // some browsers call it differently in their offers
      if (track) track.section = section
    }
    if (hasEnded) this.room.tellAbout(this)
  }

  /** Called several times a second. */
  keepUp(isWelcome: boolean) {
    const now = Date.now()
    if (isWelcome) this.welcomeAt = now
    if (now - this.welcomeAt > unwelcomeTime) return this.leave(DisconnectReason.PARTICIPANT_REMOVED)
    if (now - this.heardAt > silentSeconds * 1000) return this.leave()
    for (const track of this.tracks) track.allow()
  }
}
