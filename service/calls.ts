// Calls between two people: who rings whom, who answers, and how it ended. What they say goes through rooms/.
import type { WebSocket } from 'ws'
import { postMessage, systemMessage } from './chat'
import { findDirect } from './conversations'
import { isOnline, tell, tellDevice } from './realtime'
import { maySee } from './relations'
import { fields, signedIn, text } from './router'
import { seededCalls } from './seed/calls'
import { nextId, personByNickname, records, type Person, type World } from './world'

interface PhoneCall {
  /** Written out, it is the name of the media room. */
  id: number
  callerId: string
  calleeId: string
  type: 'audio' | 'video'
  createdAt: number
  acceptedAt?: number
  endedAt?: number
}

const callsIn = records((world) => {
  const calls = seededCalls.map(({ from, to, type, minutesAgo, rang, talked }): PhoneCall => {
    const createdAt = Date.now() - minutesAgo * 60_000
    const acceptedAt = talked ? createdAt + rang * 1000 : undefined
    return {
      id: nextId(world),
      callerId: personByNickname(world, from)!.id,
      calleeId: personByNickname(world, to)!.id,
      type,
      createdAt,
      acceptedAt,
      endedAt: createdAt + (rang + (talked ?? 0)) * 1000,
    }
  })
  return new Map(calls.map((call) => [call.id, call]))
})

const ringingTime = 45_000
/** A caller whose line is lost may come back for so long before the other's phone falls silent. */
const patience = 5_000

const rings = (call: PhoneCall) => !call.acceptedAt && !call.endedAt
const isOf = (call: PhoneCall, personId: string) => call.callerId === personId || call.calleeId === personId

/** Whoever answers may be in the room before the service has heard of it. */
export function mayJoinCall(world: World, room: string, { id }: Person): boolean {
  const call = callsIn(world).get(Number(room))
  return call !== undefined && !call.endedAt && isOf(call, id)
}

/** Who they are, clients find out by themselves. */
const signalOf = (call: PhoneCall) => ({
  call_id: call.id,
  caller_id: call.callerId,
  callee_id: call.calleeId,
  type: call.type,
  room_name: String(call.id),
})

/**
 * Everybody hears of it but the device that acted: that one may be dialling the next number already, and would take
 * the news for an answer to it.
 */
function tellBoth(world: World, call: PhoneCall, forCaller: string, forCallee: string, device?: WebSocket) {
  tell(world, call.callerId, forCaller, signalOf(call), device)
  tell(world, call.calleeId, forCallee, signalOf(call), device)
}

function accept(world: World, call: PhoneCall, device?: WebSocket) {
  call.acceptedAt = Date.now()
  tellBoth(world, call, 'call.accept', 'call.accept', device)
}

/** A ringing phone only listens to `call.hang_up`, whatever the caller hears. */
function end(world: World, call: PhoneCall, forCaller = 'call.hang_up', device?: WebSocket) {
  if (call.endedAt) return
  call.endedAt = Date.now()
  tellBoth(world, call, forCaller, 'call.hang_up', device)
  const caller = world.people.get(call.callerId)!
  const chat = findDirect(world, caller, world.people.get(call.calleeId)!)
  if (!chat) return
  const seconds = Math.round((call.endedAt - (call.acceptedAt ?? call.endedAt)) / 1000)
  const missed = forCaller === 'call.reject' ? 'call_declined' : 'call_missed'
  const params = { call_type: call.type, duration_sec: seconds }
  postMessage(
    world,
    chat,
    systemMessage(caller, call.acceptedAt ? 'call_ended' : missed, [call.calleeId], params),
  )
}

