import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { useMediaViewer } from '@/messages/viewer/useMediaViewer'
import ConversationInfoTabs from './ConversationInfoTabs.vue'

const photo = (id: number, time: string) => ({
  id,
  conversation_id: 1,
  type: 'image',
  created_at: `2026-01-01T${time}`,
  attachments: [{ id, type: 'image', media_id: `photo ${id}` }],
})

it('opens the tapped photo whatever the order of a page, and asks for no more once a page brings nothing', async () => {
  const pages = [[photo(1, '10:00:00.79Z'), photo(2, '10:00:00.791Z'), photo(3, '10:00:01Z')]]
  const asked = fakeService(({ call }) => {
    const data = call.endsWith('/shared') ? (pages.shift() ?? []) : []
    return { status: 200, body: { data, meta: { has_more: asked.length < 50 } } }
  })
  const pinia = createPinia()
  setActivePinia(pinia)
  const app = createApp(ConversationInfoTabs, { conversationId: 1, isGroup: false }).use(pinia)
  onTestFinished(() => app.unmount())
  const page = document.createElement('div')
  app.mount(page)
  const tiles = () => page.querySelectorAll<HTMLElement>('[role=tabpanel] button')
  await vi.waitFor(() => expect(tiles()).toHaveLength(3))
  tiles()[1]!.click()
  const viewer = useMediaViewer()
  expect([viewer.items.value.map(({ key }) => key), viewer.shownKey.value]).toEqual([
    ['1-0', '2-0', '3-0'],
    '2-0',
  ])
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(asked.filter(({ call }) => call.endsWith('/shared'))).toHaveLength(2)
})
