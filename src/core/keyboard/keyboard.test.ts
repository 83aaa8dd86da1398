/*
 * Runs the keyboard code against a made-up platform and checks the covered pixels, the visibility
 * and the style variables on the root element. In the phone tests, the handlers that the code gave
 * to `listenToKeyboard` are called directly; in the browser tests, a stubbed visual viewport
 * changes and dispatches its events. Heights and learned values live in module variables, so each
 * test goes through `start` before it reports anything. Time is faked and passes only when a test
 * advances it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import type { KeyboardEvents } from '../platform/keyboard'

/**
 * Outlives `vi.resetModules`: each fresh copy of the keyboard code reads its platform here and
 * leaves its handlers here.
 */
const phone = vi.hoisted(() => ({ platform: 'ios', events: null as KeyboardEvents | null }))
vi.mock('../platform/device', () => ({
  platform: () => phone.platform,
  isPhone: () => phone.platform !== 'web',
}))
vi.mock('../platform/keyboard', () => ({
  listenToKeyboard: (events: KeyboardEvents) => (phone.events = events),
  hideNativeKeyboard: async () => {},
}))

const root = document.documentElement
const look = () => ({
  inset: root.style.getPropertyValue('--kb-inset'),
  settled: root.style.getPropertyValue('--kb-settled'),
  shift: root.style.getPropertyValue('--kb-shift'),
})
const atRest = (px: number) => ({ inset: `${px}px`, settled: `${px}px`, shift: '0px' })

/** A fresh start of the app. */
async function start(platform: 'ios' | 'android' | 'web') {
  // Must be set before the composables run, because tracking picks the phone or the browser branch
  // once, at its start.
  phone.platform = platform
  // Drops the module variables but not `localStorage`, so a second start within one test finds
  // what the first has learned.
  vi.resetModules()
  const keyboard = await import('./keyboard')
  // The first of these calls starts the tracking, which fills `phone.events` on a phone.
  return { ...keyboard, visible: keyboard.useKeyboardVisible(), inset: keyboard.useKeyboardInset() }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  localStorage.clear()
  // The root element survives a module reset, so styles and classes of the previous test would
  // leak into `look`.
  root.removeAttribute('style')
  root.className = ''
  window.innerHeight = 800
})

describe('on a phone', () => {
  it('translates the page with the keyboard and pads it once the transition of moving content ends', async () => {
    const { visible } = await start('ios')
    const list = document.body.appendChild(document.createElement('div'))
    phone.events!.willShow(300, undefined)
    expect(visible.value).toBe(true)
    expect(look()).toEqual({ inset: '300px', settled: '0px', shift: '-300px' })
    const end = () =>
      list.dispatchEvent(
        Object.assign(new Event('transitionend', { bubbles: true }), { propertyName: 'transform' }),
      )
    end()
    // The element lacks the class `kb-shift`, so the end of its transition doesn't count as the
    // arrival of the page.
    expect(look().settled).toBe('0px')
    list.className = 'kb-shift'
    end()
    expect(look()).toEqual(atRest(300))
    expect(root.className).toBe('')
  })

  it('learns the duration of the first show for the next start', async () => {
    const first = await start('ios')
    phone.events!.willShow(300, undefined)
    // The faked clock also moves `Date.now()`, from which `didShow` takes the duration: 280 ms,
    // inside the allowed 120 to 700.
    vi.advanceTimersByTime(280)
    phone.events!.didShow()
    expect(first.keyboardAnimMs()).toBe(280)
    expect((await start('ios')).keyboardAnimMs()).toBe(280)
  })

  // Heights up to 64 px below the settled one snap to it: 300 − 290 = 10 gives 300, but 300 − 230
  // = 70 stays 230. A greater height is taken as it is.
  it.each([
    { case: 'a little lower than before', then: 290, shows: 300 },
    { case: 'much lower than before', then: 230, shows: 230 },
    { case: 'higher than before', then: 310, shows: 310 },
  ])('comes up at $shows px when reported $case', async ({ then, shows }) => {
    const { inset } = await start('ios')
    phone.events!.willShow(300, undefined)
    // The height to snap to is remembered only when the movement has settled, here through the
    // fallback timer.
    vi.runAllTimers()
    phone.events!.willHide(undefined, undefined)
    phone.events!.didHide()
    vi.runAllTimers()
    expect(look()).toEqual(atRest(0))
    phone.events!.willShow(then, undefined)
    expect(inset.value).toBe(shows)
  })

  it('counts what the window has shrunk by itself', async () => {
    const { inset } = await start('android')
    // No resize event follows, so the baseline stays 800. The window has given up 100 px itself,
    // which leaves 300 − 100 = 200 to cover. The duration of 1000 ms is cut to 700.
    window.innerHeight = 700
    phone.events!.willShow(300, 1000)
    expect(inset.value).toBe(200)
    expect(root.style.getPropertyValue('--kb-anim')).toMatch(/^700ms /)
  })

  it('tells a keyboard put away by the user from one hidden by the app', async () => {
    const { hideKeyboard, onKeyboardDismissed } = await start('android')
    const dismissed = vi.fn()
    // `onKeyboardDismissed` removes its callback with the surrounding scope, so the test needs one
    // that it can stop.
    const screen = effectScope()
    screen.run(() => onKeyboardDismissed(dismissed))
    const show = () => phone.events!.willShow(300, 200)
    const hide = () => phone.events!.willHide(0, 200)
    show()
    hideKeyboard()
    hide()
    expect(dismissed).not.toHaveBeenCalled()
    // Showing the keyboard again clears the mark that `hideKeyboard` left; the next hide counts as
    // the user's.
    show()
    hide()
    expect(dismissed).toHaveBeenCalledTimes(1)
    show()
    screen.stop()
    hide()
    expect(dismissed).toHaveBeenCalledTimes(1)
  })

  it('keeps the place of a panel for the keyboard that follows it', async () => {
    const { setKeyboardPanelOpen, inset } = await start('android')
    phone.events!.willShow(320, 200)
    setKeyboardPanelOpen(true)
    phone.events!.willHide(0, 200)
    phone.events!.didHide()
    expect(inset.value).toBe(320)
    setKeyboardPanelOpen(false, { keepUntilKeyboard: true })
    // Just short of the 450 ms for which the place is kept. The show that follows cancels that
    // timer.
    vi.advanceTimersByTime(440)
    expect(inset.value).toBe(320)
    phone.events!.willShow(320, 200)
    vi.runAllTimers()
    expect(look()).toEqual(atRest(320))
    // This time no keyboard follows, so the timer runs out and the place is given up.
    phone.events!.willHide(0, 200)
    setKeyboardPanelOpen(true)
    setKeyboardPanelOpen(false, { keepUntilKeyboard: true })
    vi.runAllTimers()
    expect(look()).toEqual(atRest(0))
  })

  it('leaves the chat in sight above a panel on a phone that was turned sideways', async () => {
    const { setKeyboardPanelOpen, inset } = await start('android')
    phone.events!.willShow(320, 200)
    phone.events!.willHide(0, 200)
    // The keyboard must be gone by now, since the baseline follows a resize only while none is
    // visible. The panel then gets the smaller of 320 and 0.6 × 360 = 216.
    window.innerHeight = 360
    window.dispatchEvent(new Event('resize'))
    setKeyboardPanelOpen(true)
    expect([inset.value, root.style.getPropertyValue('--kb-panel-h')]).toEqual([216, '216px'])
  })

  it('waits for the last of the heights that Android reports, but not for the end', async () => {
    const { inset } = await start('android')
    phone.events!.inset(120)
    vi.advanceTimersByTime(100)
    // Replaces the planned report of 120, which is never applied. The quiet time of 120 ms starts
    // again here and ends at 220 ms; a report of 0 is taken at once.
    phone.events!.inset(280)
    vi.advanceTimersByTime(100)
    expect(inset.value).toBe(0)
    vi.advanceTimersByTime(20)
    expect(inset.value).toBe(280)
    phone.events!.inset(0)
    expect(inset.value).toBe(0)
  })
})

