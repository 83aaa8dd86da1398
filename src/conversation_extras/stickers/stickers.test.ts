/*
 * Exercises the sticker parsers, the favourites, the packs store and the picker together, with
 * only the transport and the preloading of images replaced. Each test puts answers into a table by
 * method and path, and the mocked chatRequest looks them up at the moment of the call, so changing
 * the table between steps plays a service that changes. Errors in the table are thrown, and
 * promises let an answer arrive late. The favourites live in a module and outlast a test, which is
 * why the setup resets user data as well as making a new Pinia.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { held } from '@/core/session/fakeService'
import { beginUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { ChatApiError, chatRequest } from '@/data/chatTransport'
import { addStickerRecent } from '@/messages/stickerRecents'
import MessengerStickerPicker from './MessengerStickerPicker.vue'
import { fetchDiscoverStickerPacks, parseStickerPack } from './stickerApi'
import {
  isStickerFavorite,
  refreshStickerFavorites,
  stickerFavorites,
  toggleStickerFavorite,
} from './stickerFavorites'
import { useStickersStore } from './stickersStore'

// The other exports stay real. ChatApiError must be the same class that stickerFavorites checks
// with instanceof, or its statuses would not be recognised.
vi.mock('@/data/chatTransport', async (original) => ({
  ...(await original<object>()),
  chatRequest: vi.fn(),
}))
vi.mock('@/bubbles/preloadStickers', () => ({ preloadStickers: vi.fn() }))

const ask = vi.mocked(chatRequest)
/** What the service has; a function fails or answers late. */
let answers: Record<string, unknown>
/**
 * Has neither `installed` nor positions: the parser reads the first as false and keeps the
 * stickers in the order given.
 */
const pack = (id: number, ...media: string[]) => ({
  id,
  name: `Pack ${id}`,
  stickers: media.map((media_id) => ({ media_id })),
})

beforeEach(async () => {
  // Storage is emptied before the stores are made, or a copy from an earlier test would be read as
  // the packs of last time.
  localStorage.clear()
  beginUserSession('anna')
  await resetUserData()
  setActivePinia(createPinia())
  vi.spyOn(console, 'warn').mockReturnValue()
  answers = {}
  // mockReset also forgets the earlier calls, which the test that counts requests depends on.
  ask.mockReset().mockImplementation((async (path: string, { method = 'GET' } = {}) => {
    // A GET of '/v1/chat/stickers/packs' is looked up as 'GET /packs'; the query plays no part. A
    // key without an answer gives undefined, which is enough for the install and uninstall
    // requests.
    const answer = answers[`${method} ${path.replace('/v1/chat/stickers', '')}`]
    if (answer instanceof Error) throw answer
    return answer
  }) as typeof chatRequest)
})

// The null entry vanishes for want of a media id, and position 1 comes before 3 although it is
// listed later.
it('reads packs leniently', async () => {
  expect(
    parseStickerPack({
      id: '5',
      name: 7,
      sticker_count: 12,
      thumb_media_id: '',
      stickers: [
        { media_id: 30, position: 3 },
        null,
        { media_id: 'a', position: 1, width: '240', height: -5 },
      ],
    }),
  ).toMatchObject({
    id: 5,
    name: '7',
    stickerCount: 12,
    thumbMediaId: undefined,
    installed: false,
    stickers: [
      { mediaId: 'a', packId: 5, width: 240, height: undefined },
      { mediaId: '30', packId: 5 },
    ],
  })
})

it.each([
  [17, '17'],
  [0, null],
  ['0', null],
  ['', null],
  [null, null],
])('takes the cursor %o for %o', async (next_cursor, nextCursor) => {
  // pack(0) checks on the way that a pack without a usable id is left out.
  answers['GET /packs/discover'] = { packs: [pack(0), pack(5)], next_cursor }
  const page = await fetchDiscoverStickerPacks()
  expect([page.nextCursor, page.packs.map(({ id }) => id)]).toEqual([nextCursor, [5]])
})

it('shows the packs of last time without a network, and knows at once which ones were added', async () => {
  answers['GET /packs'] = [pack(1, 'a')]
  await useStickersStore().loadInstalled()
  // A new Pinia stands for a restart: the memory is gone, but the copy that the first load wrote
  // to localStorage remains.
  setActivePinia(createPinia())
  const store = useStickersStore()
  answers['GET /packs'] = new Error('no network')
  await store.loadInstalled()
  // The failure is not reported, because there are stored packs to show.
  expect([store.packs.map(({ id }) => id), store.error]).toEqual([[1], null])

  answers['GET /packs/discover'] = { packs: [pack(1, 'a'), pack(2, 'b')] }
  await store.loadDiscover(true)
  expect(store.discover.map(({ installed }) => installed)).toEqual([true, false])
  // Set before installing, since install ends by loading the list again.
  answers['GET /packs'] = [pack(1, 'a'), pack(2, 'b')]
  await store.install(2)
  expect(store.discover.map(({ installed }) => installed)).toEqual([true, true])
  await store.uninstall(1)
  // uninstall does not ask for the list, so the flag changes even though the answer for GET still
  // names pack 1.
  expect(store.discover.map(({ installed }) => installed)).toEqual([false, true])
  expect(store.installingPackId).toBeNull()
})

