/*
 * Drives jumps and pinning in a mounted panel, with the real stores and spies in place of their
 * requests. The jump tests decide when and how the store answers, then look at the target, the
 * scrolling and the notices. The pin test takes one message through a direct chat and then a
 * community one, so its steps build on each other.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { t } from '@/core/i18n'
import { currentToast } from '@/core/ui/toast'
import { ChatApiError } from '@/data/chatTransport'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { usePinnedMessagesStore } from '@/messages/pinnedMessagesStore'
import { newestGates } from '@/messages/store/gate'
import type { JumpResult } from '@/messages/store/jumps'
import { conversationId, openPanel, showMessages } from '../testPanel'
import { usePinsAndJumps } from './usePinsAndJumps'

const showNotice = vi.fn()
const scrollToMessageWhenRendered = vi.fn(async (_id: number) => true)
let close = async () => {}
// The mocks are shared by the tests, which compare whole lists of calls.
beforeEach(() => void vi.clearAllMocks())
afterEach(() => close())

async function open() {
  const panel = await openPanel(() => ({
    messages: useMessagesStore(),
    pins: usePinnedMessagesStore(),
    conversations: useConversationsStore(),
    ...usePinsAndJumps(conversationId, () => ({ scrollToMessageWhenRendered }), showNotice),
  }))
  close = panel.closePanel
  return panel
}

it('follows only the last of several jumps', async () => {
  const { messages, jumpTo, jumpTargetId } = await open()
  // Keeps the resolver of each jump by message id, so that the test can answer them one at a time.
  const answers = new Map<number, (result: JumpResult) => void>()
  vi.spyOn(messages, 'jumpToMessage').mockImplementation(
    (_conversationId, id) => new Promise((resolve) => answers.set(id, resolve)),
  )
  const jumps = [jumpTo(1), jumpTo(2)]
  // Jump 2 has overtaken this one, so its failure may neither give a notice nor clear the target,
  // which is now 2.
  answers.get(1)!('not_found')
  await jumps[0]
  expect([jumpTargetId.value, showNotice.mock.calls]).toEqual([2, []])
  answers.get(2)!('loaded')
  await jumps[1]
  expect(scrollToMessageWhenRendered.mock.calls).toEqual([[2]])
  expect([jumpTargetId.value, showNotice.mock.calls]).toEqual([null, []])
})

// What the store answers, whether the list manages to scroll there, and the notices expected.
// 'loaded' with false fails only at the scrolling, while 'cancelled' stays silent.
it.each<[JumpResult, boolean, string[]]>([
  ['not_found', true, ['messenger.conversation.pinned.jumpMissing']],
  ['failed', true, ['messenger.conversation.pinned.jumpFailed']],
  ['loaded', false, ['messenger.conversation.pinned.jumpFailed']],
  ['cancelled', false, []],
])('says why a jump that ends in "%s" led nowhere', async (result, isRendered, notices) => {
  const { messages, jumpTo } = await open()
  vi.spyOn(messages, 'jumpToMessage').mockResolvedValue(result)
  scrollToMessageWhenRendered.mockResolvedValue(isRendered)
  await jumpTo(1)
  expect(showNotice.mock.calls.flat()).toEqual(notices.map((key) => t(key as Parameters<typeof t>[0])))
})

it('pins at once between two people and asks where more would be disturbed', async () => {
  const { conversations, messages, pins, togglePin, pinTarget, confirmPin } = await open()
  const [message] = showMessages({})
  const pin = vi.spyOn(pins, 'pin').mockResolvedValue()
  conversations.applyRemoteConversation({ id: conversationId, type: 'direct' })
  await togglePin(message!)
  expect(pin.mock.lastCall).toEqual([conversationId, message!.id, false])
  // The request is a mock, so the pin can be seen here only because the composable itself reports
  // it to the message store.
  const pinned = messages.message(message!.id)!
  expect(pinned).toMatchObject({ pinnedAt: expect.any(String), pinnedBy: 'anna' })
  vi.spyOn(pins, 'unpin').mockResolvedValue()
  // togglePin goes by the pinnedAt of the object it is given, hence the message as the store holds
  // it now.
  await togglePin(pinned)
  expect(messages.message(message!.id)?.pinnedAt).toBe(null)

  conversations.applyRemoteConversation({ id: conversationId, type: 'community' })
  await togglePin(message!)
  // Still the one call from the direct chat: here the message only becomes the target of the
  // question.
  expect([pin.mock.calls.length, pinTarget.value]).toEqual([1, message])
  const openGate = newestGates.shut(conversationId) // messages are under way: the question does not wait for them
  // Rejects once; the second confirmation gets the resolved value set above.
  pin.mockRejectedValueOnce(new ChatApiError(403, 'forbidden', 'Forbidden'))
  await confirmPin({ notify: true })
  // Over the question, which stays
  expect(currentToast.value?.text).toBe(t('messenger.conversation.pinned.forbidden'))
  expect(pinTarget.value).toEqual(message)
  // Gets through only because the failed attempt has reset isPinning; otherwise confirmPin would
  // return at once.
  await confirmPin({ notify: true })
  expect(pin.mock.lastCall).toEqual([conversationId, message!.id, true])
  expect(pinTarget.value).toBe(null)
  openGate()
})
