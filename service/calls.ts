// Signalling of calls between two people. The media itself needs a room server, which this is not.
import { randomUUID } from 'node:crypto'
import { tell } from './realtime'
import { fields, text } from './router'
import { maySee } from './relations'
import { nameFor } from './views'
import { records, type Person, type World } from './world'

interface PhoneCall {
  /** What both sides hear of it. */
  signal: {
    call_id: string
    caller_id: string
    callee_id: string
    type: string
    room_name: string
    caller_name: string
    participants: string[]
  }
  /** Ends the call when nobody answers. */
  ringing: NodeJS.Timeout
}

const callsIn = records(() => new Map<string, PhoneCall>())

const ringingTime = 45_000

function end(world: World, call: PhoneCall, event: string) {
  clearTimeout(call.ringing)
  callsIn(world).delete(call.signal.call_id)
  tell(world, call.signal.caller_id, event, call.signal)
  tell(world, call.signal.callee_id, 'call.hang_up', call.signal)
}

function invite(world: World, me: Person, payload: Record<string, unknown>) {
  const callee = world.people.get(text(payload.callee_id))
  if (!callee || callee === me || callee.blocked.has(me.id) || !maySee('call', callee, me))
    return tell(world, me.id, 'call.error', { callee_id: payload.callee_id, reason: 'not_allowed' })
  const id = randomUUID()
  const signal = {
    call_id: id,
    caller_id: me.id,
    callee_id: callee.id,
    type: payload.type === 'video' ? 'video' : 'audio',
    room_name: id,
    caller_name: nameFor(world, me.id, callee),
    participants: [me.id, callee.id],
  }
  const call: PhoneCall = { signal, ringing: setTimeout(() => end(world, call, 'call.timeout'), ringingTime) }
  callsIn(world).set(id, call)
  for (const person of signal.participants) tell(world, person, 'call.invite', signal)
  tell(world, me.id, 'call.ringing', signal)
}

/** Acts on a frame about a call; frames about anything else are none of its business. */
export function handleCallFrame(world: World, me: Person, frame: Record<string, unknown>) {
  const { action } = frame
  const payload = fields(frame.payload)
  if (action === 'call_invite') return invite(world, me, payload)
  const call = [...callsIn(world).values()].find(
    ({ signal }) =>
      signal.participants.includes(me.id) && (action === 'call_cancel' || signal.call_id === payload.call_id),
  )
  if (!call) return
  if (action === 'call_accept' && me.id === call.signal.callee_id) {
    clearTimeout(call.ringing)
    for (const person of call.signal.participants) tell(world, person, 'call.accept', call.signal)
  }
  if (action === 'call_reject') end(world, call, payload.reason === 'busy' ? 'call.busy' : 'call.reject')
  if (action === 'call_hang_up' || action === 'call_cancel') end(world, call, 'call.hang_up')
}
