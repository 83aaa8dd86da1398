// Messages that nobody wrote, with pictures that were never taken.
import type { Message, MessageAttachment } from '@/data/types'

/**
 * The default sender in mockMessage, so a mock is the viewer's own unless its fields name somebody
 * else.
 */
export const ownId = 'me'

/**
 * Messages and attachments draw from the same counter, -1 first, so no id is handed out twice
 * within one page load.
 */
let lastId = 0
/** Below zero, where the service has none */
export const nextMockId = (): number => (lastId -= 1)

/**
 * Read once when the module loads, so distances between samples are exact: minutesAgo(14) lies
 * twelve minutes before minutesAgo(2), however late each is called.
 */
const openedAt = Date.now()
export const minutesAgo = (minutes: number): string => new Date(openedAt - minutes * 60_000).toISOString()

/**
 * The given fields come last and replace the defaults, even with an explicit undefined. A mock id
 * is used up even when the fields bring their own.
 */
export const mockMessage = (fields: Partial<Message>): Message => ({
  id: nextMockId(),
  conversationId: 1,
  senderId: ownId,
  senderName: 'Вы',
  type: 'text',
  content: '',
  status: 'read',
  isEdited: false,
  pinnedAt: null,
  pinnedBy: null,
  isForwarded: false,
  forwardedFromId: null,
  forwardedFromName: null,
  createdAt: new Date().toISOString(),
  replyTo: null,
  attachments: [],
  waveformPeaks: null,
  mediaSize: null,
  durationSeconds: null,
  transcript: null,
  isListened: false,
  linkPreview: null,
  postShare: null,
  reactions: [],
  comments: null,
  threadRootId: null,
  ...fields,
})

/** A picture made on the spot. Its address lives as long as the page: the same samples are shown at each visit. */
export function placeholderImageUrl(
  width: number,
  height: number,
  from: string,
  to: string,
  text?: string,
): string {
  // The label scales with the picture: a height of 540 gives a font size of 77, 360 gives 51. The
  // text goes into the markup as it stands, so callers pass plain words.
  const parts = [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">`,
    '<defs><linearGradient id="g" x1="0" y1="0" x2="1" y2="1">',
    `<stop offset="0" stop-color="${from}"/><stop offset="1" stop-color="${to}"/>`,
    '</linearGradient></defs>',
    '<rect width="100%" height="100%" fill="url(#g)"/>',
    text
      ? `<text x="50%" y="50%" text-anchor="middle" dominant-baseline="middle" fill="rgba(255,255,255,0.9)" font-family="system-ui,sans-serif" font-weight="600" font-size="${Math.round(height / 7)}">${text}</text>`
      : '',
    '</svg>',
  ]
  return URL.createObjectURL(new Blob(parts, { type: 'image/svg+xml' }))
}

const colourPairs = [
  ['#9164d8', '#5b3a9e'],
  ['#2563eb', '#1e3a8a'],
  ['#db2777', '#831843'],
  ['#0d9488', '#134e4a'],
  ['#d97706', '#78350f'],
  ['#16a34a', '#14532d'],
] as const
/**
 * Shared by pictures and videos, so the colours follow the order of creation.
 */
let placeholders = 0

function nextPlaceholder(width: number, height: number, text: string): string {
  // The remainder keeps the index within the list, so the seventh placeholder has the colours of
  // the first.
  const [from, to] = colourPairs[placeholders % colourPairs.length]!
  placeholders += 1
  return placeholderImageUrl(width, height, from, to, text)
}

/** One that no service has */
export const mockAttachment = (fields: Partial<MessageAttachment>): MessageAttachment => ({
  id: nextMockId(),
  mediaId: '',
  type: 'file',
  fileName: '',
  fileSize: 0,
  mimeType: '',
  isVideoCircle: false,
  ...fields,
})

export function mockImageAttachment(fields: Partial<MessageAttachment> = {}): MessageAttachment {
  // Read out here as well as spread below, because the placeholder has to be drawn in the final
  // size.
  const { width = 540, height = 540, fileName = 'Image' } = fields
  // Cut at the first dot: 'Roof.jpg' puts 'Roof' on the picture.
  const stem = fileName.split('.')[0]!
  // A fileName or localUrl in the fields replaces the one made here, but the placeholder has been
  // drawn by then and its colour pair is used up.
  return mockAttachment({
    type: 'image',
    fileName: `${stem}.jpg`,
    mimeType: 'image/jpeg',
    width,
    height,
    localUrl: nextPlaceholder(width, height, stem),
    ...fields,
  })
}

export function mockVideoAttachment(fields: Partial<MessageAttachment> = {}): MessageAttachment {
  const { width = 540, height = 360 } = fields
  // The local address leads to a drawn picture, not a film, hence localPreviewIsVideo is false.
  return mockAttachment({
    type: 'video',
    fileName: 'video.mp4',
    mimeType: 'image/jpeg', // of its preview, which is all there is
    width,
    height,
    durationSeconds: 0,
    localUrl: nextPlaceholder(width, height, 'Video'),
    localPreviewIsVideo: false,
    ...fields,
  })
}
