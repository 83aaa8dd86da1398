/*
 * Mounts a post's media grid on a real page and checks that a click on the film hands it to the
 * media viewer, both after its player failed and when two pictures stand beside it. The faked
 * service gives every medium an address, and the viewer's shared state shows what was opened.
 */
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { useMediaViewer } from '@/messages/viewer/useMediaViewer'
import PostMediaGrid from './PostMediaGrid.vue'

it.each([
  { film: 'that the browser cannot play, to be saved from there', beside: ['lake'], isBroken: true },
  { film: 'that has no room for a player', beside: ['lake', 'forest'], isBroken: false },
])('opens a film in the viewer $film', async ({ beside, isBroken }) => {
  vi.stubGlobal('IntersectionObserver', undefined) // all is near the screen
  fakeService(({ body }) => {
    const { media_id } = body as { media_id: string }
    const access_url = `https://media.example/${media_id}`
    return { status: 200, body: { access_url, expires_at: Date.now() + 3_600_000, mime_type: 'video/mp4' } }
  })
  const pictures = beside.map((media_id) => ({ media_id, kind: 'image' as const }))
  const page = document.body.appendChild(document.createElement('div'))
  const app = createApp(PostMediaGrid, { media: [...pictures, { media_id: 'town', kind: 'video' }] })
  app.mount(page)
  await vi.waitFor(() => expect(page.querySelector('video')).not.toBeNull())

  if (isBroken) page.querySelector('video')!.dispatchEvent(new Event('error'))
  // This collection is live, so the wait below sees buttons that are drawn later.
  const buttons = page.getElementsByTagName('button')
  await vi.waitFor(() => expect(buttons).toHaveLength(beside.length + 1))
  // The film comes last in `media`: beside two pictures its button has index 2.
  buttons[beside.length]!.click()
  const { items, shownKey } = useMediaViewer()
  expect(items.value.find(({ key }) => key === shownKey.value)).toMatchObject({
    media_id: 'town',
    mime_type: 'video/mp4',
  })
  app.unmount()
})
