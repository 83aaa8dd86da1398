/*
 * Plays overlays, page changes and Back against the window's history and a real router with two
 * small pages. A test opens or closes overlays through their refs, lets the history settle, and
 * then looks at the address, the page and what is still open. App and router are made anew for
 * each test, but the overlay module keeps its lists and counters, so what one test leaves behind
 * is there for the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { computed, createApp, defineComponent, effectScope, h, ref, type App, type Ref } from 'vue'
import { createRouter, createWebHistory, RouterView, type Router } from 'vue-router'
import { leaveFor } from '../shell/useMessengerConversationRoute'
import { closeOverlays, hasOpenOverlays, keepOverlayStepsFrom, useHistoryBackClose } from './overlayBack'

let app: App
let router: Router
let menu: Ref<boolean>
let sheet: Ref<boolean>
const guard = vi.fn()
let isBusy = false
let stepMs: number

const Chats = defineComponent(() => {
  menu = ref(false)
  sheet = ref(false)
  // While busy, the callback stops before it touches the ref, so the overlay refuses to close.
  for (const open of [menu, sheet]) useHistoryBackClose(open, () => isBusy || (open.value = false))
  return () => h('p', 'Chats')
})
const Profile = defineComponent(() => () => h('p', 'Profile'))

/**
 * The default outlasts a step of 10 ms. Tests that raise `stepMs` look on purpose while the step
 * is still to come.
 */
const settled = (ms = 30) => new Promise((resolve) => setTimeout(resolve, ms))
const look = () => ({
  path: location.pathname,
  page: document.body.textContent,
  menu: menu.value,
  sheet: sheet.value,
})

beforeEach(async () => {
  history.replaceState(null, '', '/chats')
  // As in a real browser, a step takes a moment.
  const go = history.go.bind(history)
  stepMs = 10
  // Only `go` is delayed, which is how the overlay module takes its steps. A `history.back()` in a
  // test is not, and can overtake them. The delay is read when the step is asked for, so changing
  // `stepMs` does not affect one already under way.
  vi.spyOn(history, 'go').mockImplementation((steps) => void setTimeout(go, stepMs, steps))
  router = createRouter({
    history: createWebHistory(),
    routes: [
      { path: '/chats', component: Chats },
      { path: '/profile', component: Profile },
    ],
  })
  // Runs for each test, but the key and input listeners are the same functions every time, and the
  // window registers the same one only once. Otherwise one Escape would close two overlays.
  keepOverlayStepsFrom(router)
  app = createApp({ render: () => h(RouterView) })
  app.use(router).mount(document.body.appendChild(document.createElement('div')))
  await router.isReady()
  guard.mockClear()
  // Added after the first navigation, so that a call means the router has been told of a later
  // one.
  router.beforeEach(guard)
})

afterEach(() => {
  app.unmount()
  // Takes the router's listener off the window; otherwise it would go on answering the steps of
  // later tests.
  router.options.history.destroy()
  document.body.replaceChildren()
})

it('closes one overlay with each Back, the upper one first, and leaves the page alone', async () => {
  menu.value = true
  await settled()
  sheet.value = true
  await settled()
  history.back()
  await settled()
  expect(look()).toEqual({ path: '/chats', page: 'Chats', menu: true, sheet: false })
  history.back()
  await settled()
  expect(look()).toEqual({ path: '/chats', page: 'Chats', menu: false, sheet: false })
  expect(hasOpenOverlays()).toBe(false)
  // An overlay's step has the same address as its page, so it is kept from the router and no guard
  // runs.
  expect(guard).not.toHaveBeenCalled()
})

it('lets an overlay that is busy stay open, and closes it with the next Back', async () => {
  menu.value = isBusy = true
  await settled()
  history.back()
  await settled()
  // Back did use up the step. As the menu refused to close, it was put back on the list and got a
  // new step.
  expect(look()).toMatchObject({ path: '/chats', menu: true })
  isBusy = false
  history.back()
  await settled()
  expect(look()).toMatchObject({ path: '/chats', menu: false })
  expect(hasOpenOverlays()).toBe(false)
})

it('closes one overlay with each Escape, unless somebody else has a use for it', async () => {
  const press = () => {
    const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true })
    return document.body.dispatchEvent(key)
  }
  menu.value = true
  await settled()
  sheet.value = true
  await settled()
  // The body hears the key before the window does, so the overlay module finds its default
  // prevented. This happens once; the next press counts.
  document.body.addEventListener('keydown', (event) => event.preventDefault(), { once: true })
  press()
  expect(look()).toMatchObject({ menu: true, sheet: true })
  press()
  await settled()
  expect(look()).toMatchObject({ menu: true, sheet: false })
  press()
  await settled()
  expect(look()).toMatchObject({ path: '/chats', menu: false })
})

it('makes way for what is asked for from outside, except where somebody has written something', async () => {
  menu.value = true
  await settled()
  // Marks the menu as kept, since it is the topmost overlay at this moment. The sheet opened
  // afterwards is not marked, and `closeOverlays` stops when it reaches the menu.
  document.body.dispatchEvent(new Event('input'))
  sheet.value = true
  await settled()
  closeOverlays()
  await settled()
  expect(look()).toMatchObject({ menu: true, sheet: false })
  menu.value = false
  await settled()
  // Opening again resets the mark, so this time both are closed.
  menu.value = sheet.value = true
  await settled()
  closeOverlays()
  await settled()
  expect(look()).toMatchObject({ path: '/chats', menu: false, sheet: false })
})

