// What can be done with a message.
import type { Message } from '@/data/types'
import { isTempMessageId } from '@/messages/messageRules'

export type MessageAction =
  'retry' | 'reply' | 'edit' | 'copy' | 'forward' | 'pin' | 'select' | 'report' | 'delete'

/** The service does not have it yet, or never got it. */
const isPending = ({ id, status }: Message): boolean => status === 'sending' || isTempMessageId(id)

const isOwn = ({ senderId }: Message, viewerId: string): boolean => viewerId !== '' && senderId === viewerId

export const canReact = (message: Message): boolean => message.type !== 'system' && !isPending(message)

export const canDeleteForEveryone = (message: Message, viewerId: string): boolean =>
  isOwn(message, viewerId) && !isPending(message)

/** In two groups: what is done with a message, and what is done against it. */
export function messageActions(message: Message, viewerId: string): [MessageAction[], MessageAction[]] {
  if (message.type === 'system') return [[], ['delete']]
  const own = isOwn(message, viewerId)
  const isText = message.type === 'text'
  const pending = isPending(message)
  const offered: [MessageAction, boolean][] = [
    ['retry', own && message.status === 'failed'],
    ['reply', !pending],
    ['edit', !pending && own && isText],
    ['copy', !pending && isText],
    ['forward', !pending],
    ['pin', !pending],
    ['select', !pending],
  ]
  return [
    offered.flatMap(([action, shown]) => (shown ? action : [])),
    own ? ['delete'] : ['report', 'delete'],
  ]
}
