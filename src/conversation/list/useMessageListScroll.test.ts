// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest'
import { shallowRef } from 'vue'
import { useMessageListScroll } from './useMessageListScroll'

/**
 * One object stands for the scrolled element in all tests. They write its scrollTop directly,
 * which falls below 0 as the reader goes to older messages.
 */
const view = { scrollTop: 0, scrollHeight: 5000, clientHeight: 800 }
const loadOlder = vi.fn(async () => {})
const loadNewer = vi.fn(async () => {})
let canLoadNewer = false
let emptyPx = 0
let hasOlder = false

const open = (size = {}) =>
  useMessageListScroll(shallowRef(Object.assign(view, { scrollTop: 0, scrollHeight: 5000 }, size)), {
    emptyPx: () => emptyPx,
    loadOlder,
    loadNewer,
    canLoadOlder: () => true,
    hasOlder: () => hasOlder,
    canLoadNewer: () => canLoadNewer,
  })
beforeEach(() => {
  vi.clearAllMocks()
  canLoadNewer = false
  emptyPx = 0
  hasOlder = false
})

// The view is 800 high, so 5000 px overflow by 4200: at 3639 there are 561 left, one too many, and
// at 3640 the 560 that load a page. Empty room of 1000 is taken off first. An overflow of 8 does
// not count as scrollable, 9 does.
it.each([
  [5000, 0, -3639, 0],
  [5000, 0, -3640, 1],
  [5000, 1000, -2640, 1],
  [808, 0, 0, 0],
  [809, 0, 0, 1],
])('of %i px with %i px empty, at %i, loads %i older pages', (scrollHeight, empty, scrollTop, pages) => {
  emptyPx = empty
  const { check } = open({ scrollHeight })
  view.scrollTop = scrollTop
  check()
  expect(loadOlder).toHaveBeenCalledTimes(pages)
})

it('fills a tall window with older messages, where nobody can scroll to them', async () => {
  hasOlder = true
  const { check, loadingOlder } = open({ scrollHeight: 800 })
  check()
  await vi.waitFor(() => expect(loadingOlder.value).toBe(false))
  hasOlder = false
  check()
  expect(loadOlder).toHaveBeenCalledOnce()
})

it('loads one page at a time, and tries again after a failure', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  loadNewer.mockRejectedValueOnce(new Error('offline'))
  canLoadNewer = true
  const { check, loadingNewer } = open()
  check()
  // The first page is still on its way, so this check must not ask for another.
  check()
  expect(loadNewer).toHaveBeenCalledTimes(1)
  await vi.waitFor(() => expect(loadingNewer.value).toBe(false))
  check()
  expect(loadNewer).toHaveBeenCalledTimes(2)
})

it('offers the way back while the reader goes towards the newest message', () => {
  const { check, moveBy, showScrollDown } = open()
  const offers = (scrollTop: number) => {
    view.scrollTop = scrollTop
    check()
    return showScrollDown.value
  }
  // The first step goes away from the newest message, the second comes back and shows the button.
  // Half a pixel changes nothing, 19.5 further away hide it, and at 120 it is hidden whatever the
  // direction.
  expect([-900, -800, -800.5, -820, -500, -120].map(offers)).toEqual([false, true, true, false, true, false])
  offers(-500)
  offers(-400)
  // This also moves the remembered distance to 460, so the next check sees no movement and leaves
  // the button as it was.
  moveBy(60) // a message came in below
  check()
  expect(showScrollDown.value).toBe(true)
})

it('leaves the very end, where heights with a fraction let the list rest above 0', () => {
  const { distance, moveBy } = open()
  // The distance counts as 0 here, but the move starts from the real position: 1 - 400 is -399,
  // and the answer is the full 400.
  view.scrollTop = 1
  expect([distance(), moveBy(400), view.scrollTop]).toEqual([0, 400, -399])
})
