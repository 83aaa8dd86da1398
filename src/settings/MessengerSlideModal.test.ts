/*
 * Mounts the modal and checks what makes it ask to be closed: a click beside the panel or a swipe
 * to the right. The test owns open, and close is a mock, so a request to close is counted but the
 * panel stays until a test changes open itself. Touches are plain events sent straight to the
 * panel.
 */
import { Palette } from 'lucide-vue-next'
import { createApp, h, nextTick, ref, type App } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import MessengerSlideModal from './MessengerSlideModal.vue'

const open = ref(false)
const close = vi.fn()
let app: App
let panel: HTMLElement

beforeEach(async () => {
  app = createApp(() =>
    h(MessengerSlideModal, {
      open: open.value,
      title: 'Тема',
      backAriaLabel: 'Назад',
      headerIcon: Palette,
      onClose: close,
    }),
  )
  app.mount(document.body.appendChild(document.createElement('div')))
  panel = document.querySelector<HTMLElement>('[role=dialog]')!
  open.value = true
  await nextTick()
  // Calls counted in an earlier test would spoil the counts below.
  close.mockClear()
})
afterEach(() => {
  app.unmount()
  open.value = false
})

async function touch(type: string, x = 0, y = 0) {
  // Cancelable, or preventDefault would leave no trace in defaultPrevented.
  const event = new Event(type, { cancelable: true })
  panel.dispatchEvent(Object.assign(event, { touches: [{ clientX: 50 + x, clientY: 300 + y }] }))
  await nextTick()
  return event
}

it('stays open for the second click of two quick ones, which falls beside it', () => {
  const clickBeside = (after: number) => {
    const click = new MouseEvent('click')
    Object.defineProperty(click, 'timeStamp', { value: performance.now() + after })
    panel.parentElement!.dispatchEvent(click)
  }
  // The time stamp is moved ahead instead of waiting: about 300 ms after opening the click is
  // ignored, about 600 ms after it closes.
  clickBeside(300)
  expect(close).not.toHaveBeenCalled()
  clickBeside(600)
  expect(close).toHaveBeenCalledOnce()
})

type Point = [x: number, y: number]
// The distance needed grows with the width, 100 px at 360 and 132 at 600, and the last point
// counts: 200 and then 20 stays open.
it.each<[string, number, Point[], string, boolean]>([
  ['too short on a small phone', 360, [[99, 0]], 'touchend', false],
  ['just far enough on a small phone', 360, [[100, 0]], 'touchend', true],
  ['too short on a tablet', 600, [[131, 0]], 'touchend', false],
  ['just far enough on a tablet', 600, [[132, 0]], 'touchend', true],
  ['taken over by the system', 360, [[150, 0]], 'touchcancel', true],
  ['to the left', 360, [[-200, 0]], 'touchend', false],
  [
    'a scroll that turns right',
    360,
    [
      [5, 20],
      [250, 20],
    ],
    'touchend',
    false,
  ],
  [
    'there and back',
    360,
    [
      [200, 0],
      [20, 0],
    ],
    'touchend',
    false,
  ],
])('a swipe: %s', async (_, width, path, end, closes) => {
  vi.stubGlobal('innerWidth', width)
  await touch('touchstart')
  for (const point of path) await touch('touchmove', ...point)
  // This event carries the starting point again, so the distance has to come from the moves.
  await touch(end)
  expect(close).toHaveBeenCalledTimes(closes ? 1 : 0)
  expect(panel.style.transform).toBe('')
})

it('follows the finger and holds the content still, but leaves a scroll alone', async () => {
  await touch('touchstart')
  expect((await touch('touchmove', 3, 40)).defaultPrevented).toBe(false)
  await touch('touchend')

  await touch('touchstart')
  expect((await touch('touchmove', 60, 4)).defaultPrevented).toBe(true)
  expect(panel.style.transform).toContain('60px')
  open.value = false // Back, with the finger still on it
  await nextTick()
  expect(panel.style.transform).toBe('')
})
