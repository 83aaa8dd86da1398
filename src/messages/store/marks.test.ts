// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { resetUserData } from '@/core/userDataReset'
import { getCachedMessage, upsertCachedMessage } from '@/data/messageDao/messages'
import { sampleMessage } from '@/data/sampleRecords'
import { openTestDatabase } from '@/data/sqlite/memory'
import { useConversationsStore } from '../conversationsStore'
import { cacheWritten } from '../repository/cacheQueue'
import { addReaction } from '../repository/messages'
import { toggleReaction } from './marks'
import { onRemoteReactionUpdated } from './remote'
import { receive, recordOf } from './state'

vi.mock('../repository/messages', async (original) => ({
  ...(await original<object>()),
  addReaction: vi.fn(),
}))

const reactions = [{ emoji: '👍', count: 1, userIds: ['anna'], self: false }]
const update = { conversation_id: 1, message_id: 1, reactions }

beforeEach(async () => {
  await openTestDatabase()
  await resetUserData()
  setActivePinia(createPinia())
  useConversationsStore().applyRemoteConversation({ id: 1, type: 'direct' })
  await cacheWritten()
})

it.each([
  ['is taken back when the service refuses it', false, []],
  ['stays when only the answer was lost', true, ['👍']],
])('a reaction %s', async (_, isAccepted, expected) => {
  vi.spyOn(console, 'error').mockReturnValue()
  receive(1, [sampleMessage({ id: 1, conversationId: 1 })])
  const shown = () => recordOf(1)?.reactions.map(({ emoji }) => emoji)
  vi.mocked(addReaction).mockImplementation(async () => {
    expect(shown()).toEqual(['👍'])
    if (isAccepted) await onRemoteReactionUpdated(update, 'anna')
    throw new Error('no answer')
  })
  await toggleReaction(1, 1, '👍', 'anna')
  expect(shown()).toEqual(expected)
})

it('knows of a reaction to a message that is only in the cache', async () => {
  await upsertCachedMessage(sampleMessage({ id: 1, conversationId: 1 }))
  await onRemoteReactionUpdated(update, 'ben')
  await cacheWritten()
  expect((await getCachedMessage(1, 1))?.reactions).toEqual(reactions)
})