describe('in a browser', () => {
  const view = Object.assign(new EventTarget(), { height: 800, scale: 1, offsetTop: 0 })
  // Whatever isn't named returns to its default, so each call describes the whole view.
  const resize = (changes: Partial<typeof view>) => {
    Object.assign(view, { height: 800, scale: 1, offsetTop: 0 }, changes)
    view.dispatchEvent(new Event('resize'))
  }
  beforeEach(() => {
    vi.stubGlobal('visualViewport', view)
  })
  afterEach(() => void vi.unstubAllGlobals())

  it('takes the inset from the visible part of the page', async () => {
    const { visible, inset } = await start('web')
    // 800 − 740 = 60 is no more than the 80 px allowed for a browser's own bars: covered, but no
    // keyboard. Next, 800 − 480 − 20 = 300 is one.
    resize({ height: 740 })
    expect([inset.value, visible.value]).toEqual([60, false])
    resize({ height: 480, offsetTop: 20 })
    expect([inset.value, visible.value]).toEqual([300, true])
    expect(look()).toEqual(atRest(300))
    view.offsetTop = 0 // the page was pulled down again
    view.dispatchEvent(new Event('scroll'))
    expect(inset.value).toBe(320)
    // 400 × 2 = 800, so nothing is missing at scale 1.
    resize({ height: 400, scale: 2 }) // zoomed in, no keyboard
    expect([inset.value, visible.value]).toEqual([0, false])
  })

  it('believes a browser whose keyboard lies over the page and tells its size', async () => {
    const rect = { height: 0 }
    const chromium = Object.assign(new EventTarget(), { overlaysContent: false, boundingRect: rect })
    vi.stubGlobal('navigator', { virtualKeyboard: chromium })
    const { visible, inset } = await start('web')
    expect(chromium.overlaysContent).toBe(true)
    resize({})
    // The viewport still has its full height, so the 310 can come only from the keyboard's own
    // rectangle.
    rect.height = 310
    chromium.dispatchEvent(new Event('geometrychange'))
    expect([inset.value, visible.value]).toEqual([310, true])
  })

  it('leaves an open panel its place when the keyboard goes', async () => {
    const { setKeyboardPanelOpen, inset } = await start('web')
    resize({ height: 500 })
    setKeyboardPanelOpen(true)
    // The keyboard's height falls to 0, but the panel holds its default of 300, which is below its
    // limit of 0.6 × 800 = 480.
    resize({})
    expect(inset.value).toBe(300)
  })
})
