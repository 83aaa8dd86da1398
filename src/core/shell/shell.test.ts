/*
 * Mounts the app shell in a real router with memory history and checks what surrounds the pages:
 * the open conversation, the voice bar, the navigation and the bubble for new contacts. Tests put
 * their parts in with `fillShell`, then `show` a path, act, and let frames pass before looking at
 * the document. Parts, document and clock are shared, so each test's end restores them. Time
 * stands still unless a test advances it, while animation frames stay real.
 */
import { createApp, defineComponent, h, reactive } from 'vue'
import { createMemoryHistory, createRouter, RouterView, type Router } from 'vue-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { translator } from '@/core/i18n'
import AppShellLayout from './AppShellLayout.vue'
import { fillShell, shellParts } from './shellParts'
import {
  useMessengerConversationRoute,
  wasOtherConversationOpenedSince,
} from './useMessengerConversationRoute'

/**
 * Filled by the page's setup, since a composable that uses the route has to be called inside a
 * component. It is usable only after `show`.
 */
let conversation: ReturnType<typeof useMessengerConversationRoute>
const Page = defineComponent({
  setup() {
    conversation = useMessengerConversationRoute()
    return () => h('p')
  },
})
const page = (path: string, name: string, meta = {}) => ({ path, name, component: Page, meta })

let router: Router
let unmount: () => void
/**
 * Copied before any test fills the shell, so that `afterEach` can put the initial parts back.
 */
const noParts = { ...shellParts }

async function show(path: string) {
  router = createRouter({
    history: createMemoryHistory(),
    routes: [
      {
        path: '/',
        component: AppShellLayout,
        children: [
          page('/messenger', 'messenger'),
          page('/messenger/chat/:conversationId', 'messenger-conversation', { fullscreenOverlay: true }),
          page('/messenger/community/:communityId', 'messenger-community', { fullscreenOverlay: true }),
          page('/contacts', 'social-contacts'),
          page('/settings', 'settings'),
          page('/join', 'social-join', { hideBottomNav: true }),
        ],
      },
    ],
  })
  // The route is settled before mounting, so the first render already shows the wanted page.
  await router.push(path)
  const app = createApp(RouterView).use(router)
  app.mount(document.body.appendChild(document.createElement('div')))
  unmount = () => app.unmount()
  await settle()
}

/** Real frames pass, so that navigations end and leaving elements go. */
const settle = async () => {
  for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame)
}
/**
 * An `aria-label` wins over the text, so a button that has one is found by its label alone.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((item) =>
    (item.getAttribute('aria-label') ?? item.textContent).includes(text),
  )
const setVisible = (state: 'visible' | 'hidden') => {
  // The state changes before the event is sent, because a listener reads it when called.
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
}

beforeEach(() => {
  // Only these are faked. With `requestAnimationFrame` faked as well, `settle` would wait forever.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  translator.locale.value = 'ru'
})
afterEach(() => {
  // Unmounting comes first, while the elements are still in the document and the parts still
  // filled.
  unmount()
  document.body.replaceChildren()
  fillShell(noParts)
  vi.useRealTimers()
})

// Only a positive number is an id; zero, negatives and words give null rather than a conversation
// that cannot exist.
it.each([
  ['12', 12],
  ['0', null],
  ['-3', null],
  ['abc', null],
])('reads the open conversation from /messenger/chat/%s: %s', async (id, expected) => {
  await show(`/messenger/chat/${id}`)
  expect(conversation.activeConversationId.value).toBe(expected)
})

it('records an opening even when the conversation is already on screen', async () => {
  await show('/messenger/chat/7')
  const push = vi.spyOn(router, 'push')
  const before = Date.now()
  // Moves the clock past `before`, so the opening counts as later. Conversation 7 was opened,
  // which is another one for 8 but not for 7 itself.
  vi.advanceTimersByTime(10)
  await conversation.openConversation(7)
  expect(push).not.toHaveBeenCalled()
  expect(wasOtherConversationOpenedSince(before, 8)).toBe(true)
  expect(wasOtherConversationOpenedSince(before, 7)).toBe(false)
})

it('closes a conversation to the chat list, a community channel to its community', async () => {
  fillShell({ communityOf: (id) => (id === 5 ? 40 : null) })
  await show('/messenger/chat/7')
  await conversation.closeConversation()
  expect(router.currentRoute.value.path).toBe('/messenger')

  await router.push('/messenger/chat/5')
  await conversation.closeConversation()
  expect(router.currentRoute.value.path).toBe('/messenger/community/40')

  // A channel that has just been deleted, while its reader goes back
  await router.push('/messenger/chat/7')
  // Both closings start from the same chat. Chat 7 has no community in `communityOf`, so the
  // second alone would lead to the list; the community named by the first must win.
  await Promise.all([conversation.closeConversation('40'), conversation.closeConversation()])
  expect(router.currentRoute.value.path).toBe('/messenger/community/40')

  await router.push('/contacts')
  // Away from a conversation there is nothing to close, so the user stays on the page.
  await conversation.closeConversation()
  expect(router.currentRoute.value.path).toBe('/contacts')
})

it('shows the voice bar, and keeps room for it, except on the community and settings pages', async () => {
  const bar = vi.fn<(props: { visible: boolean; avoidCreateFab: boolean }) => null>(() => null)
  const room = {
    activeChannelId: 3,
    activeCommunityId: 40,
    callChannelName: 'Кухня',
    muted: false,
    deafened: false,
    toggleMute: vi.fn(),
    toggleDeafen: vi.fn(),
    disconnect: vi.fn(),
    requestVoiceScreenOpen: vi.fn(),
  }
  // The mock doubles as a functional component. With its props declared, the first argument of its
  // last call shows what the shell passed in the latest render.
  fillShell({ voiceRoom: room, voiceBar: Object.assign(bar, { props: ['visible', 'avoidCreateFab'] }) })
  // The reserve is a style property on the root element: 9rem while the bar is visible, 0px when
  // it is not.
  const reserve = () => document.documentElement.style.getPropertyValue('--voice-hud-sheet-reserve')

  await show('/messenger')
  expect(bar.mock.lastCall?.[0]).toMatchObject({ visible: true, avoidCreateFab: true })
  expect(reserve()).toBe('9rem')
  for (const path of ['/settings', '/messenger/community/40']) {
    await router.push(path)
    await settle()
    expect(bar.mock.lastCall?.[0], path).toMatchObject({ visible: false })
    expect(reserve(), path).toBe('0px')
  }
})

it('has no navigation on the pages that hide it', async () => {
  await show('/join')
  expect(document.querySelector('nav')).toBeNull()
})

/**
 * Builds a reactive list of requests and returns a function that adds to it. Adding also marks the
 * list as loaded, so with `isLoaded` false the first addition plays the part of the late first
 * load.
 */
