// Written-down lines become messages.
import { systemMessage } from '../chat'
import { previewOf } from '../linkPreviews'
import { mediaIn } from '../media'
import {
  nextId,
  personByNickname,
  type Attachment,
  type Conversation,
  type Message,
  type Person,
  type World,
} from '../world'
import type { Details, Line } from './chats'
import { voicePeaks } from './voice'

/**
 * Turns short written tuples of speaker, text and details into full messages at the end of a
 * conversation. addLines keeps a running clock and a map of named messages, and hands both to
 * addLine, which builds and stores one message at a time. The fields that depend on the kind of
 * message come from systemMessage for events and from content for the rest. Nicknames and file
 * names are looked up in the world, and an unknown one throws. startOf and addLines must count the
 * gaps alike, with one minute where none is given, or the last line would not end up as old as
 * asked.
 */
const minute = 60_000

/**
 * Throws instead of returning undefined, so a misspelt nickname in the seeds stops the seeding at
 * once and callers can read the id without a check.
 */
export function person(world: World, nickname: string): Person {
  const found = personByNickname(world, nickname)
  if (!found) throw new Error(`No seeded person is called ${nickname}`)
  return found
}

/**
 * Each use gets a fresh attachment id while mediaId stays the shared name, so one photo sent in
 * two messages makes two attachments of the same file. Width and height are undefined for media
 * without a size, such as sounds and text files. The type is the caller's word and is not derived
 * from the MIME type.
 */
function attach(world: World, name: string, type: string): Attachment {
  const media = mediaIn(world).get(name)
  if (!media) throw new Error(`No seeded file is called ${name}`)
  return {
    id: nextId(world),
    mediaId: name,
    type,
    fileName: media.fileName,
    width: media.width,
    height: media.height,
  }
}

/**
 * Gives just the fields that differ from a plain text message; addLine spreads them over its
 * defaults. The first matching detail wins, in the order photos, sticker, circle, file, voice, so
 * a line that names two kinds gets one. Except for voice, the written text stays as the body and
 * serves as a caption.
 */
function content(
  world: World,
  text: string,
  { photos, file, voice, sticker, circle }: Details,
): Partial<Message> {
  if (photos) return { type: 'image', attachments: photos.map((name) => attach(world, name, 'image')) }
  if (sticker) return { type: 'sticker', attachments: [attach(world, sticker, 'sticker')] }
  if (circle) {
    // The poster is found by naming alone: circle-hello gets circle-hello-poster. attach checks
    // the video's name but nothing here looks up the poster, so a new circle needs both entries in
    // the seeded media.
    const video = { ...attach(world, circle, 'video'), seconds: 4, thumbnailId: `${circle}-poster` }
    return { type: 'video_circle', seconds: video.seconds, attachments: [video] }
  }
  if (file) return { type: 'file', attachments: [attach(world, file, 'file')] }
  if (voice) {
    // The length doubles as the file's name: voice 9 attaches voice-9 and lasts nine seconds. A
    // length with no such media throws in attach. The written words move to spoken and the body is
    // emptied, so they are not shown as a caption.
    const sound = { ...attach(world, `voice-${voice}`, 'audio'), seconds: voice }
    return {
      type: 'voice',
      body: '',
      spoken: text,
      seconds: voice,
      peaks: voicePeaks(voice),
      attachments: [sound],
    }
  }
  // Only the first address in the text gets a preview, and it runs up to the next whitespace. Text
  // without one gets null.
  const address = /https?:\/\/\S+/.exec(text)?.[0]
  return { linkPreview: address ? previewOf(world, address) : null }
}

/**
 * Builds one message, appends it and records what later lines need: the sender's last activity and
 * the message's name. It relies on being called in the order of time, since it pushes without
 * sorting.
 */
function addLine(
  world: World,
  conversation: Conversation,
  line: Line,
  at: number,
  named: Map<string, Message>,
) {
  const [by, written, details = {}] = line
  // The origin is put in before content looks for an address, so a preview is made for the address
  // as the message will show it.
  const text = written.replace('https://parlivo.example', world.origin)
  const sender = person(world, by)
  // People are written as one string with single spaces between them: "anna yanka" becomes two
  // ids, in that order.
  const ids = (nicknames: string) => nicknames.split(' ').map((nickname) => person(world, nickname).id)
  const { event, targets = [], params, replyTo, quote, edited, forwardedFrom, pinnedBy, reactions } = details
  // The spread at the end must stay last, since it replaces the default type and, for voice, the
  // body. An event takes the place of content altogether, so photos or a voice on the same line
  // would be ignored. A pinned message counts as pinned at the moment it was written.
  const message: Message = {
    id: nextId(world),
    conversationId: conversation.id,
    senderId: sender.id,
    type: 'text',
    body: text,
    createdAt: at,
    edited,
    quote,
    replyTo: replyTo ? named.get(replyTo)?.id : undefined,
    forwardedFrom: forwardedFrom && person(world, forwardedFrom).id,
    pinned: pinnedBy ? { at, by: person(world, pinnedBy).id } : undefined,
    reactions: reactions && new Map(Object.entries(reactions).map(([emoji, people]) => [emoji, ids(people)])),
    ...(event
      ? systemMessage(
          sender,
          event,
          targets.map((nickname) => person(world, nickname).id),
          params,
        )
      : content(world, text, details)),
  }
  conversation.messages.push(message)
  // One person speaks in several conversations, and these need not be written in the order of
  // time. The maximum keeps older lines from moving the last visit back.
  sender.lastSeenAt = Math.max(sender.lastSeenAt, at)
  // A message gets its name only after it is built, so a reply can point to earlier lines alone.
  // An unknown name in replyTo does not throw; the message simply has no reply. If a name is used
  // twice, later replies find the newer message.
  if (details.as) named.set(details.as, message)
}

/** When the first of these lines was written, if the last one is so many minutes old. */
export const startOf = (lines: Line[], ended: number, now: number) =>
  now - (ended + lines.reduce((sum, [, , details]) => sum + (details?.after ?? 1), 0)) * minute

/** Writes them from the conversation's beginning on. */
export function addLines(world: World, conversation: Conversation, lines: Line[]) {
  // The names live for one call, so two conversations can use the same name without meeting.
  const named = new Map<string, Message>()
  // The clock starts at the conversation's creation and the first line's own gap is added too.
  // With gaps of 1, 2 and 1 minutes and an end 48 minutes ago, startOf gives 52 minutes ago, and
  // the messages fall 51, 49 and 48 minutes ago.
  let at = conversation.createdAt
  for (const line of lines) {
    at += (line[2]?.after ?? 1) * minute
    addLine(world, conversation, line, at, named)
  }
}
