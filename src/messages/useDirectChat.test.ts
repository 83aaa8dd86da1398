/*
 * Checks that a chat opens only if whoever asked is still there when the service answers. The
 * store's request is replaced by a promise that each test settles through `answer`, so a test can
 * act between question and answer. The path, `openingWith` and the toast then show the outcome.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { createApp, ref } from 'vue'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import { RequestError } from '@/core/errors'
import { currentToast } from '@/core/ui/toast'
import { useConversationsStore } from './conversationsStore'
import { useDirectChat } from './useDirectChat'

const isCardOpen = ref(true)
let router: Router
let card: ReturnType<typeof useDirectChat>
let answer: (conversationId: Promise<number> | number) => void

beforeEach(async () => {
  const blank = { render: () => null }
  router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/feed', component: blank },
      { path: '/contacts', component: blank },
      { path: '/chat/:conversationId', name: 'messenger-conversation', component: blank },
    ],
  })
  await router.push('/contacts')
  setActivePinia(createPinia())
  // Stays pending until a test calls `answer`; resolving it with a rejected promise makes the
  // request fail.
  const found = new Promise<number>((resolve) => (answer = resolve))
  // The spy sits on the store of the active pinia, so that pinia has to be set before this and is
  // the one openChatWith finds.
  vi.spyOn(useConversationsStore(), 'ensureDirectConversation').mockReturnValue(found)
  isCardOpen.value = true
  // Called in the setup of an app with the router, where injection and watchers work as on a
  // screen.
  const app = createApp({
    setup: () => void (card = useDirectChat(isCardOpen)),
    render: () => null,
  })
  app.use(router).mount(document.createElement('div'))
})

it.each([
  ['waits', () => {}, '/chat/7'],
  ['writes elsewhere', () => window.dispatchEvent(new Event('input')), '/contacts'],
  ['closes the card', () => (isCardOpen.value = false), '/contacts'],
  ['goes to another page', () => router.push('/feed'), '/feed'],
])('whoever %s while the chat is being opened', async (_, moveOn, path) => {
  // Not awaited yet: it cannot finish before `answer` is called below.
  const opened = card.openChatWith('ben')
  expect(card.openingWith.value).toBe('ben')
  await moveOn()
  answer(7)
  await opened
  expect(router.currentRoute.value.path).toBe(path)
  // Cleared in every case, by moving on or by the answer.
  expect(card.openingWith.value).toBeNull()
})

it('says when somebody accepts no messages', async () => {
  const response = { status: 403, data: { error: 'messages_closed' } }
  answer(Promise.reject(new RequestError('Refused', { method: 'POST', path: '/', response })))
  await card.openChatWith('ben')
  expect(currentToast.value?.text).toBe('This person is not accepting messages')
  expect(card.openingWith.value).toBeNull()
})
