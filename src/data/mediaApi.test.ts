/*
 * Runs the media calls against a fake chat service and compares the recorded requests, or the
 * converted answers, with what is expected. `fakeService` gives back the list that its requests
 * are added to, so a test can also show that nothing was sent. The tests that build addresses
 * overwrite the shared `settings.chatApiBase`, and the debug test writes to `localStorage`;
 * `afterEach` restores the one and clears the other.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { endUserSession, StaleSessionError } from '@/core/session/generation'
import { fakeService } from '@/core/session/fakeService'
import { settings } from '@/core/settings'
import {
  deleteMedia,
  mediaDebugLog,
  mediaFileUrl,
  shortUrlForLog,
  signMedia,
  uploadChatMedia,
  uploadMediaFile,
} from './mediaApi'

const { chatApiBase } = settings
afterEach(() => {
  settings.chatApiBase = chatApiBase
  localStorage.clear()
})

it('sends the file, and what to cut from it only when there is something to cut', async () => {
  const asked = fakeService(() => ({ status: 200, body: { media_id: 'm' } }))
  const file = new File(['x'], 'x.mp4')
  await uploadMediaFile(file, { mute: false, trimStart: 0 })
  await uploadMediaFile(file, { mute: true, trimStart: 1.5, trimEnd: 4 })
  expect(await uploadChatMedia(file)).toEqual({ media_id: 'm' })
  // `formWith` appends the file first, so `slice(1)` leaves only the fields of the cut. A
  // `trimStart` of 0 is not sent, because only values above zero are.
  expect(asked.map(({ body }) => [...(body as FormData)].slice(1))).toEqual([
    [],
    [
      ['mute', 'true'],
      ['trim_start', '1.5'],
      ['trim_end', '4'],
    ],
    [],
  ])
})

it.each([uploadMediaFile, uploadChatMedia])(
  'keeps to itself what the camera wrote down: %o',
  async (upload) => {
    const asked = fakeService(() => ({ status: 200, body: {} }))
    const place = new TextEncoder().encode('53.9022 N')
    // A JPEG comment segment: its two length bytes count themselves too, so the 9 bytes of text
    // give 11. Only the start and end markers may be left after the upload.
    const note = [0xff, 0xfe, 0, place.length + 2, ...place]
    await upload(new File([Uint8Array.of(0xff, 0xd8, ...note, 0xff, 0xd9)], 'home.jpg'))
    const sent = (asked[0]!.body as FormData).get('file') as File
    expect([...new Uint8Array(await sent.arrayBuffer())]).toEqual([0xff, 0xd8, 0xff, 0xd9])
    expect(sent.name).toBe('home.jpg')
  },
)

it('sends nothing under the name of whoever signs in meanwhile', async () => {
  const asked = fakeService(() => ({ status: 200, body: {} }))
  // Not awaited yet: the session ends while the file is still being prepared, before anything is
  // posted.
  const sending = uploadChatMedia(new File(['x'], 'x.jpg'))
  endUserSession()
  await expect(sending).rejects.toThrow(StaleSessionError)
  expect(asked).toEqual([])
})

it.each([
  [undefined, { expires_in_seconds: 3600 }],
  [60, { expires_in_seconds: 60 }],
  [{ thumbnail: true }, { expires_in_seconds: 3600, thumbnail: true }],
  [{ previewEdge: 0 }, { expires_in_seconds: 3600 }],
  [{ previewEdge: 96 }, { expires_in_seconds: 3600, preview_edge: 96 }],
])('signs with %j', async (options, fields) => {
  // `expires_at` is in seconds here; it is not above 1e12, so it is multiplied by 1000.
  const asked = fakeService(() => ({
    status: 200,
    body: { access_url: 'u', expires_at: 1_700_000_000, mime_type: 'image/png' },
  }))
  expect(await signMedia('m', options)).toEqual({
    accessUrl: 'u',
    expiresAtMs: 1_700_000_000_000,
    mimeType: 'image/png',
  })
  expect(asked[0]!.body).toEqual({ media_id: 'm', ...fields })
})

it('takes an expiry in milliseconds as it is', async () => {
  fakeService(() => ({ status: 200, body: { access_url: 'u', expires_at: 1_700_000_000_000 } }))
  expect((await signMedia('m')).expiresAtMs).toBe(1_700_000_000_000)
})

it('deletes one file and nothing else, whatever its id looks like', async () => {
  const asked = fakeService(() => ({ status: 204 }))
  // The slash at the end and then `/api` are taken off before `/api/v1` is added, so both forms of
  // the base give the same address.
  settings.chatApiBase = 'https://chat.test/api/'
  await deleteMedia('')
  await deleteMedia('a/../b?c')
  // Encoding leaves dots as they are, and a bare `..` would climb out of the folder of files, so
  // it has to be refused.
  await expect(deleteMedia('..')).rejects.toThrow('Not an id')
  expect(asked.map(({ call }) => call)).toEqual(['DELETE https://chat.test/api/v1/media/file/a%2F..%2Fb%3Fc'])
  settings.chatApiBase = 'https://chat.test'
  expect(mediaFileUrl('m')).toBe('https://chat.test/api/v1/media/file/m')
})

it('writes debug lines only behind their switch', () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  localStorage.setItem('parlivo.mediaDebug', 'true')
  mediaDebugLog('send', 'off')
  localStorage.setItem('parlivo.mediaDebug', '1')
  mediaDebugLog('send', 'start', {})
  mediaDebugLog('send', 'done', { id: 1 })
  expect(log.mock.calls).toEqual([['[media:send] start'], ['[media:send] done', { id: 1 }]])
})

/**
 * 48 characters are what the `app` and `file` forms keep, so "secret" falls away. Other addresses
 * stay whole up to 72; from 73 on they are cut to 68 and an ellipsis.
 */
const tail = 'x'.repeat(48)
it.each([
  [null, '(empty)'],
  ['blob:abc', 'blob[8]'],
  [`capacitor://localhost/secret/${tail}`, `app[…${tail}]`],
  [`https://localhost/_capacitor_file_/secret/${tail}`, `file[…${tail}]`],
  ['y'.repeat(72), 'y'.repeat(72)],
  ['y'.repeat(73), `${'y'.repeat(68)}…`],
])('shortens %s', (address, shown) => {
  expect(shortUrlForLog(address)).toBe(shown)
})
