// Pages of a conversation's history.
import { ownConversation } from './chat'
import type { SignedCall } from './router'
import { isVisibleTo, messageFor } from './views'
import { indexFrom, type Message } from './world'

/** Up to `limit` messages that pass, walking from an index towards newer (1) or older (-1) ones. */
export function walk(
  messages: Message[],
  from: number,
  step: 1 | -1,
  limit: number,
  passes: (message: Message) => boolean,
) {
  const found: Message[] = []
  for (let index = from; index >= 0 && index < messages.length; index += step) {
    const message = messages[index]!
    if (!passes(message)) continue
    // Tells of more only once a further passing message has turned up. With limit 2 and exactly
    // two that pass, more is false; with three it is true.
    if (found.length === limit) return { found, more: true }
    found.push(message)
  }
  return { found, more: false }
}

/** The messages that the caller's page shows, newest first. */
export function page(call: SignedCall<'id'>, passes: (message: Message) => boolean = () => true) {
  const { world, me, query } = call
  const { conversation } = ownConversation(call)
  const { messages } = conversation
  const [before, after] = [Number(query.get('before_id')), Number(query.get('after_id'))]
  // A missing parameter is 0 and counts as not given; after_id wins over before_id. Neither
  // message is itself part of its page.
  const from = after
    ? indexFrom(messages, after + 1)
    : (before ? indexFrom(messages, before) : messages.length) - 1
  // Visibility is tested inside the walk, so hidden messages neither fill up the page nor count as
  // more.
  const { found, more } = walk(
    messages,
    from,
    after ? 1 : -1,
    Number(query.get('limit') ?? 50),
    (message) => isVisibleTo(message, conversation, me) && passes(message),
  )
  // Walking towards newer ones finds the oldest first.
  if (after) found.reverse()
  return {
    messages: found,
    data: found.map((message) => messageFor(world, conversation, message, me)),
    meta: { has_more: more },
  }
}
