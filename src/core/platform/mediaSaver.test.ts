/*
 * Checks which of two ways a file takes to the native plugin: a foreign address goes over as it
 * is, while a file the page must read is fetched and sent as base64.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { saveMedia } from './mediaSaver'

const native = vi.hoisted(() => ({ save: vi.fn(async () => {}) }))
vi.mock('@capacitor/core', () => ({ registerPlugin: () => native }))
vi.mock('./device', () => ({ platform: () => 'android' }))

beforeEach(() => {
  vi.clearAllMocks()
  const answer = new Response(new Blob(['photo'], { type: 'image/png' }))
  // Response.error() is not ok and has status 0, so it reaches the check of the answer instead of
  // rejecting the fetch.
  vi.stubGlobal('fetch', async (address: string) => (address.includes('gone') ? Response.error() : answer))
})

it('an Android phone downloads from the service itself, and is handed what only the page can read', async () => {
  await saveMedia('https://media.example/1', 'image/jpeg')
  expect(native.save).toHaveBeenLastCalledWith({ url: 'https://media.example/1', mimeType: 'image/jpeg' })
  // No type is given here, so the fetched blob supplies image/png.
  await saveMedia(`${location.origin}/_capacitor_file_/1.png`)
  expect(native.save).toHaveBeenLastCalledWith({ base64: btoa('photo'), mimeType: 'image/png' })
  await expect(saveMedia('blob:gone')).rejects.toThrow('не удалось прочитать файл')
})