function invite(world: World, me: Person, device: WebSocket, payload: Record<string, unknown>) {
  const callee = world.people.get(text(payload.callee_id))
  if (!callee || callee === me || callee.blocked.has(me.id) || !maySee('call', callee, me))
    return tellDevice(device, 'call.error', { callee_id: payload.callee_id, reason: 'not_allowed' })
  // Two who call each other at the same moment want to talk, not to hear that the other is busy.
  for (const other of callsIn(world).values())
    if (rings(other) && other.callerId === callee.id && other.calleeId === me.id) return accept(world, other)

  const call: PhoneCall = {
    id: nextId(world),
    callerId: me.id,
    calleeId: callee.id,
    type: payload.type === 'video' ? 'video' : 'audio',
    createdAt: Date.now(),
  }
  callsIn(world).set(call.id, call)
  for (const { id } of [me, callee]) tell(world, id, 'call.invite', signalOf(call))
  if (isOnline(world, callee.id)) tellDevice(device, 'call.ringing', signalOf(call))

  // A world that was reset meanwhile knows nothing of it.
  const giveUp = (event: string) => callsIn(world).has(call.id) && rings(call) && end(world, call, event)
  setTimeout(giveUp, ringingTime, 'call.timeout').unref()
  device.once('close', () => {
    setTimeout(() => isOnline(world, me.id) || giveUp('call.hang_up'), patience).unref()
  })
}

/** Somebody has left the room of an answered call, and stays away. */
export function hangUpFor(world: World, room: string) {
  const call = callsIn(world).get(Number(room))
  if (call?.acceptedAt) end(world, call)
}

/** Acts on a frame about a call; frames about anything else are none of its business. */
export function handleCallFrame(world: World, me: Person, device: WebSocket, frame: Record<string, unknown>) {
  const { action } = frame
  const payload = fields(frame.payload)
  if (action === 'call_invite') return invite(world, me, device, payload)
  // Who gives up at once does not know the call's id yet.
  const call =
    action === 'call_cancel'
      ? [...callsIn(world).values()].findLast((one) => one.callerId === me.id && !one.endedAt)
      : callsIn(world).get(payload.call_id as number)
  if (!call || !isOf(call, me.id)) return
  const called = call.calleeId === me.id
  if (action === 'call_accept' && called) {
    if (rings(call)) accept(world, call, device)
    else tellDevice(device, 'call.hang_up', signalOf(call)) // too late, or answered on another device
  }
  if (action === 'call_reject' && called && rings(call))
    end(world, call, payload.reason === 'busy' ? 'call.busy' : 'call.reject', device)
  if (action === 'call_hang_up' || action === 'call_cancel') end(world, call, 'call.hang_up', device)
}

/** A device that was away hears what it missed: that somebody rings, has answered, or has hung up. */
export function catchUpOnCalls(world: World, me: Person, device: WebSocket) {
  const since = Math.max(me.lastSeenAt, Date.now() - ringingTime)
  for (const call of callsIn(world).values()) {
    if (!isOf(call, me.id)) continue
    if (call.endedAt) {
      if (call.endedAt > since) tellDevice(device, 'call.hang_up', signalOf(call))
    } else if (call.acceptedAt) tellDevice(device, 'call.accept', signalOf(call))
    else if (call.calleeId === me.id) tellDevice(device, 'call.invite', signalOf(call))
  }
}

const iso = (time?: number) => time && new Date(time).toISOString()

export const callRoutes = [
  signedIn('GET /v1/chat/call-history', ({ world, me, query }) => {
    const peerId = query.get('peer_user_id')
    const offset = Number(query.get('offset') ?? 0)
    const calls = [...callsIn(world).values()]
      .filter((call) => isOf(call, me.id) && (!peerId || isOf(call, peerId)))
      .sort((one, other) => other.createdAt - one.createdAt)
    const data = calls.slice(offset, offset + Number(query.get('limit') ?? 50)).map((call) => ({
      call_id: call.id,
      caller_id: call.callerId,
      callee_id: call.calleeId,
      call_type: call.type,
      created_at: iso(call.createdAt),
      accepted_at: iso(call.acceptedAt),
      ended_at: iso(call.endedAt),
      duration_seconds:
        call.acceptedAt && call.endedAt && Math.round((call.endedAt - call.acceptedAt) / 1000),
    }))
    return { data, total: calls.length }
  }),
]
