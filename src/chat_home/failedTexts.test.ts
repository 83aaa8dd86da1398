/*
 * Checks that a text that could not be sent stays noticeable in the chat list, both in the row of
 * its own chat and in the row of the community around it. The setup fills the store with two chats
 * of one community and a failed local copy in the first. Each test then mounts a row on a detached
 * element and reads its DOM.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createApp, h } from 'vue'
import { buildCommunityAggregates } from '@/communities/aggregates'
import CommunityConversationRow from '@/communities/CommunityConversationRow.vue'
import type { Community } from '@/communities/records'
import { translator } from '@/core/i18n'
import { formatShortDate } from '@/core/texts/moments'
import { sampleMessage } from '@/data/sampleRecords'
import { tempMessageIdBase } from '@/data/types'
import { useConversationsStore } from '@/messages/conversationsStore'
import { addLocalCopy } from '@/messages/store/state'
import MessengerConversationItem from './MessengerConversationItem.vue'

const [before, after] = ['2026-02-01T10:00:00Z', '2026-02-03T10:00:00Z']
/**
 * A no-op at first, so that `afterEach` has something to call even if the first test fails before
 * `show` has mounted a row.
 */
let unmount = () => {}

/** In the first chat a text could not be sent; then somebody wrote in the second, and in the first. */
beforeEach(() => {
  translator.locale.value = 'en'
  setActivePinia(createPinia())
  for (const id of [1, 2])
    useConversationsStore().applyRemoteConversation({
      id,
      type: 'community',
      community_id: 'c',
      last_message_at: after,
      last_message: { id, sender_id: 'ben', body: 'Later' },
    })
  // Dated 1 February, while both chats have their last message on 3 February, so the row's text
  // and its time can be told apart.
  const failed = { id: tempMessageIdBase, conversationId: 1, status: 'failed', content: 'Lost' } as const
  addLocalCopy(sampleMessage({ ...failed, createdAt: before }))
})
afterEach(() => unmount())

function show(row: () => ReturnType<typeof h>): HTMLElement {
  const app = createApp(row)
  const place = document.createElement('div')
  app.mount(place)
  unmount = () => app.unmount()
  return place
}
const mark = '[aria-label="Could not send message"]'

it('a chat shows the text, and the time that has put it in its place', () => {
  const conversation = useConversationsStore().inOrder.find(({ id }) => id === 1)!
  const row = show(() => h(MessengerConversationItem, { conversation }))
  expect(row.querySelector(mark)).toBeTruthy()
  expect(row.textContent).toContain('Lost')
  expect(row.querySelector('.time')?.textContent).toBe(formatShortDate(after))
})

it('a community keeps the mark, though it speaks for another channel', () => {
  const community = { id: 'c', name: 'Sky' } as Community
  const [aggregate] = buildCommunityAggregates([community], useConversationsStore().byCommunityId)
  // Both chats have the same last time and chat 2 speaks for the community, so the mark has to
  // come from chat 1, whose text the row does not stand for.
  expect(aggregate?.lastConversation?.id).toBe(2)
  const row = show(() => h(CommunityConversationRow, { aggregate: aggregate! }))
  expect(row.querySelector(mark)).toBeTruthy()
})
