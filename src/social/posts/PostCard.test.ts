/*
 * Edits one post through its mounted card while the service fails midway, and checks that the last
 * wish wins. The store loads the post first; the card is then drawn from that store and worked
 * with clicks and form events. The first save is kept by the service but its answer is lost, the
 * second does not get through, and the third brings back the original text and audience.
 */
import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import PostCard from './PostCard.vue'
import type { Post } from './postsApi'
import { usePostsStore } from './postsStore'

it('becomes what its author wanted last, though what they wanted before has arrived without an answer', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let known: Post = {
    id: 'p',
    author: { id: 'anna', name: 'Anna' },
    text: 'Come in',
    media: [],
    visibility: 'nobody',
    reactions: [],
    comments_count: 0,
    views: 0,
    reposts_count: 0,
    is_mine: true,
    created_at: '2026-05-01T10:00:00Z',
    updated_at: '',
  }
  // 'stands' answers normally, 'breaks' keeps one more PUT but loses its answer, and 'is down'
  // keeps nothing and answers nothing.
  let line = 'stands'
  fakeService(({ call, body }) => {
    if (line === 'is down') return null
    // The change is stored before the line breaks, so the service knows something that the card
    // was never told.
    if (call.startsWith('PUT')) known = { ...known, ...(body as Partial<Post>) }
    if (call.startsWith('PUT') && line === 'breaks') {
      line = 'is down'
      return null
    }
    return { status: 200, body: { data: known } }
  })
  const pinia = createPinia()
  const posts = usePostsStore(pinia)
  await posts.ensurePost('p')

  document.body.innerHTML = '<div id="app"></div>'
  const app = createApp(() => h(PostCard, { post: posts.postById('p')! }))
  app.use(pinia).mount('#app')
  const press = async (selector: string) => {
    document.querySelector<HTMLElement>(selector)!.click()
    await nextTick()
  }
  const field = () => document.querySelector('textarea')
  async function save(text: string, audience: number) {
    field()!.value = text
    field()!.dispatchEvent(new Event('input'))
    await press('form [aria-haspopup=menu]')
    // The position counts from one: 1 gives 'everyone' and 3 gives 'nobody', as the checks below
    // show.
    await press(`[role=menuitemradio]:nth-child(${audience})`)
    document.querySelector('form')!.dispatchEvent(new Event('submit'))
    await nextTick()
    // Holds when the field is enabled again and also when the form has closed, as undefined is not
    // true either.
    await vi.waitFor(() => expect(field()?.disabled).not.toBe(true))
  }
  await press('[aria-haspopup=menu]')
  await press('[role=menuitem]')
  line = 'breaks'
  await save('Come in, the code is 1234', 1)
  expect(known).toMatchObject({ text: 'Come in, the code is 1234', visibility: 'everyone' })
  // These are the very values from before the first save. Taken for no change against an older
  // copy, they would never be sent, and the code would stay public.
  await save('Come in', 3)
  expect(field()).not.toBeNull()
  line = 'stands'
  await save('Come in', 3)
  expect(field()).toBeNull()
  expect(known).toMatchObject({ text: 'Come in', visibility: 'nobody' })
  app.unmount()
})
