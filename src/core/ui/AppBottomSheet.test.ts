/*
 * Drives two real sheets through the reactive flags in `open`, with a fake clock in place of the
 * waits for their transitions. A test sets a flag, lets `pass` run the time, and then looks at the
 * panel, the focus or the body's style. The app is mounted on a div outside the document, so
 * `panel` finds only what a sheet puts into the document itself.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, reactive, type App } from 'vue'
import AppBottomSheet from './AppBottomSheet.vue'

const open = reactive({ first: false, second: false })
let app: App

/**
 * Closing writes the flag back as a parent would, so a test can read from `open` whether the sheet
 * asked to be closed.
 */
const sheet = (name: 'first' | 'second') =>
  h(AppBottomSheet, { open: open[name], title: name, onClose: () => (open[name] = false) }, () =>
    h('button', { class: 'choice' }),
  )
const panel = (name: string) => document.querySelector(`[role=dialog][aria-label=${name}]`)

async function pass(ms: number) {
  // The render comes first: the timers it starts have to exist before the clock moves.
  await nextTick()
  await vi.advanceTimersByTimeAsync(ms)
}

beforeEach(() => {
  vi.useFakeTimers()
  // The flags outlive each test, so they are reset before the next app renders from them.
  Object.assign(open, { first: false, second: false })
  app = createApp({ render: () => [sheet('first'), sheet('second')] })
  app.mount(document.createElement('div'))
})
afterEach(() => app.unmount())

it('turns round when it is opened again on its way out', async () => {
  open.first = true
  await pass(500)
  const element = panel('first')
  expect(element).not.toBeNull()
  open.first = false
  // Half of the usual wait, so the sheet is still on its way out when the flag turns again. The
  // same element afterwards shows that it was not built anew.
  await pass(250)
  open.first = true
  await pass(500)
  expect(panel('first')).toBe(element)
  open.first = false
  await pass(500)
  expect(panel('first')).toBeNull()
})

it('gives the focus back to what opened it, also inside another sheet', async () => {
  open.first = true
  await pass(500)
  const opener = panel('first')!.querySelector<HTMLElement>('.choice')!
  opener.focus()
  open.second = true
  await pass(500)
  expect(panel('second')!.contains(document.activeElement)).toBe(true)
  open.second = false
  await pass(500)
  expect(document.activeElement).toBe(opener)
})

it('gives the focus to what stood beside it when what opened it is gone', async () => {
  const button = () => document.body.appendChild(document.createElement('button'))
  const before = button()
  const opener = button()
  opener.focus()
  open.first = true
  await pass(500)
  opener.remove()
  open.first = false
  await pass(500)
  expect(document.activeElement).toBe(before)
  before.remove()
})

it('keeps the focus in the sheet below when what opened it there is gone', async () => {
  open.first = true
  await pass(500)
  // A place outside the sheet that could take the focus, so that staying inside is a choice and
  // not the only way.
  const outside = document.body.appendChild(document.createElement('button'))
  const opener = panel('first')!.querySelector<HTMLElement>('.choice')!
  opener.focus()
  open.second = true
  await pass(500)
  opener.remove()
  open.second = false
  await pass(500)
  expect(panel('first')!.contains(document.activeElement)).toBe(true)
  outside.remove()
})

it('gives the scrolling back when the last sheet has gone, in whatever order', async () => {
  // A value of its own: restoring it can be told from merely clearing the style.
  document.body.style.overflow = 'auto'
  open.first = open.second = true
  await pass(500)
  open.first = false
  await pass(500)
  expect(document.body.style.overflow).toBe('hidden')
  open.second = false
  await pass(500)
  expect(document.body.style.overflow).toBe('auto')
})

it.each([
  { distance: 80, stays: true },
  { distance: 81, stays: false },
  { distance: -200, stays: true },
])('dragged by $distance px it stays: $stays', async ({ distance, stays }) => {
  open.first = true
  await pass(500)
  const head = panel('first')!.querySelector('header')!
  // Made-up events have no active pointer that could be captured, so the real method would fail
  // here.
  head.setPointerCapture = () => {}
  const point = (type: string, clientY: number) =>
    head.dispatchEvent(new PointerEvent(type, { clientY, button: 0, isPrimary: true, bubbles: true }))
  point('pointerdown', 500)
  point('pointermove', 500 + distance)
  point('pointerup', 500 + distance)
  // Read without any wait: the sheet has to ask for its closing during the pointerup itself. From
  // 500, a release at 580 keeps it open and one at 581 closes it.
  expect(open.first).toBe(stays)
})
