// Reading, sending, editing, deleting and forwarding messages.
import { AsyncResource } from 'node:async_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import {
  addMessage,
  changed,
  listeners,
  ownConversation,
  ownMessage,
  postMessage,
  removeMessage,
  requireRight,
  right,
  tellOfEdit,
  tellOfMessage,
  type NewMessage,
} from './chat'
import { requirePosting } from './communityRights'
import { previewOf } from './linkPreviews'
import { mediaIn } from './media'
import { page, walk } from './pages'
import { tell } from './realtime'
import { fields, list, numbers, Refusal, signedIn, text, type SignedCall } from './router'
import { switchesIn, switchFor } from './switches'
import { isVisibleTo, messageFor } from './views'
import {
  findMessage,
  indexFrom,
  nextId,
  records,
  type Attachment,
  type Conversation,
  type Message,
  type World,
} from './world'

/** Messages by sender and client id: the second post of the same message finds the first. */
const sentIn = records(() => new Map<string, Message>())

/**
 * Measured in UTF-16 units, so many emoji count as two or more. Sending measures the text as it
 * came, editing after trimming.
 */
const maxLength = 5000
/**
 * The types a client may ask for; any other becomes text. The type system is absent, so nobody can
 * post a system message by naming it.
 */
const kinds = ['text', 'image', 'video', 'voice', 'video_circle', 'file', 'sticker', 'post_share']

/**
 * No attachments give undefined and not an empty list. An empty list is truthy, and the checks for
 * an empty message would take it for content.
 */
function readAttachments(world: World, value: unknown): Attachment[] | undefined {
  const sent = list(value).map(fields)
  if (sent.length === 0) return undefined
  return sent.map((one) => {
    const media = mediaIn(world).get(text(one.media_id))
    if (!media) throw new Refusal(400, 'media_not_found')
    // The attachment has an id of its own beside that of the media. Sizes and seconds that are
    // zero or no numbers become undefined.
    return {
      id: nextId(world),
      mediaId: media.id,
      type: text(one.type) || 'file',
      fileName: text(one.file_name) || media.fileName,
      width: Number(one.width) || undefined,
      height: Number(one.height) || undefined,
      seconds: Number(one.duration_seconds) || undefined,
      thumbnailId: text(one.thumbnail_media_id) || undefined,
    }
  })
}

/** An object with an address alone asks for the preview to be made here; null stands for none. */
function readPreview(world: World, value: unknown) {
  const given = fields(value)
  const url = text(given.url)
  if (url === '') return null
  // A title or an image means that the client made the preview itself, and it is kept as sent.
  // Otherwise previewOf builds one, which is null for addresses other than http and https.
  return text(given.title) || text(given.image) ? given : previewOf(world, url)
}

/**
 * Turns the request body into a message and refuses it before anything is stored. A type it
 * doesn't know or a reply to a message it can't find is no reason to refuse: the message is sent
 * as text, or without the reply and its quote.
 */
function readMessage(call: SignedCall<'id'>, conversation: Conversation): NewMessage {
  const { world, me, body } = call
  const attachments = readAttachments(world, body.attachments)
  const content = text(body.body)
  const postId = text(fields(body.post_share).postId) || undefined
  // Spaces alone are an empty text, but an attachment or a shared post is enough without words.
  // What is stored keeps its spaces.
  if (content.trim() === '' && !attachments && !postId) throw new Refusal(400, 'empty_body')
  if (content.length > maxLength) throw new Refusal(400, 'too_long')
  const original = findMessage(conversation, Number(body.reply_to_message_id))
  // In an announcement channel a reply joins the thread of the message it answers. If 11 is a
  // comment on 10, a reply to 11 has replyTo 11 but threadRoot 10, so threads never nest.
  return {
    senderId: me.id,
    type: kinds.find((kind) => kind === body.type) ?? 'text',
    body: content,
    clientId: text(body.client_message_id) || undefined,
    attachments,
    postId,
    replyTo: original?.id,
    quote: (original && text(body.quote_text)) || undefined,
    threadRoot:
      conversation.channel?.type === 'announcement' ? (original?.threadRoot ?? original?.id) : undefined,
    linkPreview: readPreview(world, body.link_preview),
    mentions: list(body.mentions)
      .map(fields)
      .map(({ user_id, offset, length }) => ({
        user_id: text(user_id),
        offset: Number(offset),
        length: Number(length),
      })),
    seconds: Number(body.duration_seconds) || attachments?.[0]?.seconds,
    peaks: text(body.waveform_peaks) || undefined,
  }
}

