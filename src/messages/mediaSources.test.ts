/*
 * Checks which address is chosen for an attachment's picture, poster and video, which signed
 * addresses are requested beforehand, and how messages are filtered, merged and searched for the
 * viewer. The lookups passed in are plain functions that return labelled strings, so an expected
 * value such as "cached full m" names both the source that won and the id it was asked for. Table
 * rows spread a shared base attachment and change only the fields that decide the outcome.
 */
import { expect, it } from 'vitest'
import type { Message, MessageAttachment, MessageType } from '@/data/types'
import {
  attachmentIndexInMessage,
  bubbleImageUrl,
  galleryItemsForConversation,
  mergeMessagesById,
  posterUrl,
  signedUrlRequestsForAttachment,
  videoSourceUrl,
} from './mediaSources'

const file: MessageAttachment = {
  id: 1,
  mediaId: 'm',
  type: 'image',
  fileName: '',
  fileSize: 1,
  mimeType: '',
  isVideoCircle: false,
}
const video: MessageAttachment = { ...file, type: 'video' }
const onPhone = 'https://localhost/_capacitor_file_/data/messenger-outbox/c/0'

/**
 * Without a variant the label reads "file", because the code under test passes a variant only for
 * thumbnails.
 */
const signed = (id: string, variant = 'file') => `signed ${variant} ${id}`
const nothing = () => null
const cached = (id: string, kind: string) => `cached ${kind} ${id}`
const only = (kind: string) => (id: string, other: string) => (other === kind ? cached(id, kind) : null)

// Order matters here: a blob address beats even a full cache, while the phone's file counts only
// as long as the media id is empty. With only the full file cached, a picture that has a thumbnail
// id still gets the signed thumbnail, since both thumbnail sources are tried before the full file.
it.each([
  [{ ...file, localUrl: 'blob:picked' }, cached, 'blob:picked'],
  [{ ...file, mediaId: '', localUrl: onPhone }, nothing, onPhone],
  [{ ...file, localUrl: onPhone }, nothing, 'signed file m'],
  [{ ...file, thumbnailMediaId: 't' }, cached, 'cached thumbnail t'],
  [{ ...file, thumbnailMediaId: 't' }, only('full'), 'signed thumbnail t'],
  [file, only('full'), 'cached full m'],
  [{ ...file, mediaId: '' }, nothing, null],
])('shows the picture %#', (attachment, cache, address) => {
  expect(bubbleImageUrl(attachment, signed, cache)).toBe(address)
})

it.each([
  [
    { ...video, localUrl: 'blob:poster', localVideoUrl: 'blob:video', localPreviewIsVideo: false },
    'blob:poster',
    'blob:video',
  ],
  [{ ...video, localVideoUrl: 'blob:video', localPreviewIsVideo: true }, null, 'blob:video'],
  [{ ...video, mediaId: '', localUrl: onPhone, localPreviewIsVideo: true }, null, onPhone],
  [{ ...video, thumbnailMediaId: 't' }, 'signed thumbnail t', 'signed file m'],
])('shows the video %#', (attachment, poster, source) => {
  expect(posterUrl(attachment, signed, nothing)).toBe(poster)
  expect(videoSourceUrl(attachment, signed, nothing)).toBe(source)
})

// A picture with a thumbnail needs no signed file, but a video needs both, one for its poster and
// one for playback.
it.each([
  [{ ...file, localUrl: 'blob:picked' }, []],
  [{ ...file, thumbnailMediaId: 't' }, ['thumbnail t']],
  [file, ['file m']],
  [{ ...video, thumbnailMediaId: 't' }, ['thumbnail t', 'file m']],
])('has signed what it shows %#', (attachment, requests) => {
  expect(signedUrlRequestsForAttachment(attachment).map(({ id, kind }) => `${kind} ${id}`)).toEqual(requests)
})

/**
 * Attachments default to type "file" with an empty MIME type, so each case must state what makes
 * it a picture or video.
 */
const message = (id: number, type: MessageType, ...attachments: Partial<MessageAttachment>[]) =>
  ({
    id,
    conversationId: 1,
    senderId: 'anna',
    type,
    content: ' Look ',
    createdAt: '',
    attachments: attachments.map((one) => ({ ...file, type: 'file', ...one })),
  }) as Message

it('puts pictures into the viewer, however they were sent, and stickers never', () => {
  const messages = [
    message(1, 'file', { mimeType: 'image/png' }, { mimeType: 'application/pdf' }),
    message(2, 'image', { type: 'sticker' }, { type: 'video' }, { mediaId: 'old' }),
    message(3, 'sticker', { type: 'image' }),
    { ...message(4, 'image', { type: 'image' }), conversationId: 2 },
    message(5, 'image', { mimeType: 'application/pdf' }),
    message(6, 'video_circle', { type: 'video', isVideoCircle: true, mediaId: 'circle' }),
    message(7, 'video_circle', { type: 'video', isVideoCircle: true, mediaId: '' }),
  ]
  const keys = (kind: 'image' | 'video') =>
    galleryItemsForConversation(messages, 1, kind, 'anna', nothing).map(({ key }) => key)
  // Keys are message id and position among all attachments, not among the matches: the untyped
  // third attachment of message 2 is "2-2".
  expect(keys('image')).toEqual(['1-0', '2-2'])
  expect(keys('video')).toEqual(['2-1', '6-0'])
})

it('finds an attachment again in a newer copy of its message', () => {
  const { attachments } = message(1, 'image', { id: 7, mediaId: '' }, { id: 8, mediaId: 'b' })
  const find = (attachment: Partial<MessageAttachment>) =>
    attachmentIndexInMessage({ attachments }, { ...file, ...attachment })
  // Spreading makes new objects, so matches come from the media id, then the id. The third case
  // must skip the first attachment although both media ids are empty; the last matches nothing and
  // falls back to 0.
  expect(
    [attachments[1]!, { mediaId: 'b' }, { id: 8, mediaId: '' }, { id: -1, mediaId: '' }].map(find),
  ).toEqual([1, 1, 1, 0])
})

// Ids 5, 3 and 3, 2 come out as 2, 3, 5.
it('keeps the copies that it holds when older pictures come in', () => {
  const held = [message(5, 'image'), message(3, 'image')]
  expect(mergeMessagesById(held, [message(3, 'image'), message(2, 'image')])).toEqual([
    expect.objectContaining({ id: 2 }),
    held[1],
    held[0],
  ])
})
