import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { useConversationsStore } from '@/messages/conversationsStore'
import { routeEvent } from '@/runtime/events'
import { usePostsStore } from '@/social/posts/postsStore'
import ConversationWall from './ConversationWall.vue'

it('shows at once what somebody is told of as a message of its chat', async () => {
  const pinia = createPinia()
  setActivePinia(pinia)
  const posts: object[] = []
  const asked = fakeService(() => ({ status: 200, body: { data: { posts } } }))
  useConversationsStore().applyRemoteConversation({ id: 7, type: 'group' })
  const wall = { ownerType: 'group', ownerId: '7', conversationId: 7, canPost: false, topInset: 0 }
  const app = createApp(ConversationWall, wall).use(pinia)
  onTestFinished(() => app.unmount())
  const page = document.createElement('div')
  app.mount(page)
  await vi.waitFor(() => expect(asked.length).toBeGreaterThan(0))

  const created_at = '2026-07-19T09:00:00Z'
  posts.push({ id: 'a', text: 'Tea', author: { id: 'ben' }, created_at })
  const payload = { id: 1, conversation_id: 7, sender_id: 'ben', body: 'Tea', created_at }
  await routeEvent({ type: 'message.created', payload }, 'anna')
  await vi.waitFor(() => expect(page.textContent).toContain('Tea'))
})

it('has the chat list ask for its line when something was written, edited or deleted', async () => {
  const pinia = createPinia()
  setActivePinia(pinia)
  const post = { id: 'a', text: 'Tea', author: { id: 'ben' }, created_at: '2026-07-19T09:00:00Z' }
  let posts: object[] = [post]
  const asked = fakeService(() => ({ status: 200, body: { data: { posts } } }))
  const lines = () => asked.filter(({ call }) => call.endsWith('/chat/conversations/7')).length
  const wall = { ownerType: 'group', ownerId: '7', conversationId: 7, canPost: false, topInset: 0 }
  const app = createApp(ConversationWall, wall).use(pinia)
  onTestFinished(() => app.unmount())
  const page = document.createElement('div')
  app.mount(page)
  await vi.waitFor(() => expect(page.textContent).toContain('Tea'))
  expect(lines()).toBe(0)

  const changes = [[{ ...post, comments_count: 1 }], [{ ...post, text: 'Coffee', comments_count: 1 }], []]
  for (const [index, change] of changes.entries()) {
    posts = change
    await usePostsStore().refreshWall('group', '7')
    await vi.waitFor(() => expect(lines()).toBe(index + 1))
  }
})
