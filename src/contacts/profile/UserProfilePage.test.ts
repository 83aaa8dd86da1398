/*
 * Mounts the profile page for the user "ben" against a faked service and reads the rendered text
 * and buttons. Each test hands the answer for the profile request to `open`, which sets up the
 * service, the router and the store and returns the element the page lives in. The page fills in
 * after its requests, so the tests poll with `vi.waitFor` before they look at what is there.
 */
import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { t } from '@/core/i18n'
import { fakeService, type Reply } from '@/core/session/fakeService'
import UserProfilePage from './UserProfilePage.vue'

vi.mock('@/social/posts/PostFeed.vue', () => ({ default: { render: () => null } }))
vi.mock('@/social/stories/StoryTray.vue', () => ({ default: { render: () => null } }))

/**
 * Answers by the end of the path: adding a contact works, the profile of ben gets the given
 * answer, the rest gets a 404. The route is pushed before mounting, so the page finds `userId`
 * from its first render.
 */
async function open(answer: Reply) {
  fakeService(({ call }) => {
    if (call.endsWith('/contacts/add')) return { status: 200, body: { status: 'added' } }
    return call.endsWith('/ben/profile') ? answer : { status: 404 }
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/profile/:userId', component: UserProfilePage }],
  })
  await router.push('/profile/ben')
  const page = document.createElement('div')
  createApp(UserProfilePage).use(createPinia()).use(router).mount(page)
  return page
}

it.each([
  { status: 403 },
  {
    status: 200,
    body: { id: 'ben', nickname: 'ben', profile_visibility: 'nobody', profile_accessible: false },
  },
])('keeps a profile closed that the service answers with %j', async (answer) => {
  const page = await open(answer)
  await vi.waitFor(() => expect(page.textContent).toContain(t('messenger.profile.accessDenied')))
  expect(page.textContent).not.toContain('ben')
})

it('cleans the names that somebody gave themselves', async () => {
  // The name starts with a right-to-left override, which would turn the text after it around, and
  // goes on for a thousand characters.
  const body = { id: 'ben', first_name: `\u202eBen${'!'.repeat(1000)}`, profile_accessible: true }
  const page = await open({ status: 200, body })
  const name = () => page.querySelector('h1')?.textContent
  await vi.waitFor(() => expect(name()).toMatch(/^Ben!/))
  expect(name()!.length).toBeLessThan(300)
})

it('shows whom the viewer has added as a friend, though their page does not say so yet', async () => {
  const page = await open({ status: 200, body: { id: 'ben', nickname: 'ben', is_friend: false } })
  const add = () =>
    [...page.querySelectorAll('button')].find(({ textContent }) =>
      textContent.includes(t('messenger.conversation.info.quickAddFriend')),
    )
  await vi.waitFor(() => expect(add()).toBeTruthy())
  add()!.click()
  await vi.waitFor(() => expect(add()).toBeUndefined())
  // Lets what is still queued run first: an answer that says `is_friend: false` once more must not
  // bring the button back.
  await new Promise((resolve) => setTimeout(resolve))
  expect(add()).toBeUndefined()
})
