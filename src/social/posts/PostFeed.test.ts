/*
 * Mounts the feed against a fake service and checks what it shows when posts fail to load, come
 * back or are added by others. The helper that tries again is mocked, so a repeat happens only
 * when a test calls the function that the feed last handed over. The last test fakes the intervals
 * and the page's visibility to follow the regular asking until the feed is closed.
 */
import { createPinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import PostFeed from './PostFeed.vue'

vi.mock('@/data/realtime/tryAgain')

/**
 * The text serves as the id too, so posts with different texts are different posts.
 */
const postOf = (text: string) => ({
  id: text,
  author: { id: 'ben', nickname: 'ben' },
  text,
  media: [],
  reactions: [],
})

function openFeed(of: Record<string, unknown> = { feed: true }) {
  const page = document.createElement('div')
  const app = createApp(PostFeed, of).use(createPinia())
  app.mount(page)
  return { page, alert: () => page.querySelector('[role=alert]'), close: () => app.unmount() }
}

it('says once that there are no posts to be had, and shows them when their service is well again', async () => {
  let answer: Reply | Promise<Reply> = { status: 503 }
  fakeService(() => answer)
  const { page, alert } = openFeed()
  await vi.waitFor(() => expect(alert()).not.toBeNull())
  const said = alert()

  const next = held<Reply>()
  // The service reads `answer` at each request, so the next attempt stays open until `next` is
  // given.
  answer = next.promise
  vi.mocked(tryAgainWhileConnected).mock.lastCall![0]()
  await new Promise((resolve) => setTimeout(resolve, 20))
  // It has to be the same element, not just an equal one: screen readers announce an alert that is
  // put in anew, and the message should be said once.
  expect(alert()).toBe(said)
  next.give({ status: 200, body: { data: { posts: [postOf('Pie')] } } })
  await vi.waitFor(() => expect(page.textContent).toContain('Pie'))
  expect(alert()).toBeNull()
})

it('keeps the posts while further ones are not to be had, and says so below them until they are', async () => {
  let isIll = false
  fakeService(({ address }) => {
    if (isIll) return { status: 503 }
    // Only the first page names a cursor, so the request with `cursor=` gets 'Tea', after which
    // there is nothing further.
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
  // The service is still ill, so this attempt fails as well and must not take the message away.
  await lookAgain()
  expect(alert()).not.toBeNull()

  isIll = false
  more()!.click()
  await vi.waitFor(() => expect(page.textContent).toMatch(/Pie.*Tea/s))
  expect(alert()).toBeNull()
})

it('asks what others write on the wall of a group, for as long as somebody looks at it', async () => {
  // Timeouts stay real; only the intervals are moved by hand.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const look = vi.spyOn(document, 'visibilityState', 'get')
  const turnsTo = (state: DocumentVisibilityState) => {
    look.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  const posts = [postOf('Pie')]
  const asked = fakeService(() => ({ status: 200, body: { data: { posts } } }))
  const { page, close } = openFeed({ ownerType: 'group', ownerId: '7' })
  await vi.waitFor(() => expect(page.textContent).toContain('Pie'))
  // The service answers with this same array, so the next request finds the new post on top.
  posts.unshift(postOf('Tea'))
  vi.advanceTimersByTime(30_000)
  await vi.waitFor(() => expect(page.textContent).toMatch(/Tea.*Pie/s))

  turnsTo('hidden')
  await nextTick()
  const before = asked.length
  // Three times the wait that brought 'Tea' before, yet a hidden page must not ask even once.
  vi.advanceTimersByTime(90_000)
  expect(asked).toHaveLength(before)
  turnsTo('visible')
  await vi.waitFor(() => expect(asked.length).toBeGreaterThan(before))
  close()
  // Only intervals are faked, so a count of zero means that closing the feed left none running.
  expect(vi.getTimerCount()).toBe(0)
})