/** The sender hears of the message after the answer, as far as the echo switch does not say otherwise. */
async function echo({ world, me, response }: SignedCall<'id'>, conversation: Conversation, message: Message) {
  // Without a switch one copy goes out after the answer, with no extra delay.
  const { before = false, delay = 0, copies = 1 } = switchFor(switchesIn(world).echo, me.id) ?? {}
  const send = () => {
    for (let copy = 0; copy < copies; copy += 1) tellOfMessage(world, conversation, message, me)
  }
  // The listener is bound to the async context of this request, which the timer then inherits.
  // Unbound, it would run in the context of whatever emits the close event.
  if (!before)
    return response.once(
      'close',
      AsyncResource.bind(() => setTimeout(send, delay)),
    )
  send()
  await wait(150) // the socket's frame and the answer travel separately
}

/**
 * A block in either direction is enough: with two members both A against B and B against A are
 * looked up. Groups and channels are not concerned.
 */
const requireNoBlock = (world: World, conversation: Conversation) => {
  const ids = [...conversation.members.keys()]
  if (
    conversation.type === 'direct' &&
    ids.some((id) => ids.some((other) => world.people.get(id)?.blocked.has(other)))
  )
    throw new Refusal(403, 'blocked')
}

export const messageRoutes = [
  signedIn('GET /v1/chat/conversations/:id/messages', (call) => {
    // A missing parameter becomes 0, which lets the whole history pass. With a root given, the
    // root message itself belongs to the page too.
    const root = Number(call.query.get('thread_root_id'))
    // Whether there is more is told by a full page.
    return { data: page(call, ({ id, threadRoot }) => !root || threadRoot === root || id === root).data }
  }),
  signedIn('GET /v1/chat/conversations/:id/messages/:mid/context', (call) => {
    const { conversation, message } = ownMessage(call)
    // Half on each side, rounded down, and the message itself comes on top: limits 8 and 9 both
    // give at most nine messages.
    const around = Math.floor(Number(call.query.get('limit') ?? 50) / 2)
    const visible = (one: Message) => isVisibleTo(one, conversation, call.me)
    if (!visible(message)) throw new Refusal(404, 'not_found')
    const at = indexFrom(conversation.messages, message.id)
    const newer = walk(conversation.messages, at + 1, 1, around, visible)
    const older = walk(conversation.messages, at - 1, -1, around, visible)
    // The newer ones were collected walking away from the message, nearest first. Reversed, they
    // make the whole list run from newest to oldest.
    return {
      data: [...newer.found.reverse(), message, ...older.found].map((one) =>
        messageFor(call.world, conversation, one, call.me),
      ),
      meta: { has_more_before: older.more, has_more_after: newer.more },
    }
  }),
  signedIn('POST /v1/chat/conversations/:id/messages', async (call) => {
    const { world, me, body } = call
    const { conversation } = ownConversation(call)
    const clientId = text(body.client_message_id)
    // Sender and chat are part of the key, so equal client ids from two people or in two chats
    // don't meet.
    const sentKey = `${me.id}:${conversation.id}:${clientId}`
    const first = sentIn(world).get(sentKey)
    // Answered as if it were there, one that was deleted meanwhile would look sent to nobody but its sender.
    if (first && !conversation.messages.includes(first)) throw new Refusal(410, 'deleted')
    // Comes before the checks for blocks and rights: a retry is answered with the stored message
    // even if the sender could no longer post, and nobody is told twice.
    if (first) return messageFor(world, conversation, first, me)
    requireNoBlock(world, conversation)
    requirePosting(world, conversation, me)
    // Nothing is awaited between looking up the key and storing it, so two posts with the same
    // client id can't both add a message. An await in between would break that.
    const message = addMessage(world, conversation, readMessage(call, conversation))
    if (clientId !== '') sentIn(world).set(sentKey, message)
    // The others are told at once. The sender is left out here, because echo decides when and how
    // often she hears of it.
    for (const viewer of listeners(world, conversation))
      if (viewer !== me) tellOfMessage(world, conversation, message, viewer)
    await echo(call, conversation, message)
    return messageFor(world, conversation, message, me)
  }),
  signedIn('PUT /v1/chat/conversations/:id/messages/:mid', (call) => {
    const { world, me, body } = call
    const { conversation, message } = ownMessage(call)
    const content = text(body.body).trim()
    if (message.senderId !== me.id) throw new Refusal(403, 'not_yours')
    if (content === '' && !message.attachments) throw new Refusal(400, 'empty_body')
    if (content.length > maxLength) throw new Refusal(400, 'too_long')
    const before = message.body
    message.mentions = message.mentions?.filter(
      ({ offset, length }) =>
        before.slice(offset, offset + length) === content.slice(offset, offset + length),
    )
    message.body = content
    message.edited = true
    // Left out, the old preview stays even if the text has changed.
    if (body.link_preview !== undefined) message.linkPreview = readPreview(world, body.link_preview)
    tellOfEdit(world, conversation, message)
  }),
  signedIn('DELETE /v1/chat/conversations/:id/messages/:mid', (call) => {
    const { world, me, body, query } = call
    const { conversation, member, message } = ownMessage(call)
    // Whatever is not for_everyone, a missing scope included, deletes for the caller alone. The
    // body wins over the query.
    if ((text(body.scope) || query.get('scope')) === 'for_everyone') {
      if (message.senderId !== me.id && conversation.type === 'direct') throw new Refusal(403, 'not_yours')
      if (message.senderId !== me.id) requireRight(conversation, member, right.messages)
      // The filter makes a list of its own before the first comment is removed, so removing can't
      // make the loop skip one.
      if (body.delete_comments === true)
        for (const comment of conversation.messages.filter(({ threadRoot }) => threadRoot === message.id))
          removeMessage(world, conversation, comment)
      removeMessage(world, conversation, message)
    } else {
      // The message stays in the history for the others; only the caller's views leave it out, and
      // only the caller is told.
      message.deletedFor = (message.deletedFor ?? new Set()).add(me.id)
      tell(world, me.id, 'chat.message.deleted', { conversation_id: conversation.id, message_id: message.id })
    }
    changed(world, conversation)
  }),

  signedIn('POST /v1/chat/conversations/:id/forward', (call) => {
    const { world, me, body } = call
    const { conversation } = ownConversation(call)
    requireNoBlock(world, conversation)
    requirePosting(world, conversation, me)
    // The source is looked up with the caller's own access as well, so nobody can forward out of a
    // chat that is closed to them.
    const source = ownConversation({
      ...call,
      params: { id: String(body.source_conversation_id) },
    }).conversation
    for (const id of numbers(body.message_ids)) {
      const original = findMessage(source, id)
      // Such ids are passed over without an error, and the rest is still forwarded.
      if (!original || !isVisibleTo(original, source, me) || original.type === 'system') continue
      // Only the content goes along. Reply, quote, thread and mentions belong to the chat they
      // were written in and stay behind.
      const { type, body: content, attachments, linkPreview, postId, seconds, peaks } = original
      const copy = { type, body: content, attachments, linkPreview, postId, seconds, peaks }
      // A chain keeps its first author: what anna wrote and ben forwarded still names anna when
      // grace forwards it.
      const forwardedFrom = original.forwardedFrom ?? original.senderId
      postMessage(world, conversation, { ...copy, senderId: me.id, forwardedFrom })
    }
  }),
]
