// What the service says about calls. The call store lies above this folder, so it is handed in.
import { createListeners } from '@/data/realtime/listeners'
import type { CallSignal, RealtimeEvent } from '@/data/realtime/protocol'

type CallEvent = Extract<RealtimeEvent, { type: `call.${string}` }>

const handlers = {
  'call.invite': 'onCallInvite',
  'call.ringing': 'onCallRinging',
  'call.accept': 'onCallAccepted',
  'call.reject': 'onCallRejected',
  'call.hang_up': 'onCallHangUp',
  'call.timeout': 'onCallTimeout',
  'call.busy': 'onCallBusy',
  'call.error': 'onCallError',
  'call.participant_joined': 'onParticipantJoined',
  'call.participant_left': 'onParticipantLeft',
} as const satisfies Record<CallEvent['type'], string>

export const isCallEvent = (event: RealtimeEvent): event is CallEvent => event.type in handlers

export type CallHandlers = Record<(typeof handlers)[CallEvent['type']], (signal: CallSignal) => void>

let store: CallHandlers | undefined

/** Called once by messengerWiring.ts. */
export const provideCallHandlers = (calls: CallHandlers): void => void (store = calls)

const incoming = createListeners<[]>('[callEvents] listener error:')

/** It rings: what covers the whole page makes way. Answers how to stop. */
export const onIncomingCall = incoming.add
export const tellIncomingCall = incoming.call

export const onCallEvent = ({ type, payload }: CallEvent): void => store?.[handlers[type]](payload)
