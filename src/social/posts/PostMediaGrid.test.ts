import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { useMediaViewer } from '@/messages/viewer/useMediaViewer'
import PostMediaGrid from './PostMediaGrid.vue'

it('opens a film that the browser cannot play, to be saved from the viewer', async () => {
  vi.stubGlobal('IntersectionObserver', undefined) // all is near the screen
  fakeService(({ body }) => {
    const { media_id } = body as { media_id: string }
    const access_url = `https://media.example/${media_id}`
    return { status: 200, body: { access_url, expires_at: Date.now() + 3_600_000, mime_type: 'video/mp4' } }
  })
  const media = ['river', 'town'].map((media_id) => ({ media_id, kind: 'video' as const }))
  const page = document.body.appendChild(document.createElement('div'))
  const app = createApp(PostMediaGrid, { media: [{ media_id: 'lake', kind: 'image' }, ...media] })
  app.mount(page)
  await vi.waitFor(() => expect(page.querySelectorAll('video')).toHaveLength(2))

  page.querySelectorAll('video')[1]!.dispatchEvent(new Event('error'))
  await vi.waitFor(() => expect(page.querySelectorAll('video')).toHaveLength(1))
  page.querySelectorAll('button')[1]!.click()
  const { items, shownKey } = useMediaViewer()
  expect(items.value.find(({ key }) => key === shownKey.value)).toMatchObject({
    media_id: 'town',
    mime_type: 'video/mp4',
  })
  app.unmount()
})