it('keeps a pack that was added while an older list was on its way', async () => {
  const store = useStickersStore()
  const slow = held<unknown>()
  answers['GET /packs'] = slow.promise
  const loading = store.loadInstalled()
  // The first request must have picked up the slow promise before the table changes; otherwise
  // both loads would get the new answer.
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  answers['GET /packs'] = [pack(1), pack(2)]
  const adding = store.install(2)
  // The older list, without pack 2, arrives while the install is under way and must not win.
  slow.give([pack(1)])
  await Promise.all([loading, adding])
  expect(store.packs.map(({ id }) => id)).toEqual([1, 2])
})

it('has the packs that were added on another device once somebody looks at the app again', async () => {
  const store = useStickersStore()
  answers['GET /packs'] = [pack(1)]
  await store.loadInstalled()
  answers['GET /packs'] = [pack(1), pack(2)]
  // The store asks again only because a list has been loaded before.
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(store.packs.map(({ id }) => id)).toEqual([1, 2]))
})

it('finds the pack of a sticker, asking once', async () => {
  const store = useStickersStore()
  answers['GET /packs/by-sticker/x'] = pack(9, 'x')
  // The first round asks the service; the second finds the pack among those the store has kept.
  for (const _ of [1, 2]) expect((await store.packForSticker('x')).id).toBe(9)
  expect(ask).toHaveBeenCalledTimes(1)
  answers['GET /packs/by-sticker/y'] = new Error('gone')
  await expect(store.packForSticker('y')).rejects.toThrow('gone')
})

it('adds and removes favourites at once, and takes back what the service refuses', async () => {
  // Exactly as many as maxStickerFavorites allows.
  const full = Array.from({ length: 8 }, (_, index) => ({ media_id: `f${index}` }))
  answers['POST /favorites'] = [{ media_id: 'a', emoji: '🐌' }]
  const adding = toggleStickerFavorite({ mediaId: 'a', emoji: '🐌' })
  // Checked before the answer is awaited: the favourite shows at once.
  expect(isStickerFavorite('a')).toBe(true)
  expect(await adding).toBe('added')
  answers['DELETE /favorites/a'] = new ChatApiError(500, 'error', '')
  expect(await toggleStickerFavorite({ mediaId: 'a', emoji: '' })).toBe('failed')
  // The refused removal has been undone.
  expect(isStickerFavorite('a')).toBe(true)

  answers['POST /favorites'] = new ChatApiError(409, 'full', '')
  answers['GET /favorites'] = full
  // The local list holds only 'a', so the request is sent and the 409 makes it 'limit'. The
  // refresh behind it then brings in the eight.
  expect(await toggleStickerFavorite({ mediaId: 'b', emoji: '' })).toBe('limit')
  await vi.waitFor(() => expect(stickerFavorites.value).toHaveLength(8))
  // Now the list is full beforehand: the toggle refreshes, finds no room and stops without sending
  // the favourite.
  expect(await toggleStickerFavorite({ mediaId: 'b', emoji: '' })).toBe('limit')
  answers['GET /favorites'] = [...full, { media_id: 'ninth' }]
  await refreshStickerFavorites()
  expect(stickerFavorites.value).toHaveLength(8)
})

it('leaves the recent ones where they are while several are sent', async () => {
  const send = (emoji: string) => addStickerRecent({ mediaId: emoji, emoji })
  const shown = () => [...document.querySelectorAll('.cell')].map((cell) => cell.getAttribute('aria-label'))
  // Mounts a new picker in an emptied page, which stands for opening it again.
  const open = () => {
    document.body.innerHTML = '<div></div>'
    createApp(MessengerStickerPicker).mount('div')
  }
  answers['GET /packs'] = []
  await useStickersStore().loadInstalled()
  send('☕')
  send('🫖')
  open()
  send('☕')
  await nextTick()
  // The open picker keeps its order although ☕ has just been sent again; only the next opening
  // puts it first.
  expect(shown()).toEqual(['🫖', '☕'])
  open()
  expect(shown()).toEqual(['☕', '🫖'])
})