it('closes the menu and goes to a page in one tap, and Back returns at once', async () => {
  menu.value = true
  await settled()
  menu.value = false
  void router.push('/profile')
  await settled()
  expect(look()).toMatchObject({ path: '/profile', page: 'Profile' })
  // One Back is enough because the menu's step was taken before '/profile' was pushed. Otherwise a
  // second entry for '/chats' would lie in between.
  history.back()
  await settled()
  expect(look()).toMatchObject({ path: '/chats', page: 'Chats' })
})

it('keeps a sheet open that takes over from a menu, however late the step of the menu comes', async () => {
  menu.value = true
  await settled()
  menu.value = false
  stepMs = 400
  await settled()
  // The menu's step is still in the history and already owed, so none is added for the sheet yet.
  // When the step arrives, it settles the debt without closing anything, and the sheet gets a step
  // of its own.
  sheet.value = true
  await settled(stepMs)
  expect(look()).toMatchObject({ menu: false, sheet: true })
  history.back()
  await settled()
  expect(look()).toMatchObject({ path: '/chats', page: 'Chats', sheet: false })
})

it('closes one overlay for a Back that is pressed while a step is still to come', async () => {
  menu.value = true
  await settled()
  sheet.value = true
  await settled()
  sheet.value = false
  stepMs = 100
  await settled()
  // Two steps were held and one is owed for the sheet. This Back arrives first and counts as the
  // owed one, so the menu stays. The delayed step then finds nothing owed and closes the menu: two
  // steps, two overlays.
  history.back()
  await settled()
  expect(look()).toMatchObject({ path: '/chats', menu: true })
  await settled(stepMs)
  expect(look()).toMatchObject({ path: '/chats', menu: false })
  expect(hasOpenOverlays()).toBe(false)
})

it('opens a page only after the step of a menu that closed while the page was loading', async () => {
  let arrive = () => {}
  const loading = new Promise<void>((resolve) => (arrive = resolve))
  router.addRoute({ path: '/slow', component: () => loading.then(() => Profile) })
  menu.value = true
  await settled()
  void router.push('/slow')
  await settled()
  menu.value = false
  stepMs = 50
  await settled()
  // The menu's step is still about 20 ms away. The router waits for it before entering '/slow';
  // arriving later, it would lead away from the new page.
  arrive()
  await settled(2 * stepMs)
  expect(look()).toMatchObject({ path: '/slow', page: 'Profile' })
  history.back()
  await settled()
  expect(look()).toMatchObject({ path: '/chats', page: 'Chats' })
})

it('closes with the second of two quick presses what the page below has open, and does not leave it', async () => {
  await router.push('/profile')
  await router.push('/chats')
  const isSearching = ref(true)
  const scope = effectScope()
  // Turns false when the page is left and true again on return, as for a search that the page
  // remembers.
  const isShown = computed(() => router.currentRoute.value.path === '/chats' && isSearching.value)
  scope.run(() => useHistoryBackClose(isShown, () => (isSearching.value = false)))
  await settled()
  await router.push('/profile')
  await settled()
  // Holds up the arrival at '/chats' for 50 ms, so the second Back, 10 ms after the first, comes
  // while the page is under way. It is not counted until the page is there: one step was held,
  // none is left, and so the search closes.
  guard.mockImplementationOnce(() => settled(50))
  history.back()
  await settled(10)
  history.back()
  await settled(150)
  expect([look().path, isSearching.value, hasOpenOverlays()]).toEqual(['/chats', false, false])
  history.back()
  await settled()
  expect(location.pathname).toBe('/profile')
  scope.stop()
})

it('asks a call that stays open over other pages first, whatever opens and closes below it', async () => {
  const call = ref(true)
  const scope = effectScope()
  scope.run(() => useHistoryBackClose(call, () => isBusy || (call.value = false)))
  await settled()
  await router.push('/profile')
  await settled()
  isBusy = true
  history.back()
  await settled()
  expect(look().path).toBe('/profile')
  // Leads from the call's step on '/profile' past that page's own entry to the step on '/chats'.
  // The page changes, the call refuses to close, and it is laid over the page that arrives.
  history.go(-2) // two presses at once
  await settled()
  history.back()
  await settled()
  expect([look().path, call.value]).toEqual(['/chats', true])
  isBusy = false
  history.back()
  await settled()
  expect([look().path, call.value]).toEqual(['/chats', false])
  scope.stop()
})

it('leads from a page to the one below it, whatever is open over it', async () => {
  await router.push('/profile')
  const scope = effectScope()
  // Its `close` does nothing, so the overlay is still open when the page below it is left.
  scope.run(() => useHistoryBackClose(ref(true), () => {}))
  await settled()
  await leaveFor(router, '/chats')
  expect(look()).toMatchObject({ path: '/chats', page: 'Chats' })
  scope.stop()
})

// The last one: for some seconds after it no step is taken.
it('takes no step while the page unloads: it would load the page once more', async () => {
  menu.value = true
  await settled()
  // Notes the time of unloading. The menu closed next then leaves its step in the history instead
  // of having it taken back.
  dispatchEvent(new Event('beforeunload'))
  menu.value = false
  await settled()
  expect(history.go).not.toHaveBeenCalled()
})
