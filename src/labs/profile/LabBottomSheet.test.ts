/*
 * Mounts two sheets on one page under fake timers and checks that scrolling is blocked while a
 * sheet is open and handed back afterwards, and how far a drag must go to close one. The reactive
 * `open` drives it all: tests switch its flags, the render function reads them and a closing sheet
 * writes its own back. It outlives each test, so it is reset before the next one mounts.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, reactive, type App } from 'vue'
import LabBottomSheet from './LabBottomSheet.vue'

const open = reactive({ page: true, games: false, showcase: false })
let app: App

const sheet = (lab: 'games' | 'showcase') =>
  h(LabBottomSheet, { lab, open: open[lab], title: lab, domId: lab, onClose: () => (open[lab] = false) })
const overflows = () => [
  document.body.style.overflow,
  document.querySelector<HTMLElement>('[data-lab=scroll]')!.style.overflow,
]
/**
 * The tick comes first, so that the change is rendered and its timers exist before the clock
 * moves.
 */
async function pass(ms: number) {
  await nextTick()
  await vi.advanceTimersByTimeAsync(ms)
}

beforeEach(() => {
  vi.useFakeTimers()
  Object.assign(open, { page: true, games: false, showcase: false })
  // A value other than the empty default shows that the earlier style is restored and not merely
  // cleared.
  document.body.style.overflow = 'clip'
  app = createApp({
    render: () => open.page && [h('main', { 'data-lab': 'scroll' }), sheet('games'), sheet('showcase')],
  })
  app.mount(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  app.unmount()
  document.body.replaceChildren()
})

it('gives the scrolling back when one sheet was opened while the other was on its way out', async () => {
  open.games = true
  await pass(500)
  expect(overflows()).toEqual(['hidden', 'hidden'])
  open.games = false
  // Shorter than the 500 used elsewhere, so the first sheet is still leaving when the second
  // opens.
  await pass(100)
  open.showcase = true
  await pass(500)
  expect(overflows()).toEqual(['hidden', 'hidden'])
  open.showcase = false
  await pass(500)
  expect(overflows()).toEqual(['clip', ''])
})

it('gives the scrolling back when the page goes away under an open sheet', async () => {
  open.games = true
  await pass(500)
  open.page = false
  // No time passes here: the style must be back as soon as the page is unmounted.
  await nextTick()
  expect(document.body.style.overflow).toBe('clip')
})

// The limit itself still stays: 80 down keeps the sheet, 81 closes it. Dragging upwards does not
// close it, however far beyond 80.
it.each([
  { distance: 80, stays: true },
  { distance: 81, stays: false },
  { distance: -200, stays: true },
])('dragged by $distance px it stays: $stays', async ({ distance, stays }) => {
  open.games = true
  await pass(500)
  const point = (type: string, clientY: number) =>
    document
      .querySelector('[data-lab=sheet-grab]')!
      .dispatchEvent(new PointerEvent(type, { clientY, button: 0, bubbles: true }))
  point('pointerdown', 500)
  point('pointermove', 500 + distance)
  point('pointerup', 500 + distance)
  expect(open.games).toBe(stays)
})
