// Who is in a media room, what they publish there, and who speaks.
import {
  TrackSource,
  type DisconnectReason,
  type ParticipantInfo,
  type SignalResponse,
} from '@livekit/protocol'
import { attendChannel } from '../voiceChannels'
import type { World } from '../world'
import { mayEnter, ownerOf } from './token'
import type { Track } from './track'

type FieldsOf<Type extends new (fields: never) => unknown> = NonNullable<ConstructorParameters<Type>[0]>
export type Message = FieldsOf<typeof SignalResponse>['message']

/** Somebody in a room, as the room and the others there know them. */
export interface Guest {
  readonly identity: string
  readonly tracks: readonly Track[]
  info(): FieldsOf<typeof ParticipantInfo>
  send(message: Message): void
  /** Something new may be there to see, or something has ended. */
  review(): void
  keepUp(isWelcome: boolean): void
  leave(reason?: DisconnectReason): void
  cut(): void
}

/** A voice counts as silent when it has not been heard for so long. */
const pause = 800

export class Room {
  /** By identity, in the order in which they came. */
  readonly people = new Map<string, Guest>()
  /** How loud those are who speak. */
  private speaking = new Map<string, number>()
  private watch?: NodeJS.Timeout

  constructor(
    private readonly world: World,
    private readonly name: string,
  ) {}

  get tracks() {
    return [...this.people.values()].flatMap(({ tracks }) => tracks)
  }

  enter(participant: Guest) {
    this.watch ??= setInterval(() => this.listen(), 400).unref()
    this.people.set(participant.identity, participant)
    this.tellAbout(participant)
  }

  leave(participant: Guest) {
    if (this.people.get(participant.identity) !== participant) return
    this.people.delete(participant.identity)
    this.tellAbout(participant)
    if (this.people.size > 0) return
    clearInterval(this.watch)
    this.watch = undefined
  }

  /** Others learn of the person first, then of new or ended tracks. */
  tellAbout(participant: Guest) {
    const participants = [participant.info()]
    for (const other of this.people.values()) other.send({ case: 'update', value: { participants } })
    for (const other of this.people.values()) if (other !== participant) other.review()
    this.attend()
  }

  private attend() {
    const people = [...this.people.values()]
    const sharing = people.filter(({ tracks }) =>
      tracks.some(({ info }) => info.source === TrackSource.SCREEN_SHARE),
    )
    const [users, streamers] = [people, sharing].map((some) => some.map(({ identity }) => ownerOf(identity)))
    attendChannel(this.world, this.name, [...new Set(users)], [...new Set(streamers)])
  }

  /** The track that a stream of packets belongs to. */
  trackOf = (ssrc: number) => this.tracks.find((track) => track.hasStream(ssrc))

  private listen() {
    const since = Date.now() - pause
    const before = this.speaking
    const loud = this.tracks.filter(({ spokeAt }) => spokeAt > since)
    this.speaking = new Map(loud.map(({ ownerId, loudness }) => [ownerId, loudness]))
    const speakers = [...new Set([...before.keys(), ...this.speaking.keys()])].map((sid) => {
      const level = this.speaking.get(sid)
      return { sid, level: level ?? 0, active: level !== undefined }
    })
    for (const participant of this.people.values()) {
      if (speakers.length) participant.send({ case: 'speakersChanged', value: { speakers } })
      const person = this.world.people.get(ownerOf(participant.identity))
      participant.keepUp(person !== undefined && mayEnter(this.world, this.name, person))
    }
  }
}
