// For tests: runs composables as the panel of an open conversation does.
import { createPinia, setActivePinia } from 'pinia'
import { createApp, onUnmounted } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { currentUser } from '@/core/session/useAuth'
import { sampleMessage } from '@/data/sampleRecords'
import type { Message } from '@/data/types'
import { resetUserData } from '@/core/userDataReset'
import { receive } from '@/messages/store/state'

/**
 * Shared by the route, the sample messages and the tests, so that a composable works on the
 * conversation that is open.
 */
export const conversationId = 1

/** Answers what the set-up answers, and a function that closes the panel. */
export async function openPanel<T>(setup: () => T): Promise<T & { closePanel: () => Promise<void> }> {
  const component = { template: '<div />' }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/messenger', name: 'messenger', component },
      { path: '/messenger/chat/:conversationId', name: 'messenger-conversation', component },
    ],
  })
  // Before mounting, so that the set-up already finds the route of an open chat.
  await router.push(`/messenger/chat/${conversationId}`)
  const pinia = createPinia()
  // Makes the stores that a test takes outside the component the same ones that the panel uses.
  setActivePinia(pinia)
  currentUser.value = { id: 'anna', name: 'Anna' }
  // Filled while mount() runs the set-up synchronously, so it is there when the answer is put
  // together.
  let parts: T | undefined
  const app = createApp({
    setup() {
      parts = setup()
      onUnmounted(() => (currentUser.value = null))
      return () => null
    },
  })
  app.use(pinia).use(router).mount(document.createElement('div'))
  return {
    ...parts!,
    // Unmounting comes first: it disposes of the composables' watchers before the user data is
    // reset under them.
    async closePanel() {
      app.unmount()
      await resetUserData()
    },
  }
}

/** Messages that Ben wrote, unless said otherwise. */
export function showMessages(...messages: Partial<Message>[]): Message[] {
  // Ids count from 1 in each call, so two empty objects become messages 1 and 2; given fields come
  // last and override the defaults.
  const whole = messages.map((fields, index) =>
    sampleMessage({ id: index + 1, conversationId, senderId: 'ben', ...fields }),
  )
  receive(conversationId, whole)
  return whole
}
