// What is read beside the history itself: shared media, comments, link previews; and complaints.
import { ownConversation, ownMessage } from './chat'
import { previewOf } from './linkPreviews'
import { page } from './pages'
import { numbers, Refusal, signedIn } from './router'
import { commentsOf, isRecording } from './views'
import { findMessage, type Message } from './world'

/**
 * The `g` flag makes `match` return each address in a text instead of the first with its details.
 * `search` pays no heed to the flag, so one constant can serve both uses.
 */
const links = /https?:\/\/[^\s<>"«»]+/g

/**
 * Builds a test for messages with at least one attachment of the given kinds. Stickers and
 * recordings are turned away even when their attachment would fit. The closing `=== true` makes a
 * message without attachments give false and not undefined.
 */
const holds =
  (...kinds: string[]) =>
  (message: Message) =>
    message.type !== 'sticker' &&
    !isRecording(message) &&
    message.attachments?.some(({ type }) => kinds.includes(type)) === true

/** Which messages the tabs of shared media show. */
const shared: Record<string, (message: Message) => boolean> = {
  photo: holds('image'),
  video: holds('video'),
  voice: isRecording,
  file: holds('file', 'audio'),
  // `search` gives -1 when nothing matches, and 0 is a hit at the very start of the text.
  link: ({ body, type }) => type === 'text' && body.search(links) >= 0,
}

export const sharedRoutes = [
  signedIn('GET /v1/chat/conversations/:id/shared', (call) => {
    const kind = call.query.get('kind') ?? ''
    const wanted = shared[kind]
    if (!wanted) throw new Refusal(400, 'invalid_kind')
    const { data, messages, meta } = page(call, wanted)
    if (kind !== 'link') return { data, meta }
    // A message with two links becomes two entries with the same `message_id`, so a page can hold
    // more entries than messages. `url` comes after the spread and so wins over one in the
    // preview.
    return {
      data: messages.flatMap((message) =>
        (message.body.match(links) ?? []).map((url) => ({
          ...message.linkPreview,
          url,
          message_id: message.id,
          created_at: new Date(message.createdAt).toISOString(),
        })),
      ),
      meta,
    }
  }),
  signedIn('GET /v1/chat/conversations/:id/comments', (call) => {
    const { conversation } = ownConversation(call)
    // Ids that are not found in this conversation are left out without an error.
    return {
      data: numbers((call.query.get('message_ids') ?? '').split(','))
        .map((id) => findMessage(conversation, id))
        .filter((message) => message !== undefined)
        .map((message) => ({ message_id: message.id, comments: commentsOf(conversation, message) })),
    }
  }),
  signedIn('POST /v1/chat/complaints', (call) => {
    const { conversation_id: id, message_id: mid } = call.body
    // `ownMessage` looks for its ids among the path parameters, so the ones from the body are put
    // there, as strings.
    const { message } = ownMessage({ ...call, params: { id: String(id), mid: String(mid) } })
    if (message.senderId === call.me.id) throw new Refusal(400, 'cannot_report_self')
    if (message.type === 'system') throw new Refusal(400, 'cannot_report_system')
  }),
  signedIn('GET /v1/chat/link-preview', ({ world, query }) => {
    const preview = previewOf(world, query.get('url') ?? '')
    if (!preview) throw new Refusal(400, 'invalid_url')
    return preview
  }),
]
