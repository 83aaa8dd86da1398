import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import type { SubmittedPost } from './postDrafts'
import PostComposer from './PostComposer.vue'

it('takes what is written in an emptied field for another post, though it begins like the last one', async () => {
  const sent: SubmittedPost[] = []
  const onSubmit = async (post: SubmittedPost) => {
    sent.push(post)
    throw new Error('the answer was lost')
  }
  document.body.innerHTML = '<div id="app"></div>'
  const app = createApp(() => h(PostComposer, { wall: 'user:anna', onSubmit }))
  app.use(createPinia()).mount('#app')
  const field = () => document.querySelector('textarea')
  async function write(text: string) {
    field()!.value = text
    field()!.dispatchEvent(new Event('input'))
    await nextTick()
  }
  async function publish() {
    const count = sent.length
    document.querySelector('form')!.dispatchEvent(new Event('submit'))
    await vi.waitFor(() => expect(sent).toHaveLength(count + 1))
    await vi.waitFor(() => expect(field()?.value).toBe(sent.at(-1)!.text))
  }
  document.querySelector<HTMLElement>('.invitation')!.click()
  await nextTick()
  await write('Good morning')
  await publish()
  await write('Good morning, all')
  await publish()
  await write('')
  await write('Good morning, all: the party is at five')
  await publish()
  app.unmount()
  const ids = sent.map(({ client_id }) => client_id)
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2])
})
