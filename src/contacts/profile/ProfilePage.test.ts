/*
 * Mounts the profile page with an answer for the user alone, and expects the name in its heading
 * all the same.
 */
import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import ProfilePage from './ProfilePage.vue'

it('stands there while the services of its picture and games give no answer', async () => {
  const me = { id: 'anna', first_name: 'Anna', avatar_media_id: 'picture' }
  // The other requests stay pending for good instead of failing, so a page that waited for them
  // would never show the heading.
  fakeService(({ call }) =>
    call.endsWith('/users/me') ? { status: 200, body: me } : new Promise<never>(() => {}),
  )
  const page = document.createElement('div')
  createApp(ProfilePage).use(createPinia()).mount(page)
  await vi.waitFor(() => expect(page.querySelector('h1')?.textContent).toContain('Anna'))
})
