// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { memoryFiles, type MemoryFiles } from '@/core/platform/memoryFiles'
import { provideDeviceFiles } from '@/core/platform/files'
import { fakeService, type Asked } from '@/core/session/fakeService'
import { resetUserData } from '@/core/userDataReset'
import { openTestDatabase } from '@/data/sqlite/memory'
import type { Message, MessageAttachment } from '@/data/types'
import { loadVoiceMedia, prefetchVoiceMedia } from './voiceLoader'

let phone: MemoryFiles
let asked: Asked[]
let canSign = true
const download = vi.fn<() => Promise<Response>>()
const calls = () => asked.map(({ call }) => call)

/**
 * Has just the fields that the loader reads, hence the cast. The codec parameter is there to be
 * cut off: the source must say plain `audio/mp4`.
 */
const note = (id: number, attachment: Partial<MessageAttachment> = {}) =>
  ({
    id,
    conversationId: 1,
    type: 'voice',
    attachments: [{ mediaId: `m${id}`, mimeType: 'audio/mp4;codecs=mp4a', ...attachment }],
  }) as Message

beforeEach(async () => {
  await openTestDatabase()
  phone = memoryFiles()
  provideDeviceFiles(phone)
  canSign = true
  // Calls to the service end here, while signed and blob addresses go through the global `fetch`.
  // The different bodies, "direct" and "hello", tell which way a recording came.
  asked = fakeService(({ call }) => {
    if (call.startsWith('GET')) return { status: 200, body: new Blob(['direct']) }
    return canSign
      ? { status: 200, body: { access_url: 'signed', expires_at: Date.now() + 3_600_000 } }
      : { status: 500 }
  })
  // The body of a response can be read once, so each download gets a new one.
  download.mockImplementation(async () => new Response(new Blob(['hello'])))
  vi.stubGlobal('fetch', download)
})
afterEach(async () => {
  // The phone must still be provided at this point, or the reset would find no device files to
  // clear. It also gives the loader a new map of running loads.
  await resetUserData()
  provideDeviceFiles(null)
  download.mockReset()
})

it('fetches a note once for a phone, and again when its file is gone', async () => {
  // The second call finds the first one's promise in the running loads and shares it, so there is
  // a single download.
  const [first] = await Promise.all([loadVoiceMedia(note(1)), loadVoiceMedia(note(1))])
  expect(first).toMatchObject({
    mimeType: 'audio/mp4',
    nativeFileUri: expect.stringMatching(/voice\/1\.m4a$/),
  })
  expect(await loadVoiceMedia(note(1))).toEqual(first)
  expect(download).toHaveBeenCalledTimes(1)
  // The files go but the rows of the database stay; a row without its file must count as a miss.
  phone.files.clear()
  expect(await loadVoiceMedia(note(1))).toEqual(first)
  expect(download).toHaveBeenCalledTimes(2)
})

it('downloads a note from the chat when there is no address for it', async () => {
  canSign = false
  const source = await loadVoiceMedia(note(2))
  // Signing is tried first, and only its failure leads to the request for the message's own media.
  expect(calls()).toEqual(['POST /v1/media/sign', 'GET /v1/chat/conversations/1/messages/2/media'])
  expect(await phone.files.get('messenger-voice/2.m4a')?.text()).toBe('direct')
  expect(source?.fromCache).toBe(true)
})

it('plays a note that is still being sent from its recording', async () => {
  // Ids from this range belong to messages that are not sent yet, for which the loader turns to
  // `localUrl` and leaves the service alone.
  const unsent = 8_000_000_000_000_001
  const recording = note(unsent, { mediaId: '', localUrl: 'blob:recording' })
  expect((await loadVoiceMedia(recording))?.nativeFileUri).toMatch(/\.m4a$/)
  // An address that is no blob is already a file of the phone and is handed on as it is, without a
  // copy.
  const queued = note(unsent + 1, { mediaId: '', localUrl: 'https://localhost/_capacitor_file_/voice.m4a' })
  expect((await loadVoiceMedia(queued))?.nativeFileUri).toBe(queued.attachments[0]?.localUrl)
  expect(calls()).toEqual([])
})

it('prefetches the newest notes of a chat on a phone, and none in a browser', async () => {
  // The first note is unsent and is passed over; the others have the ids 19 down to 9, of which
  // the eight newest, 19 to 12, are fetched.
  const notes = Array.from({ length: 12 }, (_, index) => note(index ? 20 - index : 8_000_000_000_000_001))
  provideDeviceFiles(null)
  prefetchVoiceMedia(notes)
  provideDeviceFiles(phone)
  prefetchVoiceMedia(notes)
  await vi.waitFor(() => expect(phone.files.size).toBe(8))
  // One signing call for each note, and none from the attempt without device files.
  expect(calls()).toHaveLength(8)
})
