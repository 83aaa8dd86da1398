/*
 * Mounts the album picker against a faked service and checks two things that hang on timing: that
 * an opening asks for the albums anew, and that an album made for one story does not receive the
 * next one. Both tests change refs that a render function reads, because props handed straight to
 * `createApp` would stay as they were at mounting.
 */
import { createPinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, ref, shallowRef } from 'vue'
import { t } from '@/core/i18n'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import AlbumPickerSheet from './AlbumPickerSheet.vue'
import type { Story } from './storiesApi'

let unmount = () => {}
afterEach(() => unmount())

it('says at each opening who may see an album now', async () => {
  const album = { id: 'a1', title: 'Summer', author: { id: 'anna', nickname: 'anna' }, is_mine: true }
  let visibility = 'private'
  fakeService(() => ({ status: 200, body: { data: [{ ...album, visibility }] } }))
  document.body.innerHTML = '<div id="app"></div>'
  const open = ref(true)
  const app = createApp(() => h(AlbumPickerSheet, { open: open.value, story: null }))
  app.use(createPinia()).mount('#app')
  unmount = () => app.unmount()
  const says = (label: string) => vi.waitFor(() => expect(document.body.textContent).toContain(label))
  await says(t('stories.album.visibilityNone'))

  open.value = false
  // The closed state has to be rendered once. Without this tick, false and true would fall into
  // one update and the sheet would see no change.
  await nextTick()
  visibility = 'public' // on another device
  open.value = true
  await says(t('stories.album.visibilityAll'))
})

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

  // The story changes while the POST is still held, so the new album arrives when the sheet
  // already shows `s2`.
  story.value = { id: 's2' } as Story // closed meanwhile, and opened for the next one
  answer.give({ status: 200, body: { data: { id: 'a1', title: 'Summer' } } })
  // There is no event to wait for when nothing should happen; a wrong PUT gets 20 ms to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(asked.filter(({ call }) => call.startsWith('PUT'))).toEqual([])
})
