// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { held } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { ChatApiError } from '@/data/chatTransport'
import { getCachedMessage, getLatestCachedMessages, upsertCachedMessage } from '@/data/messageDao/messages'
import { messengerRealtime } from '@/data/realtime/client'
import { sampleMessage } from '@/data/sampleRecords'
import { openTestDatabase } from '@/data/sqlite/memory'
import { tempMessageIdBase } from '@/data/types'
import { useConversationsStore } from '../conversationsStore'
import { cacheWritten } from '../repository/cacheQueue'
import { addReaction, deleteServerMessage, putConversationRead, removeReaction } from '../repository/messages'
import { deleteMessage } from './deletion'
import { markConversationRead, toggleReaction } from './marks'
import { mergeIncoming, onRemoteMessageRead, onRemoteReactionUpdated } from './remote'
import { addLocalCopy, receive, recordOf, settleSend } from './state'

// The rest of the module stays real, because the code under test still takes things such as
// mapWireMessage from it. Only the four calls that ask something of the service are replaced, so
// each test decides what they answer.
vi.mock('../repository/messages', async (original) => ({
  ...(await original<object>()),
  addReaction: vi.fn(),
  deleteServerMessage: vi.fn(),
  removeReaction: vi.fn(),
  putConversationRead: vi.fn(),
}))

const reactions = [{ emoji: '👍', count: 1, userIds: ['anna'], self: false }]
const update = { conversation_id: 1, message_id: 1, reactions }

// The reset empties the maps of marks.ts that live outside the store, which would otherwise carry
// read marks and reactions from one test into the next. The chat is added before any message,
// since the cache takes messages only of chats it knows, and cacheWritten waits until its row is
// there.
beforeEach(async () => {
  await openTestDatabase()
  await resetUserData()
  beginUserSession('anna')
  setActivePinia(createPinia())
  useConversationsStore().applyRemoteConversation({ id: 1, type: 'direct' })
  await cacheWritten()
})

// In both rows the request throws. The difference is whether the reaction event came in first,
// which is the only sign that the service took the reaction.
it.each([
  ['is taken back when the service refuses it', false, []],
  ['stays when only the answer was lost', true, ['👍']],
])('a reaction %s', async (_, isAccepted, expected) => {
  vi.spyOn(console, 'error').mockReturnValue()
  receive(1, [sampleMessage({ id: 1, conversationId: 1 })])
  const shown = () => recordOf(1)?.reactions.map(({ emoji }) => emoji)
  // The reaction must already be visible while the request is under way. The event then puts the
  // reaction into the confirmed list, which the error that follows leaves untouched.
  vi.mocked(addReaction).mockImplementation(async () => {
    expect(shown()).toEqual(['👍'])
    if (isAccepted) await onRemoteReactionUpdated(update, 'anna')
    throw new Error('no answer')
  })
  // Without the event the confirmed list is still empty, so applying the intent to it yields a new
  // list and the answer is false. With the event the reaction is in it already, the same list
  // comes back and the answer is true.
  expect(await toggleReaction(1, 1, '👍', 'anna')).toBe(isAccepted)
  expect(shown()).toEqual(expected)
})

// The list does not hold the message, so patching it changes nothing and only the cache shows the
// update. With ben as viewer no reaction is flagged as his own, so the stored list equals the one
// sent.
it('knows of a reaction to a message that is only in the cache', async () => {
  await upsertCachedMessage(sampleMessage({ id: 1, conversationId: 1 }))
  await onRemoteReactionUpdated(update, 'ben')
  await cacheWritten()
  expect((await getCachedMessage(1, 1))?.reactions).toEqual(reactions)
})

// The second tap sees the reaction that the first has just shown, so it asks for removal. Both
// requests take turns under the same message id, hence the removal waits out the 50 ms.
it('tells the service of a reaction and of its end in this order, however slow the first answer', async () => {
  receive(1, [sampleMessage({ id: 1, conversationId: 1 })])
  const arrived: string[] = []
  vi.mocked(addReaction).mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 50))
    arrived.push('given')
  })
  vi.mocked(removeReaction).mockImplementation(async () => void arrived.push('taken back'))
  await Promise.all([toggleReaction(1, 1, '👍', 'anna'), toggleReaction(1, 1, '👍', 'anna')])
  expect(arrived).toEqual(['given', 'taken back'])
  expect(recordOf(1)?.reactions).toEqual([])
})

// Restoring what each tap had found would bring the reaction back, as the second tap found it
// shown. Starting from the confirmed list, which stays empty here, leaves nothing.
it('shows no reaction that the service has not, when it refuses both to take it and to take it back', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  receive(1, [sampleMessage({ id: 1, conversationId: 1 })])
  vi.mocked(addReaction).mockRejectedValue(new Error('no'))
  vi.mocked(removeReaction).mockRejectedValue(new Error('no'))
  await Promise.all([toggleReaction(1, 1, '👍', 'anna'), toggleReaction(1, 1, '👍', 'anna')])
  expect(recordOf(1)?.reactions).toEqual([])
})

