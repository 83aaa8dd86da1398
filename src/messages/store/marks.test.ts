// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { resetUserData } from '@/core/userDataReset'
import { sampleMessage } from '@/data/sampleRecords'
import { addReaction } from '../repository/messages'
import { toggleReaction } from './marks'
import { onRemoteReactionUpdated } from './remote'
import { receive, recordOf } from './state'

vi.mock('../repository/messages', async (original) => ({
  ...(await original<object>()),
  addReaction: vi.fn(),
}))

const reactions = [{ emoji: '👍', count: 1, userIds: ['anna'], self: false }]

it.each([
  ['is taken back when the service refuses it', false, []],
  ['stays when only the answer was lost', true, ['👍']],
])('a reaction %s', async (_, isAccepted, expected) => {
  await resetUserData()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockReturnValue()
  receive(1, [sampleMessage({ id: 1, conversationId: 1 })])
  const shown = () => recordOf(1)?.reactions.map(({ emoji }) => emoji)
  vi.mocked(addReaction).mockImplementation(async () => {
    expect(shown()).toEqual(['👍'])
    if (isAccepted) await onRemoteReactionUpdated({ conversation_id: 1, message_id: 1, reactions }, 'anna')
    throw new Error('no answer')
  })
  await toggleReaction(1, 1, '👍', 'anna')
  expect(shown()).toEqual(expected)
})
