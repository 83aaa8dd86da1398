/*
 * Mounts the info tabs on a detached page against a fake service and follows what a tap on a
 * shared item does: a photo opens in the media viewer, a round video starts playing and the page
 * asks to be closed. `open` waits until the tiles are there, so a test can click at once. The
 * viewer and the playback store outlive the mounted app, which is why each test closes or stops
 * what it has started.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { useMediaViewer } from '@/messages/viewer/useMediaViewer'
import { voicePlaybackStore } from '@/messages/voicePlaybackStore'
import ConversationInfoTabs from './ConversationInfoTabs.vue'

const viewer = useMediaViewer()

/** The page of a chat with these in every tab. The service says that there is more, though nothing comes. */
async function open(...shared: object[]) {
  const asked = fakeService(({ call, address }) => {
    const data = call.endsWith('/shared') && !address.includes('before_id') ? shared : []
    // More is promised for the first 49 requests, so tabs that kept asking would end with a wrong
    // count instead of running forever.
    return { status: 200, body: { data, meta: { has_more: asked.length < 50 } } }
  })
  const pinia = createPinia()
  setActivePinia(pinia)
  const onClose = vi.fn()
  const app = createApp(ConversationInfoTabs, { conversationId: 1, isGroup: false, onClose }).use(pinia)
  onTestFinished(() => app.unmount())
  const page = document.createElement('div')
  app.mount(page)
  const tiles = () => page.querySelectorAll<HTMLElement>('[role=tabpanel] button')
  await vi.waitFor(() => expect(tiles()).toHaveLength(shared.length))
  return { asked, tiles, onClose }
}

const photo = (id: number, time: string) => ({
  id,
  conversation_id: 1,
  type: 'image',
  created_at: `2026-01-01T${time}`,
  attachments: [{ id, type: 'image', media_id: `photo ${id}` }],
})

it('opens the tapped photo whatever the order of a page, and asks for no more once a page brings nothing', async () => {
  const { asked, tiles } = await open(
    photo(1, '10:00:00.79Z'),
    photo(2, '10:00:00.791Z'),
    photo(3, '10:00:01Z'),
  )
  tiles()[1]!.click()
  // Photos 1 and 2 are one millisecond apart, 790 and 791. Compared as text, '.791Z' would come
  // before '.79Z', because '1' sorts before 'Z', and the tap would meet a different order.
  expect(viewer.items.value.map(({ key }) => key)).toEqual(['1-0', '2-0', '3-0'])
  expect(viewer.shownKey.value).toBe('2-0')
  viewer.close()
  await new Promise((resolve) => setTimeout(resolve, 50))
  // One request for the page with the photos and one that brought nothing; the pause above gives a
  // third the time to show up.
  expect(asked.filter(({ call }) => call.endsWith('/shared'))).toHaveLength(2)
})

it('plays the tapped round video in the chat where it comes from its message', async () => {
  const circle = { type: 'video_circle', has_media: true, is_video_circle: true, mime_type: 'video/mp4' }
  const { tiles, onClose } = await open({ ...photo(2, '10:00:00Z'), ...circle, attachments: [] })
  tiles()[0]!.click()
  expect([viewer.isOpen.value, voicePlaybackStore.isActiveMessage(2)]).toEqual([false, true])
  expect(onClose).toHaveBeenCalled()
  voicePlaybackStore.stop()
})
