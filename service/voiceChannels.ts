// Who is in the voice channels, for those who look at them.
import type { WebSocket } from 'ws'
import { findChannel, mayReadChannel } from './communityRights'
import { tellDevice } from './realtime'
import { fields, text } from './router'
import { records, type Person, type World } from './world'

interface VoiceStatus {
  muted: boolean
  deafened: boolean
}

interface VoiceChannel {
  followers: Set<WebSocket>
  users: string[]
  /** Those who show their screens. */
  streamers: string[]
  statuses: Map<string, VoiceStatus>
}

const voiceChannelsIn = records(() => new Map<string, VoiceChannel>())

function voiceChannel(world: World, id: string): VoiceChannel {
  const empty = () => ({ followers: new Set<WebSocket>(), users: [], streamers: [], statuses: new Map() })
  const channel = voiceChannelsIn(world).get(id) ?? empty()
  voiceChannelsIn(world).set(id, channel)
  return channel
}

const participantsOf = (id: string, { users, streamers, statuses }: VoiceChannel) => ({
  channel_id: id,
  users,
  streamers,
  statuses: Object.fromEntries(statuses),
})

/** `but` is a device that knows already. */
function tellChannel({ followers }: VoiceChannel, event: string, data: object, but?: WebSocket) {
  for (const device of followers) if (device !== but) tellDevice(device, event, data)
}

/** The media room of a channel tells who is there. */
export function attendChannel(world: World, id: string, users: string[], streamers: string[]) {
  if (!findChannel(world, id)) return // the room of a call
  const channel = voiceChannel(world, id)
  if (String([channel.users, channel.streamers]) === String([users, streamers])) return
  Object.assign(channel, { users, streamers })
  for (const userId of channel.statuses.keys()) if (!users.includes(userId)) channel.statuses.delete(userId)
  tellChannel(channel, 'voice.participants.update', participantsOf(id, channel))
}

/** Acts on a frame about a voice channel; frames about anything else are none of its business. */
export function handleVoiceFrame(
  world: World,
  me: Person,
  device: WebSocket,
  frame: Record<string, unknown>,
) {
  const id = text(frame.community_id) // what the clients call it
  if (!id || !mayReadChannel(world, id, me)) return
  const channel = voiceChannel(world, id)
  if (frame.action === 'subscribe_voice_channel') {
    channel.followers.add(device)
    device.once('close', () => channel.followers.delete(device))
    tellDevice(device, 'voice.participants.update', participantsOf(id, channel))
  }
  if (frame.action === 'unsubscribe_voice_channel') channel.followers.delete(device)
  if (frame.action === 'voice_status' && channel.users.includes(me.id)) {
    const { muted, deafened } = fields(frame.payload)
    const status = { muted: muted === true, deafened: deafened === true }
    channel.statuses.set(me.id, status)
    tellChannel(channel, 'voice.user.status', { channel_id: id, user_id: me.id, ...status }, device)
  }
}
