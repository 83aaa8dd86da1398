/*
 * Checks how a community chat decides between a wall of posts and plain messages when its channel
 * is not loaded yet. `followLink` holds back the channel request, so a test can look at the
 * undecided state first and then let the request succeed or fail.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import * as api from '@/communities/communityApi'
import type { CommunityChannel } from '@/communities/records'
import { sampleConversationRow } from '@/data/sampleRecords'
import { conversationFromRow } from '@/messages/repository/conversationRows'
import { useWall } from './useWall'

// Replaces the module's functions with mocks; the channel request gets its answer in `followLink`.
vi.mock('@/communities/communityApi')

const news: CommunityChannel = {
  id: 'news',
  community_id: 'sky',
  type: 'announcement',
  name: 'News',
  position: 1,
  category_id: null,
  created_at: '',
  my_permissions: 2048,
}

beforeEach(() => setActivePinia(createPinia()))

/** Somebody follows a link into a channel of a community that was never loaded. */
function followLink() {
  // A placeholder until the promise below is created, which puts its `resolve` here at once.
  // Passing a rejected promise to `answer` makes the request itself fail.
  let answer = (_: api.CommunityChannels | Promise<never>) => {}
  vi.mocked(api.fetchCommunityChannels).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const conversation = {
    ...conversationFromRow(sampleConversationRow()),
    type: 'community' as const,
    communityId: 'sky',
    channelId: 'news',
  }
  return { ...effectScope().run(() => useWall(() => conversation))!, answer }
}

// Until the channel's type is known, `isUndecided` has to stay true; the announcement channel then
// yields a wall owned by the channel.
it('offers no place to write before it is known whether messages or posts are written there', async () => {
  const { wall, isUndecided, answer } = followLink()
  expect(isUndecided.value).toBe(true)
  answer({ channels: [news], categories: [] })
  await vi.waitFor(() => expect(wall.value).toEqual({ ownerType: 'channel', ownerId: 'news', canPost: true }))
  expect(isUndecided.value).toBe(false)
})

// A failed request must end the undecided state too, or the chat would never offer a place to
// write.
it('shows the messages when the channel cannot be looked up', async () => {
  const { wall, isUndecided, answer } = followLink()
  answer(Promise.reject(new Error('no network')))
  await vi.waitFor(() => expect(isUndecided.value).toBe(false))
  expect(wall.value).toBeNull()
})
