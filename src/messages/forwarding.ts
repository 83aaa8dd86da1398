// Forwarding messages once, however often it is tried: the service can't tell a second try from a second forward.
import { getSessionUserId } from '@/core/session/generation'
import type { Message } from '@/data/types'
import { useConversationsStore } from './conversationsStore'
import { isTempMessageId } from './messageRules'
import { useMessagesStore } from './messagesStore'
import { forwardMessages } from './repository/messages'

/** The newest message of each chat when the messages, picked at one time, were first forwarded to it */
const firstTries = new WeakMap<readonly number[], Map<number, number>>()

const contentOf = ({ type, content, attachments }: Message): string =>
  JSON.stringify([type, content, attachments.map(({ fileSize }) => fileSize)])

export async function forwardOnce(target: number, messageIds: number[], source: number): Promise<void> {
  const messages = useMessagesStore()
  const tries = firstTries.get(messageIds) ?? new Map<number, number>()
  firstTries.set(messageIds, tries)
  const before = tries.get(target)
  if (before === undefined) {
    const known = [
      useConversationsStore().byId.get(target)?.lastMessageId,
      ...messages.chronologicalIds(target),
    ]
    tries.set(target, Math.max(0, ...known.map((id) => (id && !isTempMessageId(id) ? id : 0))))
  } else {
    // Perhaps only the answer was lost.
    const last = messages.message(messageIds.at(-1)!)
    const isThere = messages
      .list(target)
      .some(
        (message) =>
          message.isForwarded &&
          message.senderId === getSessionUserId() &&
          message.id > before &&
          !isTempMessageId(message.id) &&
          last &&
          contentOf(message) === contentOf(last),
      )
    if (isThere) return
  }
  await forwardMessages(target, messageIds, source)
}
