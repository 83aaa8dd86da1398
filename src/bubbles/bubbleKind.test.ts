// @vitest-environment node
import { expect, it } from 'vitest'
import { sampleAttachment, sampleMessage } from '@/data/sampleRecords'
import type { AttachmentType, MessageType } from '@/data/types'
import { bubbleKind, isBareAlbum } from './bubbleKind'

const message = (type: MessageType, attachments: AttachmentType[], content: string | null = null) =>
  sampleMessage({ type, content, attachments: attachments.map((one) => sampleAttachment({ type: one })) })

// Text and voice are decided by type alone, whatever is attached. Stickers, circles and post
// shares without an attachment fall back to a label, while an image stays media even with nothing
// attached.
it.each<[MessageType, AttachmentType[], string]>([
  ['text', ['image'], 'text'],
  ['voice', [], 'voice'],
  ['sticker', ['sticker'], 'sticker'],
  ['sticker', [], 'label'],
  ['video_circle', ['video'], 'circle'],
  ['video_circle', [], 'label'],
  ['image', [], 'media'],
  ['post_share', ['file'], 'media'],
  ['post_share', [], 'label'],
])('draws a %s message with %j as %s', (type, attachments, kind) => {
  expect(bubbleKind(message(type, attachments))).toBe(kind)
})

it('draws a post only where a message names one', () => {
  const postShare = { postId: 'p1' }
  expect(bubbleKind(sampleMessage({ type: 'post_share', postShare }))).toBe('postShare')
  // The type has to agree as well: a post attached to an image message is ignored.
  expect(bubbleKind(sampleMessage({ type: 'image', postShare }))).toBe('media')
})

it('knows a circle by its attachment, unless it comes with a text', () => {
  // The flag turns an ordinary video into a circle, but a text message is settled before its
  // attachments are looked at.
  const attachments = [sampleAttachment({ type: 'video', isVideoCircle: true })]
  expect(bubbleKind(sampleMessage({ type: 'video', attachments }))).toBe('circle')
  expect(bubbleKind(sampleMessage({ type: 'text', attachments }))).toBe('text')
})

it('leaves out the bubble only around pictures and videos without words', () => {
  // A single space is trimmed away and counts as no words.
  expect(isBareAlbum(message('image', ['image', 'video'], ' '))).toBe(true)
  expect(isBareAlbum(message('image', ['image'], 'Look'))).toBe(false)
  expect(isBareAlbum(message('image', ['image', 'file']))).toBe(false)
  // This message is of the media kind too, and every() is true for an empty list, so only the
  // length check rules it out.
  expect(isBareAlbum(message('image', []))).toBe(false)
})
