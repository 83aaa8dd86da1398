// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { memoryFiles, type MemoryFiles } from '@/core/platform/memoryFiles'
import { provideDeviceFiles } from '@/core/platform/files'
import { fakeService, type Asked } from '@/core/session/fakeService'
import { resetUserData } from '@/core/userDataReset'
import type { DatabaseConnection } from '@/data/sqlite/binding'
import { openTestDatabase } from '@/data/sqlite/memory'
import type { MessageAttachment } from '@/data/types'
import { ensureMediaCached, prefetchMessagesMedia } from './mediaCache'

let phone: MemoryFiles
let database: DatabaseConnection
let signed: Asked[]
/**
 * Leaves out the folder, so thumbnail/m.png stands for messenger-media/thumbnail/m.png.
 */
const names = () => [...phone.files.keys()].map((path) => path.replace('messenger-media/', ''))
const download = vi.fn<(address: string) => Promise<Response>>()

beforeEach(async () => {
  database = await openTestDatabase()
  phone = memoryFiles()
  provideDeviceFiles(phone)
  signed = fakeService(({ body }) => ({
    status: 200,
    body: { access_url: `to ${(body as { media_id: string }).media_id}`, expires_at: Date.now() + 3_600_000 },
  }))
  // The body of a response can be read once, so each download needs a new one.
  download.mockImplementation(async () => new Response(new Blob(['picture'], { type: 'image/PNG' })))
  vi.stubGlobal('fetch', download)
})
afterEach(async () => {
  // The reset comes first: it removes the folder through the device files, which the next line
  // takes away.
  await resetUserData()
  provideDeviceFiles(null)
  download.mockReset()
})

it('leaves no half of a file behind when the phone is full', async () => {
  // Stores a part and then fails, as a full disk does. The copy of phone below shares its map of
  // files, so names would still see the part.
  const write = async (path: string) => {
    phone.files.set(path, new Blob(['pic']))
    throw new Error('disk full')
  }
  provideDeviceFiles({ ...phone, write })
  expect(await ensureMediaCached('m')).toBeNull()
  expect(names()).toEqual([])
})

it('downloads a file once, and again when the phone has lost it', async () => {
  // Two requests at the same time have to share one download.
  const [address] = await Promise.all([ensureMediaCached('m'), ensureMediaCached('m')])
  expect(address?.url).toMatch(/messenger-media\/thumbnail\/m\.png$/)
  expect(await ensureMediaCached('m')).toEqual(address)
  expect(download).toHaveBeenCalledTimes(1)
  // Takes the file but not its row in the database, so the row alone must not pass for a copy.
  phone.files.clear()
  expect(await ensureMediaCached('m')).toEqual(address)
  expect(download).toHaveBeenCalledTimes(2)
  await resetUserData()
  expect(names()).toEqual([])
})

it("keeps no page that somebody sent in the picture's place", async () => {
  // Replaces one download only. The next gets the picture again, which shows that the refusal was
  // not remembered.
  download.mockResolvedValueOnce(new Response(new Blob(['<html>'], { type: 'text/html' })))
  expect(await ensureMediaCached('m')).toBeNull()
  expect((await ensureMediaCached('m'))?.mimeType).toBe('image/png')
})

it('keeps files in their folder, whatever their ids look like', async () => {
  for (const id of ['..', '../../x', 'a/b?c#d', 'a%2Fb']) await ensureMediaCached(id, 'full')
  // The slash in ../../x becomes =2F, and the % in a%2Fb becomes =25, so that this id cannot share
  // a name with a/b. The first name is the two dots of the id followed by .png.
  expect(names()).toEqual([
    'full/...png',
    'full/..=2F..=2Fx.png',
    'full/a=2Fb=3Fc=23d.png',
    'full/a=252Fb.png',
  ])
})

it('makes room for a new file by dropping the oldest of its pool', async () => {
  // The full and thumbnail rows add up to 300 megabytes, the limit of their pool, so even a tiny
  // new file pushes out the oldest. The sticker counts in a pool of its own and stays.
  const megabytes = 1024 * 1024
  const rows = [
    ['oldest', 'full', 100],
    ['older', 'thumbnail', 100],
    ['recent', 'full', 100],
    ['sticker', 'sticker', 50],
  ] as const
  for (const [index, [id, kind, size]] of rows.entries()) {
    phone.files.set(id, new Blob(['x']))
    // The last column rises with the index, which makes the first row the oldest.
    await database.run('INSERT INTO media_cache VALUES (?, ?, ?, ?, ?, ?)', [
      ...[id, kind, id, 'image/png'],
      ...[size * megabytes, `2026-01-0${index + 1}`],
    ])
  }
  await ensureMediaCached('new')
  expect(names()).toEqual(['older', 'recent', 'sticker', 'thumbnail/new.png'])
  const { values } = await database.query('SELECT media_id FROM media_cache ORDER BY media_id')
  expect(values.map(({ media_id }) => media_id)).toEqual(['new', 'older', 'recent', 'sticker'])
})

/**
 * The two ids differ, so that asking for the whole file instead of the thumbnail would show in the
 * address.
 */
const messageWith = (mediaId: string) => ({
  attachments: [
    { mediaId: `file ${mediaId}`, thumbnailMediaId: mediaId, type: 'image' } as MessageAttachment,
  ],
})

it('prefetches thumbnails a few at a time, those of the newest messages first', async () => {
  await ensureMediaCached('have')
  download.mockClear()
  const answers: (() => void)[] = []
  // Downloads hang until the test answers them, so the number under way can be counted.
  download.mockImplementation(
    () => new Promise((resolve) => answers.push(() => resolve(new Response(new Blob(['x']))))),
  )
  const ids = Array.from({ length: 20 }, (_, index) => `m${index}`)
  await prefetchMessagesMedia(['have', ...ids].map(messageWith))
  await vi.waitFor(() => expect(answers).toHaveLength(5))
  // Comes while five downloads are under way and 15 wait, and has to be the sixth, ahead of m5.
  await prefetchMessagesMedia([messageWith('just in')])
  answers.forEach((answer) => answer())
  // Five answers free five places, which makes ten downloads so far.
  await vi.waitFor(() => expect(answers).toHaveLength(10))
  const asked = download.mock.calls.map(([address]) => address)
  expect(asked.slice(0, 6)).toEqual(['to m0', 'to m1', 'to m2', 'to m3', 'to m4', 'to just in'])
})

it('asks for nothing in a browser', async () => {
  provideDeviceFiles(null)
  await prefetchMessagesMedia([messageWith('m')])
  expect(await ensureMediaCached('m')).toBeNull()
  // The service was not even asked for a signed address.
  expect(signed).toEqual([])
})
