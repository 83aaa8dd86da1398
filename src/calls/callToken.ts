// The way into a media room: that of a call, or a voice channel.
import { chatRequest } from '@/data/chatTransport'
import { fieldsOf, trimmed } from '@/data/wireFields'

export interface CallTokenOptions {
  /** The user's own id, which is the default, or that id followed by "-screen" */
  identity?: string
  name?: string
  /** What may be shown and said, when it is not everything */
  sources?: string[]
}

export interface CallTokenGrant {
  token: string
  /** Of the media server */
  url: string
}

const patienceMs = 15_000

export async function fetchCallToken(
  roomName: string,
  options: CallTokenOptions = {},
): Promise<CallTokenGrant> {
  const answer = await chatRequest('/v1/chat/media-rooms/token', {
    method: 'POST',
    body: { room_name: roomName, ...options },
    timeoutMs: patienceMs,
  })
  const grant = fieldsOf(answer)
  return { token: trimmed(grant?.token), url: trimmed(grant?.url) }
}
