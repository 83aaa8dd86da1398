import { createPinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, shallowRef } from 'vue'
import { t } from '@/core/i18n'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import AlbumPickerSheet from './AlbumPickerSheet.vue'
import type { Story } from './storiesApi'

let unmount = () => {}
afterEach(() => unmount())

it('files no other story into a new album than the one it was made for', async () => {
  const answer = held<Reply>()
  const asked = fakeService(({ call }) =>
    call.startsWith('POST') ? answer.promise : { status: 200, body: { data: [] } },
  )
  document.body.innerHTML = '<div id="app"></div>'
  const story = shallowRef({ id: 's1' } as Story)
  const app = createApp(() => h(AlbumPickerSheet, { open: true, story: story.value }))
  app.use(createPinia()).mount('#app')
  unmount = () => app.unmount()
  await nextTick()

  const rows = [...document.querySelectorAll<HTMLElement>('.row')]
  rows.find(({ textContent }) => textContent?.includes(t('stories.album.newAlbum')))!.click()
  await nextTick()
  const field = document.querySelector('input')!
  field.value = 'Summer'
  field.dispatchEvent(new Event('input'))
  await nextTick()
  document.querySelector('form')!.dispatchEvent(new Event('submit'))
  await vi.waitFor(() => expect(asked.some(({ call }) => call.startsWith('POST'))).toBe(true))

  story.value = { id: 's2' } as Story // closed meanwhile, and opened for the next one
  answer.give({ status: 200, body: { data: { id: 'a1', title: 'Summer' } } })
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(asked.filter(({ call }) => call.startsWith('PUT'))).toEqual([])
})
