import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import PostFeed from './PostFeed.vue'

vi.mock('@/data/realtime/tryAgain')

it('says once that there are no posts to be had, and shows them when their service is well again', async () => {
  let answer: Reply | Promise<Reply> = { status: 503 }
  fakeService(() => answer)
  const page = document.createElement('div')
  createApp(PostFeed, { feed: true }).use(createPinia()).mount(page)
  const alert = () => page.querySelector('[role=alert]')
  await vi.waitFor(() => expect(alert()).not.toBeNull())
  const said = alert()

  const next = held<Reply>()
  answer = next.promise
  vi.mocked(tryAgainWhileConnected).mock.lastCall![0]()
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(alert()).toBe(said)
  const post = { id: 'p', author: { id: 'ben', nickname: 'ben' }, text: 'Pie', media: [], reactions: [] }
  next.give({ status: 200, body: { data: { posts: [post] } } })
  await vi.waitFor(() => expect(page.textContent).toContain('Pie'))
  expect(alert()).toBeNull()
})