it('shows as read what others had read before the sender knew its id', async () => {
  const copy = sampleMessage({ id: tempMessageIdBase + 1, conversationId: 1, senderId: 'anna' })
  addLocalCopy({ ...copy, status: 'sending', clientMessageId: 'c' })
  // The list knows the message only by its temporary id, so this mark has to be remembered for the
  // chat. It covers ids up to 7: the answer with id 7 turns out read, the one with id 8 stays
  // sent.
  await onRemoteMessageRead({ conversationId: 1, userId: 'ben', messageId: 7 }, 'anna')
  const answer = { ...copy, id: 7, status: 'sent' as const }
  expect(settleSend(1, copy.id, answer)?.status).toBe('read')
  expect(settleSend(1, copy.id, { ...answer, id: 8 })?.status).toBe('sent')
})

it('remembers of every kind of message that others have read it', async () => {
  // The entries count from 0, so the ids are 1 to 3 and a mark at 3 covers them all. Text messages
  // and the other types are marked by two separate cache calls, and this needs both.
  for (const [id, type] of (['text', 'image', 'voice'] as const).entries())
    await upsertCachedMessage(sampleMessage({ id: id + 1, conversationId: 1, senderId: 'anna', type }))
  await onRemoteMessageRead({ conversationId: 1, userId: 'ben', messageId: 3 }, 'anna')
  await cacheWritten()
  const cached = await getLatestCachedMessages(1, 9)
  expect(cached.map(({ status }) => status)).toEqual(['read', 'read', 'read'])
})

// The echo itself says sent. The chat list gets the status right because mergeIncoming hands it
// the record from the list, not the message that came in.
it('shows as read in the chat list what others had read before its echo came', async () => {
  await onRemoteMessageRead({ conversationId: 1, userId: 'ben', messageId: 7 }, 'anna')
  mergeIncoming(sampleMessage({ id: 7, conversationId: 1, senderId: 'anna', status: 'sent' }))
  expect(useConversationsStore().byId.get(1)?.lastMessageStatus).toBe('read')
})

// The answer carries no reactions of its own, so taking it as it is would wipe out the one that
// the event brought.
it('keeps what came by event when the answer to the send follows', async () => {
  const sent = sampleMessage({ id: 7, conversationId: 1, senderId: 'anna', clientMessageId: 'c' })
  receive(1, [sent])
  await onRemoteReactionUpdated({ ...update, message_id: 7 }, 'anna')
  expect(settleSend(1, tempMessageIdBase + 1, sent)?.reactions).toHaveLength(1)
})

it('does nothing in the name of the next user that was still to be done', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  receive(1, [sampleMessage({ id: 1, conversationId: 1 })])
  // Calls counted in earlier tests would spoil the count at the end, hence the reset.
  const put = vi.mocked(putConversationRead).mockReset().mockRejectedValue(new Error('no answer'))
  vi.spyOn(console, 'error').mockReturnValue()
  const answer = held<void>()
  vi.mocked(addReaction).mockReturnValue(answer.promise)
  vi.mocked(removeReaction).mockReset()
  void markConversationRead(1, { force: true })
  // The first reaction hangs on the held answer, and the second waits for its turn behind it. When
  // the answer comes, that turn does begin, but finds that the session has changed and sends
  // nothing.
  const reactions = [1, 2].map(() => toggleReaction(1, 1, '👍', 'anna'))
  const deletion = deleteMessage(1, 1, 'for_everyone').catch(() => {})
  await vi.advanceTimersByTimeAsync(0)
  endUserSession()
  beginUserSession('ben')
  answer.give()
  // A minute gives the failing read mark time for further attempts, yet the one made before the
  // change of user must remain the only one.
  await vi.advanceTimersByTimeAsync(60_000)
  await Promise.all([...reactions, deletion])
  expect(put).toHaveBeenCalledOnce()
  for (const ask of [removeReaction, deleteServerMessage]) expect(ask).not.toHaveBeenCalled()
})

it('sends a read mark again that did not get through, and not one that was refused', async () => {
  vi.useFakeTimers()
  let reconnect = () => {}
  vi.spyOn(messengerRealtime, 'onConnectionOpen').mockImplementation((listener) => {
    reconnect = listener
    return () => {}
  })
  const put = vi.mocked(putConversationRead).mockRejectedValue(new Error('no answer'))
  void markConversationRead(1, { force: true })
  await vi.advanceTimersByTimeAsync(5 * 60_000) // by now it is tried once a minute
  put.mockReset().mockResolvedValue()
  reconnect()
  // No time passes here, only pending promises run, so the call counted next comes from the new
  // connection and not from the wait for the next attempt.
  await vi.advanceTimersByTimeAsync(0)
  expect(put).toHaveBeenCalledOnce()
  vi.spyOn(console, 'error').mockReturnValue()
  put.mockRejectedValueOnce(new ChatApiError(403, 'forbidden', ''))
  await markConversationRead(1, { force: true })
  await vi.advanceTimersByTimeAsync(5000)
  // One call came with the new connection and one was refused. A third within the five seconds
  // would mean that a refusal is tried again.
  expect(put).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
