/*
 * Mounts the edit sheet with a mocked service and replaces the community from outside while an
 * edit is unsaved. The render function reads the community from a ref, so each replacement reaches
 * the sheet as a new prop.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp, h, nextTick, shallowRef } from 'vue'
import * as api from '../communityApi'
import type { Community } from '../records'
import CommunityEditSheet from './CommunityEditSheet.vue'

vi.mock('../communityApi')

it('follows what others change meanwhile, rights too, and sends only what was edited here', async () => {
  const community = shallowRef({ id: 'c', name: 'Sky', description: 'Stars', my_permissions: 4 } as Community)
  const pinia = createPinia()
  setActivePinia(pinia)
  const app = createApp({ render: () => h(CommunityEditSheet, { community: community.value }) })
  app.use(pinia).mount(document.createElement('div'))
  // The root element is never attached, so the fields can be found through `document` only once
  // the sheet has put them there itself.
  await vi.waitFor(() => expect(document.querySelector('textarea')).toBeTruthy())
  const [name, text] = [document.querySelector('input[maxlength]')!, document.querySelector('textarea')!]
  const type = async (field: Element, value: string) => {
    Object.assign(field, { value }).dispatchEvent(new Event('input'))
    await nextTick()
  }
  const save = document.querySelector<HTMLButtonElement>('button[type=submit]')!

  await type(text, 'Stars and tea')
  // A new object is needed, since a shallow ref does not notice a changed field.
  community.value = { ...community.value, name: 'Night sky' }
  await nextTick()
  expect(name).toHaveProperty('value', 'Night sky')
  save.click()
  expect(api.putCommunity).toHaveBeenCalledWith('c', { description: 'Stars and tea' })
  // Without bit 4 saving is barred, yet the typed text must survive.
  community.value = { ...community.value, my_permissions: 0 }
  await nextTick()
  expect([save.disabled, text]).toEqual([true, expect.objectContaining({ value: 'Stars and tea' })])
  app.unmount()
})
