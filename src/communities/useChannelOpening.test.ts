/*
 * Mounts a page that uses the composable inside a memory router, with a picker provided by the
 * app. The lookup of a channel's conversation is held back, so that the choice can be cancelled
 * between the tap and the answer.
 */
import { createPinia, setActivePinia } from 'pinia'
import { createApp, h, ref } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { expect, it, vi } from 'vitest'
import { fetchChannelConversationId } from './communityApi'
import type { CommunityChannel } from './records'
import { targetPicker } from './targetPicker'
import { useChannelOpening } from './useChannelOpening'

vi.mock('./communityApi')
vi.mock('@/messages/repository/conversations')

it('neither chooses nor opens a channel that was found after the choice was cancelled', async () => {
  let opening!: ReturnType<typeof useChannelOpening>
  // The composable injects the picker, so it has to run in a component's setup; its result is
  // handed out through `opening`.
  const page = (path: string, name: string) => ({
    path,
    name,
    component: { setup: () => ((opening = useChannelOpening()), () => h('p')) },
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [page('/', 'messenger'), page('/chat/:conversationId', 'messenger-conversation')],
  })
  await router.push('/')
  const active = ref(true)
  const toggle = vi.fn()
  const pinia = createPinia()
  setActivePinia(pinia)
  const app = createApp(RouterView).use(pinia).use(router)
  app.provide(targetPicker, { active, selectedIds: ref([]), toggle, cancel: () => {} })
  app.mount(document.createElement('div'))

  // The first round leaves the choice active and proves that `toggle` is reached at all. Each
  // round has its own channel id, because a conversation found once is remembered and would not be
  // looked up again.
  for (const isCancelled of [false, true]) {
    let answer = (_id: number) => {}
    vi.mocked(fetchChannelConversationId).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    const channel = { id: `c-${isCancelled}`, community_id: 'sky' } as CommunityChannel
    const choosing = opening.choose(channel)
    active.value = !isCancelled
    answer(5)
    await choosing
  }
  expect([toggle.mock.calls, router.currentRoute.value.path]).toEqual([[[5]], '/'])
  app.unmount()
})
