// What people put on a message: pins, reactions, the mark that a voice note was heard, its words.
import {
  can,
  changed,
  ownConversation,
  ownMessage,
  postMessage,
  requireRight,
  right,
  systemMessage,
} from './chat'
import { fileAnswer, mediaIn } from './media'
import { acting, tellMembers } from './realtime'
import { Answer, Refusal, signedIn, text } from './router'
import { isVisibleTo, messageFor, reactionsOf } from './views'
import type { Conversation, Message, World } from './world'

/**
 * Counted for one person on one message, so a message as a whole can carry many more emoji than
 * this.
 */
const maxReactions = 2

/**
 * Adding and taking away a reaction both end here. The event carries the complete list after the
 * change, not the difference, so the message has to be updated before this is called.
 */
function tellReactions(world: World, conversation: Conversation, message: Message) {
  const about = { message_id: message.id, reactions: reactionsOf(message) }
  tellMembers(world, conversation, 'chat.reaction.updated', about)
  changed(world, conversation)
}

export const messageMarkRoutes = [
  signedIn('PUT /v1/chat/conversations/:id/messages/:mid/pin', (call) => {
    const { world, me, body } = call
    const { conversation, member, message } = ownMessage(call)
    requireRight(conversation, member, right.messages)
    // Pinning a pinned message again replaces the time and the person.
    message.pinned = { at: Date.now(), by: me.id }
    const pinned = {
      message_id: message.id,
      pinned_by: me.id,
      pinned_at: new Date(message.pinned.at).toISOString(),
    }
    tellMembers(world, conversation, 'chat.message.pinned', pinned)
    // Only a literal false keeps the chat quiet. With notify left out, a system message that
    // points to the pinned one is posted.
    if (body.notify === false) changed(world, conversation)
    else
      postMessage(
        world,
        conversation,
        systemMessage(me, 'message_pinned', [], { pinned_message_id: message.id }),
      )
  }),
  signedIn('DELETE /v1/chat/conversations/:id/messages/:mid/pin', (call) => {
    const { conversation, member, message } = ownMessage(call)
    requireRight(conversation, member, right.messages)
    message.pinned = undefined
    tellMembers(call.world, conversation, 'chat.message.unpinned', {
      message_id: message.id,
      pinned_by: call.me.id,
    })
    changed(call.world, conversation)
  }),
  signedIn('GET /v1/chat/conversations/:id/pinned', (call) => {
    const { conversation, member } = ownConversation(call)
    // Follows the stored order, oldest first, unlike a page of history. A pinned message that the
    // caller can't see is left out.
    return {
      messages: conversation.messages
        .filter((message) => message.pinned && isVisibleTo(message, conversation, call.me))
        .map((message) => ({
          ...messageFor(call.world, conversation, message, call.me),
          message_kind: message.type,
        })),
      can_manage: can(conversation, member, right.messages),
    }
  }),

  signedIn('POST /v1/chat/conversations/:id/messages/:mid/reactions', (call) => {
    const { world, me, body } = call
    const { conversation, message } = ownMessage(call)
    const emoji = text(body.emoji).trim()
    if (emoji === '') throw new Refusal(400, 'no_emoji')
    const reactions = (message.reactions ??= new Map<string, string[]>())
    // Counts the emoji under which the caller already stands, before the new one is added. With 👍
    // and heart the count is 2, so a third, different emoji is refused with 409.
    const mine = [...reactions.values()].filter((people) => people.includes(me.id)).length
    const people = reactions.get(emoji) ?? []
    // Has to come before the limit: somebody with two reactions who repeats one of them gets a
    // plain success without an event, not a 409.
    if (people.includes(me.id)) return
    if (mine >= maxReactions) throw new Refusal(409, 'too_many_reactions')
    reactions.set(emoji, [...people, me.id])
    // The author's member entry holds a single reaction, the latest from somebody else. An author
    // who is no longer a member has no entry to write to.
    const author = conversation.members.get(message.senderId)
    if (author && message.senderId !== me.id)
      author.reaction = { emoji, by: me.id, messageId: message.id, at: Date.now() }
    tellReactions(world, conversation, message)
  }),
  signedIn('DELETE /v1/chat/conversations/:id/messages/:mid/reactions/:emoji', (call) => {
    const { conversation, message } = ownMessage(call)
    const { emoji } = call.params
    const left = (message.reactions?.get(emoji) ?? []).filter((id) => id !== call.me.id)
    // An emoji whose last person is gone leaves the map, so that no empty list stays behind.
    if (left.length > 0) message.reactions?.set(emoji, left)
    else message.reactions?.delete(emoji)
    const author = conversation.members.get(message.senderId)
    const shown = author?.reaction
    // Cleared only if it shows exactly this reaction. After 👍 and then heart from the same person
    // it holds heart, and taking 👍 away leaves it alone.
    if (author && shown?.messageId === message.id && shown.by === call.me.id && shown.emoji === emoji)
      author.reaction = null
    tellReactions(call.world, conversation, message)
  }),

  signedIn('GET /v1/chat/conversations/:id/messages/:mid/media', (call) => {
    const { message } = ownMessage(call)
    // Only the first attachment can be read this way. Access goes through the message, not through
    // a signed address that expires.
    const media = mediaIn(call.world).get(message.attachments?.[0]?.mediaId ?? '')
    if (!media) throw new Refusal(404, 'media_not_found')
    return fileAnswer(media, call.request.headers.range)
  }),
  signedIn('PUT /v1/chat/conversations/:id/messages/:mid/listened', (call) => {
    const { conversation, message } = ownMessage(call)
    message.listened = true
    tellMembers(call.world, conversation, 'chat.message.listened', { message_id: message.id })
    changed(call.world, conversation)
  }),
  // Nobody listens here: only the seeded voice notes have their words written down.
  signedIn('POST /v1/chat/conversations/:id/messages/:mid/transcribe', (call) => {
    const { conversation, message } = ownMessage(call)
    if (!message.spoken) throw new Refusal(404, 'no_transcript')
    if (message.transcript) return {}
    // The transcript is set when the delay is over, so until then the message has none. The 202
    // has an empty body; the words arrive with the event.
    const write = () => {
      message.transcript = message.spoken
      const about = { message_id: message.id, transcript: message.transcript }
      tellMembers(call.world, conversation, 'chat.message.updated', about)
      changed(call.world, conversation)
    }
    // A timer keeps the async context it is created in, so the exit has to wrap the setTimeout
    // call and not the body of write.
    acting.exit(() => setTimeout(write, 1200)) // whoever has asked is told, too
    return new Answer(202, {})
  }),
]
