// Tokens with which the room client joins a media room: that of a call, or a voice channel.
import { mayJoinCall } from '../calls'
import { findChannel, mayReadChannel } from '../communityRights'
import { open, Refusal, signedIn, text, texts } from '../router'
import { issueToken, readToken } from '../tokens'
import type { Person, World } from '../world'

/** The room client is given this path and adds the rest. */
const roomsPath = '/api/rooms'
export const roomSocketPath = `${roomsPath}/rtc/v1`

interface Grant {
  room: string
  name: string
  /** What may be published, when it is not everything. */
  sources: string[]
}

/** As long as anybody talks: the room client comes back with the same token when its line was lost. */
const seconds = 24 * 60 * 60

export const mayEnter = (world: World, room: string, me: Person) =>
  mayJoinCall(world, room, me) ||
  (findChannel(world, room)?.channel.type === 'voice' && mayReadChannel(world, room, me))

export type RoomToken = Grant & { sub: string }

/** The person behind an identity: a shared screen joins beside the one whose it is. */
export const ownerOf = (identity: string) => identity.replace(/-screen$/, '')

/** What a token says, as long as its person may be in the room. */
export function readRoomToken(world: World, token: string): RoomToken | null {
  const claims = readToken<Grant>(token, 'room')
  const person = world.people.get(ownerOf(claims?.sub ?? ''))
  return claims && person && mayEnter(world, claims.room, person) ? claims : null
}

export const mediaRoomRoutes = [
  // A client that was turned away asks why.
  open('GET /rooms/rtc/v1/validate', ({ world, query }) => {
    if (!readRoomToken(world, query.get('access_token') ?? '')) throw new Refusal(401, 'token_refused')
  }),
  signedIn('POST /v1/chat/media-rooms/token', ({ world, me, body }) => {
    const room = text(body.room_name)
    if (!mayEnter(world, room, me)) throw new Refusal(403, 'room_not_allowed')
    const identity = text(body.identity) || me.id
    if (ownerOf(identity) !== me.id) throw new Refusal(403, 'identity_not_allowed')
    const name = text(body.name) || `${me.firstName} ${me.lastName}`.trim()
    const grant: Grant = { room, name, sources: texts(body.sources) }
    return {
      token: issueToken(identity, 'room', seconds, grant),
      url: world.origin.replace(/^http/, 'ws') + roomsPath,
    }
  }),
]
