/*
 * Mounts the wall of a group chat in an element outside the document, with a fake service behind
 * it. The service answers from an array that the test keeps, so changing the array changes what
 * the next request finds. Each test then acts from outside, by routed events, a refresh of the
 * posts store or a sign-out, and looks at the text on the page and at the log of requests.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { useConversationsStore } from '@/messages/conversationsStore'
import { routeEvent } from '@/runtime/events'
import { usePostsStore } from '@/social/posts/postsStore'
import ConversationWall from './ConversationWall.vue'

const created_at = '2026-07-19T09:00:00Z'
const post = { id: 'a', text: 'Tea', author: { id: 'ben' }, created_at }

/** The wall of group 7, with what the service has there for now */
function open(posts: object[]) {
  const pinia = createPinia()
  setActivePinia(pinia)
  const asked = fakeService(() => ({ status: 200, body: { data: { posts } } }))
  useConversationsStore().applyRemoteConversation({ id: 7, type: 'group' })
  const wall = { ownerType: 'group', ownerId: '7', conversationId: 7, canPost: false, topInset: 0 }
  const app = createApp(ConversationWall, wall).use(pinia)
  onTestFinished(() => app.unmount())
  const page = document.createElement('div')
  app.mount(page)
  const shows = (text: string) => vi.waitFor(() => expect(page.textContent).toContain(text))
  return { asked, shows }
}

it('shows at once what somebody is told of as a message of its chat, and soon a change of one, however many read it', async () => {
  const posts: object[] = []
  const { asked, shows } = open(posts)
  // The first request has to be out before the post exists, or the first load could bring it and
  // the event would prove nothing.
  await vi.waitFor(() => expect(asked.length).toBeGreaterThan(0))
  posts.push(post)
  const payload = { id: 1, conversation_id: 7, sender_id: 'ben', body: 'Tea', created_at }
  await routeEvent({ type: 'message.created', payload }, 'anna')
  await shows('Tea')

  asked.length = 0
  posts[0] = { ...post, text: 'Coffee' }
  vi.useFakeTimers()
  // Three updates in a row, within the three seconds that pass below, may cost one request for the
  // posts and no more.
  for (const history_revision of [2, 3, 4]) {
    const chat = { id: 7, history_revision, last_message_at: created_at }
    await routeEvent({ type: 'conversation.updated', payload: chat }, 'anna')
  }
  await vi.advanceTimersByTimeAsync(3000)
  vi.useRealTimers()
  await shows('Coffee')
  expect(asked.filter(({ call }) => call.endsWith('/posts'))).toHaveLength(1)
})

it('has the chat list ask for its line when something was written, edited or deleted', async () => {
  const posts: object[] = [post]
  const { asked, shows } = open(posts)
  const lines = () => asked.filter(({ call }) => call.endsWith('/chat/conversations/7')).length
  await shows('Tea')
  expect(lines()).toBe(0)
  // One step each: a comment is added, the text is changed, the post is gone. The chat line is
  // asked for once per step, so the count goes 1, 2, 3.
  const changes = [[{ ...post, comments_count: 1 }], [{ ...post, text: 'Coffee', comments_count: 1 }], []]
  for (const [index, change] of changes.entries()) {
    posts.splice(0, 1, ...change)
    await usePostsStore().refreshWall('group', '7')
    await vi.waitFor(() => expect(lines()).toBe(index + 1))
  }
})

it('asks for nothing when its user signs out', async () => {
  const { asked, shows } = open([post])
  useConversationsStore().change(7, { lastMessageAt: created_at })
  await shows('Tea')
  asked.length = 0
  endUserSession()
  await resetUserData()
  // A full turn of the event loop, so that a request started by a promise that is still settling
  // would be in the log.
  await new Promise((resolve) => setTimeout(resolve))
  expect(asked).toEqual([])
})
