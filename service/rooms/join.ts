// Lets the room client's signalling sockets into the rooms.
import type { WebSocket } from 'ws'
import { hangUpFor } from '../calls'
import { records, type World } from '../world'
import { Participant } from './participant'
import { Room } from './room'
import { ownerOf, type RoomToken } from './token'

const roomsIn = records(() => new Map<string, Room>())

/** How long a call waits for somebody who has left its room: the client joins anew when its line was lost. */
const patience = { left: 2_000, lost: 12_000 }

export function joinRoom(
  world: World,
  token: RoomToken,
  socket: WebSocket,
  request: string,
  print: (line: string) => void,
) {
  const { sub: identity, room: name } = token
  const room = roomsIn(world).get(name) ?? new Room(world, name)
  roomsIn(world).set(name, room)
  const participant = new Participant(room, token, socket)
  // Whatever a client sends must not end the service.
  const attempt = (act: Promise<void>) =>
    act.catch((error: Error) => {
      if (!participant.isGone) print(`The room client of ${identity} failed: ${error.stack}`)
      participant.leave()
    })
  socket.on('error', () => socket.terminate())
  socket.on('message', (data) => void attempt(participant.hear(data as Buffer)))
  socket.once('close', () => {
    const wait = participant.isGone ? patience.left : patience.lost
    participant.leave()
    if (room.people.size === 0) roomsIn(world).delete(name)
    if (identity !== ownerOf(identity)) return
    setTimeout(() => {
      if (!roomsIn(world).get(name)?.people.has(identity)) hangUpFor(world, name)
    }, wait).unref()
  })
  void attempt(participant.join(request))
}

/** Cuts the lines of those in the rooms, as a lost network does. */
export function cutRoomLines(world: World, isMeant: (personId: string) => boolean) {
  for (const { people } of roomsIn(world).values())
    for (const participant of people.values()) if (isMeant(ownerOf(participant.identity))) participant.cut()
}
