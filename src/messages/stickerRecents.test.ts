/*
 * Checks the list of recent stickers across restarts, which are played by loading the modules anew
 * over the same `localStorage`.
 */
import { beforeEach, expect, it, vi } from 'vitest'

const key = 'parlivo-sticker-recents-v1'
/**
 * The list is read once, while its module loads, so what a test stores must be there before this
 * call.
 */
async function start() {
  vi.resetModules()
  const { beginUserSession } = await import('@/core/session/generation')
  beginUserSession('anna')
  return import('./stickerRecents')
}
const sticker = (mediaId: string) => ({ mediaId, emoji: '😀', width: 10, height: 10 })

beforeEach(() => localStorage.clear())

it('keeps the last 24, each once and the newest first, over a restart', async () => {
  const { addStickerRecent } = await start()
  // Stickers 0 to 24 are one too many, so 0 drops out. Adding 5 again moves it to the front and
  // the length stays 24.
  for (let number = 0; number < 25; number += 1) addStickerRecent(sticker(`${number}`))
  addStickerRecent(sticker('5'))
  const { stickerRecents, clearStickerRecents } = await start()
  expect(stickerRecents.value.map(({ mediaId }) => mediaId).slice(0, 3)).toEqual(['5', '24', '23'])
  expect(stickerRecents.value).toHaveLength(24)
  clearStickerRecents()
  expect((await start()).stickerRecents.value).toEqual([])
})

it.each([
  ['nonsense', []],
  ['{}', []],
  ['[{"mediaId":""},{"mediaId":"a","emoji":1,"width":"10"}]', [{ mediaId: 'a', emoji: '' }]],
])('reads %s', async (stored, expected) => {
  localStorage.setItem(key, stored)
  expect((await start()).stickerRecents.value).toEqual(expected)
})
