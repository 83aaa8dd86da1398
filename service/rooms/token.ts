// Tokens with which the room client joins a media room: that of a call, or a voice channel.
import { mayJoinCall } from '../calls'
import { findChannel, mayReadChannel } from '../communityRights'
import { Refusal, signedIn, text, texts } from '../router'
import { issueToken, readToken } from '../tokens'
import type { Person, World } from '../world'

/** The path that the room client is given; it adds its own to it. */
export const roomsPath = '/api/rooms'

interface Grant {
  room: string
  name: string
  /** What may be published, when it is not everything. */
  sources: string[]
}

const seconds = 10 * 60

export const mayEnter = (world: World, room: string, me: Person) =>
  mayJoinCall(world, room, me) ||
  (findChannel(world, room)?.channel.type === 'voice' && mayReadChannel(world, room, me))

export const readRoomToken = (token: string) => readToken<Grant>(token, 'room')

export const mediaRoomRoutes = [
  signedIn('POST /v1/chat/media-rooms/token', ({ world, me, body }) => {
    const room = text(body.room_name)
    if (!mayEnter(world, room, me)) throw new Refusal(403, 'room_not_allowed')
    // A shared screen joins beside the person whose it is.
    const identity = text(body.identity) || me.id
    if (identity !== me.id && identity !== `${me.id}-screen`) throw new Refusal(403, 'identity_not_allowed')
    const name = text(body.name) || `${me.firstName} ${me.lastName}`.trim()
    const grant: Grant = { room, name, sources: texts(body.sources) }
    return {
      token: issueToken(identity, 'room', seconds, grant),
      url: world.origin.replace(/^http/, 'ws') + roomsPath,
    }
  }),
]
