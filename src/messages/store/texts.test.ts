// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { resetUserData } from '@/core/userDataReset'
import { sampleMessage } from '@/data/sampleRecords'
import { useConversationsStore } from '../conversationsStore'
import { postTextMessage } from '../repository/messages'
import { deleteMessage } from './deletion'
import { chronologicalListOf, listOf, sendError } from './state'
import { sendText } from './texts'

vi.mock('../repository/messages', async (original) => ({
  ...(await original<object>()),
  postTextMessage: vi.fn(),
}))

let refused: string

beforeEach(async () => {
  await resetUserData()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockReturnValue()
  refused = ''
  let id = 0
  const ahead = Date.now() + 2000
  vi.mocked(postTextMessage)
    .mockReset()
    .mockImplementation(async (conversationId, content, clientMessageId) => {
      if (content === refused) throw new Error('refused')
      id += 1
      // Two requests take longer than a moment.
      const createdAt = new Date(ahead + id * 10).toISOString()
      return sampleMessage({ id, conversationId, content, clientMessageId, createdAt })
    })
})

const write = (text: string, options = {}) =>
  sendText(1, 'anna', 'Anna', text, null, undefined, null, options)
const texts = () => chronologicalListOf(1).map(({ content }) => content)

it.each(['', 'two'])('keeps the pieces of a long text in order when "%s" is refused', async (piece) => {
  refused = piece
  const pieces = ['one', 'two', 'three'].map((text, index) => ({
    ...{ text, tempId: 9_000_000_000_000_000 + index, clientMessageId: text },
  }))
  for (const { text, ...ids } of pieces) expect(await write(text, { ...ids, deferSend: true })).toBe(true)
  expect(postTextMessage).not.toHaveBeenCalled()
  for (const [index, { text, ...ids }] of pieces.entries()) {
    const followers = pieces.slice(index + 1).map(({ tempId }) => tempId)
    expect(await write(text, { ...ids, resume: true, followers })).toBe(text !== refused)
    expect(texts()).toEqual(['one', 'two', 'three'])
  }
  const statuses = chronologicalListOf(1).map(({ status }) => status)
  expect(statuses).toEqual(['sent', piece ? 'failed' : 'sent', 'sent'])
})

it('a message that was not sent leaves the chat list, too, when it is deleted', async () => {
  const conversations = useConversationsStore()
  conversations.applyRemoteConversation({ id: 1, type: 'direct' })
  const last = () => conversations.byId.get(1)?.lastMessagePreview
  await write('one')
  refused = 'two'
  await write('two')
  expect(last()).toBe('two')
  await deleteMessage(1, listOf(1)[0]!.id)
  expect(last()).toBe('one')
})

it.each([
  ['   ', false, null],
  [` ${'x'.repeat(5000)} `, true, null],
  ['x'.repeat(5001), false, 'too_long'],
])('checks the length after trimming (%#)', async (text, accepted, error) => {
  expect(await write(text)).toBe(accepted)
  expect(sendError.value).toBe(error)
  expect(texts()).toEqual(accepted ? [text.trim()] : [])
})
