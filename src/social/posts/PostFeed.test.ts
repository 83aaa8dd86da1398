import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import PostFeed from './PostFeed.vue'

vi.mock('@/data/realtime/tryAgain')

const postOf = (text: string) => ({
  id: text,
  author: { id: 'ben', nickname: 'ben' },
  text,
  media: [],
  reactions: [],
})

function openFeed() {
  const page = document.createElement('div')
  createApp(PostFeed, { feed: true }).use(createPinia()).mount(page)
  return { page, alert: () => page.querySelector('[role=alert]') }
}

it('says once that there are no posts to be had, and shows them when their service is well again', async () => {
  let answer: Reply | Promise<Reply> = { status: 503 }
  fakeService(() => answer)
  const { page, alert } = openFeed()
  await vi.waitFor(() => expect(alert()).not.toBeNull())
  const said = alert()

  const next = held<Reply>()
  answer = next.promise
  vi.mocked(tryAgainWhileConnected).mock.lastCall![0]()
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(alert()).toBe(said)
  next.give({ status: 200, body: { data: { posts: [postOf('Pie')] } } })
  await vi.waitFor(() => expect(page.textContent).toContain('Pie'))
  expect(alert()).toBeNull()
})

it('keeps the posts while further ones are not to be had, and says so below them until they are', async () => {
  let isIll = false
  fakeService(({ address }) => {
    if (isIll) return { status: 503 }
    const page = address.includes('cursor=')
      ? { posts: [postOf('Tea')] }
      : { posts: [postOf('Pie')], next_cursor: 'c' }
    return { status: 200, body: { data: page } }
  })
  const { page, alert } = openFeed()
  const more = () => page.querySelector<HTMLElement>('.further')
  await vi.waitFor(() => expect(more()).not.toBeNull())
  isIll = true
  more()!.click()
  await vi.waitFor(() => expect(alert()?.previousElementSibling?.textContent).toContain('Pie'))
  const lookAgain = vi.mocked(tryAgainWhileConnected).mock.lastCall![0]
  await lookAgain()
  expect(alert()).not.toBeNull()

  isIll = false
  more()!.click()
  await vi.waitFor(() => expect(page.textContent).toMatch(/Pie.*Tea/s))
  expect(alert()).toBeNull()
})