function requestsOf(ids: number[], isLoaded = true) {
  const store = reactive({
    isLoaded,
    visibleItems: ids.map((id) => ({ request: { id } })),
    // Read through the reactive object, `this` is its proxy, so the count follows the list.
    get visibleCount(): number {
      return this.visibleItems.length
    },
    ensureLoaded: () => (isLoaded ? Promise.resolve() : Promise.reject(new Error('no network'))),
    show: () => {},
  })
  fillShell({ contactRequests: store })
  return (...more: number[]) => {
    store.isLoaded = true
    store.visibleItems = [...store.visibleItems, ...more.map((id) => ({ request: { id } }))]
    return settle()
  }
}
const bubble = () => button('Открыть контакты')
/**
 * The finger starts at 100 and moves by `distance`, so `drag(53)` ends its move at 153. The events
 * are cancelable, so a handler's `preventDefault` takes effect.
 */
function drag(distance: number) {
  for (const [type, clientY] of [
    ['touchstart', 100],
    ['touchmove', 100 + distance],
    ['touchend', 0],
  ] as const)
    bubble()?.dispatchEvent(Object.assign(new Event(type, { cancelable: true }), { touches: [{ clientY }] }))
  return settle()
}

it('counts incoming contacts up to 99 and announces only those that arrive in the foreground', async () => {
  const add = requestsOf(Array.from({ length: 150 }, (_, index) => index + 1))
  await show('/messenger')
  expect(button('Контакты')?.textContent).toContain('99+')
  expect(bubble()).toBeUndefined()

  setVisible('hidden')
  await settle()
  // These arrive while the page is hidden, and returning does not announce them. The later text
  // for 203 is the one for a single request, so they are not added to it either.
  await add(201, 202)
  setVisible('visible')
  await settle()
  expect(bubble()).toBeUndefined()

  await add(203)
  expect(bubble()?.textContent).toContain('Вас добавили в контакты')
})

it('announces nobody who had asked before the start, though the list comes later', async () => {
  const add = requestsOf([], false)
  await show('/messenger')
  // The first load sets the baseline: request 1 was there before, so only request 2 is news.
  await add(1)
  expect(bubble()).toBeUndefined()
  await add(2)
  expect(bubble()?.textContent).toContain('Вас добавили в контакты')
})

it('keeps the bubble for its time, again after a short drag, and drops it after a long one', async () => {
  const add = requestsOf([])
  await show('/messenger')
  await add(1, 2)
  vi.advanceTimersByTime(5_000)
  // A short drag starts the time afresh. The bubble is still there 5 seconds later, 10 in all, and
  // gone after another 200 ms.
  await drag(40)
  bubble()?.click() // the tap that ends the drag
  await settle()
  expect(router.currentRoute.value.path).toBe('/messenger')
  vi.advanceTimersByTime(5_000)
  await settle()
  expect(bubble()?.textContent).toContain('2 новых запросов')
  vi.advanceTimersByTime(200)
  await settle()
  expect(bubble()).toBeUndefined()

  await add(3)
  expect(bubble()).toBeDefined()
  // 40 was too short to dismiss the bubble and 53 is enough, so the limit lies between them.
  await drag(53)
  expect(bubble()).toBeUndefined()
})

it('opens the contacts at a tap on the bubble', async () => {
  const add = requestsOf([])
  await show('/messenger')
  await add(1)
  bubble()?.click()
  await settle()
  expect(bubble()).toBeUndefined()
  expect(router.currentRoute.value.path).toBe('/contacts')
})
