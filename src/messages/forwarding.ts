// Forwarding messages once, however often it is tried: the service can't tell a second try from a second forward.
import { useConversationsStore } from './conversationsStore'
import { isTempMessageId } from './messageRules'
import { useMessagesStore } from './messagesStore'
import { forwardMessages } from './repository/messages'

/** The newest message of each chat when the messages, picked at one time, were first forwarded to it */
const firstTries = new WeakMap<readonly number[], Map<number, number>>()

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
        ({ id, isForwarded, type, content }) =>
          isForwarded &&
          id > before &&
          !isTempMessageId(id) &&
          type === last?.type &&
          content === last.content,
      )
    if (isThere) return
  }
  await forwardMessages(target, messageIds, source)
}
