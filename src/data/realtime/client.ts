// The way to the realtime connection for everything else in the app.
import { chatApi } from '@/core/session/http'
import { settings } from '@/core/settings'
import { fieldsOf, trimmed } from '../wireFields'
import { ConnectionCore } from './connectionCore'
import { notifyContactsBookInvalidated, notifyIncomingContactRequest } from './contacts'
import { createListeners } from './listeners'
import type { CallCommand, RealtimeEvent } from './protocol'

async function fetchWsTicket(): Promise<string> {
  const { data } = await chatApi.post('/v1/chat/ws-ticket')
  const answer = fieldsOf(data)
  const ticket = trimmed(answer?.ticket) || trimmed(fieldsOf(answer?.data)?.ticket)
  if (!ticket) throw new Error('empty ws ticket')
  return ticket
}

function buildWsUrl(userId: string, ticket: string): string {
  const query = new URLSearchParams({ user_id: userId, ws_ticket: ticket })
  return `${settings.realtimeSocketBase.replace(/\/+$/, '')}/api/v1/chat/ws?${query}`
}

const subscribers = createListeners<[RealtimeEvent]>('[realtime] subscriber error:')

function onEvent(event: RealtimeEvent): void {
  if (event.type === 'contacts.book.invalidate') notifyContactsBookInvalidated()
  if (event.type === 'contacts.request.incoming') notifyIncomingContactRequest(event.payload.requestId)
  subscribers.call(event)
}

const core = new ConnectionCore({ fetchTicket: fetchWsTicket, buildUrl: buildWsUrl, onEvent })

const conversations = new Set<number>()
const voiceChannels = new Set<string>()
/** A call cannot wait for its user to try again, so its commands wait for the connection. */
let callCommands: CallCommand[] = []

// The first listener of all: the service knows what this client follows before anything else is said.
core.onOpen(() => {
  for (const id of conversations) core.sendJson({ action: 'subscribe', conversation_id: id })
  for (const id of voiceChannels) core.sendJson({ action: 'subscribe_voice_channel', community_id: id })
  const waiting = callCommands
  callCommands = []
  waiting.forEach(sendCallCommand)
})

function sendCallCommand(command: CallCommand): void {
  if (!core.sendJson(command)) callCommands.push(command)
}

export const messengerRealtime = {
  connect: (userId: string): Promise<void> => core.start(userId),

  disconnect(): void {
    core.stop()
    conversations.clear()
    voiceChannels.clear()
    callCommands = [] // or the next user would make these calls
  },

  reconnect: core.reconnect.bind(core),
  notifyNetworkOffline: (): void => core.notifyNetworkOffline(),

  /** Every event of the service, in the order in which they come. Answers how to stop, like the two below. */
  subscribe: subscribers.add,
  onConnectionStateChange: core.onStateChange.bind(core),
  onConnectionOpen: core.onOpen,

  subscribeConversation(id: number): void {
    if (!(id > 0)) return
    conversations.add(id)
    core.sendJson({ action: 'subscribe', conversation_id: id })
  },
  unsubscribeConversation(id: number): void {
    conversations.delete(id)
    core.sendJson({ action: 'unsubscribe', conversation_id: id })
  },

  subscribeVoiceChannel(id: string): void {
    if (!id) return
    voiceChannels.add(id)
    core.sendJson({ action: 'subscribe_voice_channel', community_id: id })
  },
  unsubscribeVoiceChannel(id: string): void {
    voiceChannels.delete(id)
    core.sendJson({ action: 'unsubscribe_voice_channel', community_id: id })
  },
  sendVoiceStatus(id: string, muted: boolean, deafened: boolean): void {
    core.sendJson({ action: 'voice_status', community_id: id, payload: { muted, deafened } })
  },

  sendCallInvite: (calleeId: string, type: 'audio' | 'video'): void =>
    sendCallCommand({ action: 'call_invite', payload: { callee_id: calleeId, type } }),
  sendCallAccept: (callId: string): void =>
    sendCallCommand({ action: 'call_accept', payload: { call_id: callId } }),
  sendCallReject: (callId: string, reason?: string): void =>
    sendCallCommand({ action: 'call_reject', payload: { call_id: callId, reason } }),
  sendCallHangUp: (callId: string): void =>
    sendCallCommand({ action: 'call_hang_up', payload: { call_id: callId } }),
  sendCallCancel(): void {
    const waiting = callCommands.findIndex(({ action }) => action === 'call_invite')
    // Nobody's phone rings for a call that was given up before the line was back.
    if (waiting >= 0) callCommands.splice(waiting, 1)
    else sendCallCommand({ action: 'call_cancel' })
  },
  sendCallAddParticipant: (callId: string, userId: string): void =>
    sendCallCommand({
      action: 'call_add_participant',
      payload: { call_id: callId, new_participant_id: userId },
    }),
  sendCallRemoveParticipant: (callId: string, userId: string): void =>
    sendCallCommand({ action: 'call_remove_participant', payload: { call_id: callId, user_id: userId } }),
}
