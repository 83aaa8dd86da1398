// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { sampleMessage } from '@/data/sampleRecords'
import { useConversationsStore } from '../conversationsStore'
import { deleteServerMessage, postTextMessage, updateMessageText } from '../repository/messages'
import { deleteMessage, onRemoteMessageDeleted } from './deletion'
import { replyReference } from './localCopy'
import { onRemoteMessageUpdated } from './remote'
import { retryText } from './retries'
import { chronologicalListOf, listOf, receive, recordOf, sendError } from './state'
import { editText, sendText } from './texts'

// Runs the sending, retrying, editing and deleting of texts against the real message store, with
// three calls to the service replaced by mocks. A test writes through `sendText` or `editText`,
// the mocked call answers or throws, and the test then reads the list, the chat's last message or
// the calls made. Store state lives in modules and outlasts a test, so it is reset before each
// one, and only then are the mocks given their default answers. Tests that need a deletion or an
// event to arrive mid-request do it inside the mock.
vi.mock('../repository/messages', async (original) => ({
  ...(await original<object>()),
  deleteServerMessage: vi.fn(),
  postTextMessage: vi.fn(),
  updateMessageText: vi.fn(),
}))

let refused: string

// The reset empties the lists, the ids of deleted messages and the last error, which would
// otherwise leak from one test into the next. A fresh Pinia does the same for the chat list.
beforeEach(async () => {
  await resetUserData()
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockReturnValue()
  refused = ''
  let id = 0
  // Answers are dated two seconds ahead of the start and 10 ms apart. A message that is already
  // answered thus carries a later time than copies still waiting, so sorting by time alone would
  // put "one" behind "two" and "three".
  const ahead = Date.now() + 2000
  vi.mocked(postTextMessage)
    .mockReset()
    .mockImplementation(async (conversationId, content, clientMessageId) => {
      // Thrown before the counter moves, so a refused text uses up no id.
      if (content === refused) throw new Error('refused')
      id += 1
      // Two requests take longer than a moment.
      const createdAt = new Date(ahead + id * 10).toISOString()
      return sampleMessage({ id, conversationId, content, clientMessageId, createdAt })
    })
})

const write = (text: string, options = {}) => sendText(1, 'anna', 'Anna', text, null, undefined, options)
const texts = () => chronologicalListOf(1).map(({ content }) => content)

it.each(['', 'two'])('keeps the pieces of a long text in order when "%s" is refused', async (piece) => {
  refused = piece
  const pieces = ['one', 'two', 'three'].map((text, index) => ({
    text,
    tempId: 9_000_000_000_000_000 + index,
    clientMessageId: text,
  }))
  // The first round only shows the pieces: `deferSend` returns before anything is posted. The
  // second passes the same ids with `resume`, which skips showing and lets `deliver` work on the
  // copy already in the list.
  for (const { text, ...ids } of pieces) expect(await write(text, { ...ids, deferSend: true })).toBe(true)
  expect(postTextMessage).not.toHaveBeenCalled()
  for (const { text, ...ids } of pieces) {
    expect(await write(text, { ...ids, resume: true })).toBe(text !== refused)
    // Checked after every answer, because the order could break while some pieces are answered and
    // others still wait, and look right again at the end.
    expect(texts()).toEqual(['one', 'two', 'three'])
  }
  const statuses = chronologicalListOf(1).map(({ status }) => status)
  expect(statuses).toEqual(['sent', piece ? 'failed' : 'sent', 'sent'])
})

it('keeps texts in order that are written while others are on their way', async () => {
  const written = ['one', 'two', 'three']
  // `map` calls `write` for all three before the first await, and `sendText` shows its copy
  // synchronously, so the full list stands before any answer. The requests then go out one by one
  // through `postTurns`.
  for (const send of written.map((text) => write(text))) {
    expect(await send).toBe(true)
    expect(texts()).toEqual(written)
  }
})

it('names whom it mentions before the service has it', async () => {
  const mentions = [{ userId: 'ben', offset: 3, length: 4 }]
  await write('Hi @ben', { mentions, deferSend: true })
  expect(listOf(1)[0]?.mentions).toEqual([{ ...mentions[0], label: '@ben' }])
})

it('a message that was not sent leaves the chat list, too, when it is deleted', async () => {
  const conversations = useConversationsStore()
  conversations.applyRemoteConversation({ id: 1, type: 'direct' })
  const last = () => conversations.byId.get(1)?.lastMessagePreview
  await write('one')
  refused = 'two'
  await write('two')
  expect(last()).toBe('two')
  // Lists are newest first, so index 0 is the failed "two"; the preview must fall back to "one".
  // In chat 2 the failed message is the only one, and the preview ends up empty.
  await deleteMessage(1, listOf(1)[0]!.id)
  expect(last()).toBe('one')

  conversations.applyRemoteConversation({ id: 2, type: 'direct' })
  await sendText(2, 'anna', 'Anna', 'two')
  expect(conversations.byId.get(2)?.lastMessagePreview).toBe('two')
  await deleteMessage(2, listOf(2)[0]!.id)
  expect(conversations.byId.get(2)?.lastMessagePreview).toBe('')
})

it('a text deleted before its turn came is never posted', async () => {
  const sends = [write('one'), write('two')]
  // "two" is still waiting for its turn here. When the turn comes, `deliver` finds it withdrawn
  // and skips the post, so its send answers false.
  await deleteMessage(1, listOf(1)[0]!.id)
  expect(await Promise.all(sends)).toEqual([true, false])
  expect(vi.mocked(postTextMessage).mock.calls.map(([, text]) => text)).toEqual(['one'])
})

it('a text deleted on its way is deleted for everyone, though the service fails at first', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.mocked(deleteServerMessage).mockRejectedValueOnce(new Error('no answer'))
  vi.mocked(postTextMessage).mockImplementation(async (conversationId, content, clientMessageId) => {
    // The deletion happens while the request is open. The answer then meets a withdrawn sender's
    // id in `admit`, which has the message deleted at the service, and `settleSend` returns null.
    await deleteMessage(1, listOf(1)[0]!.id)
    // The length serves as id: "Oops" becomes 4, which the expected calls name, and "Oops again"
    // becomes 10, so it is not taken for the one already deleted.
    return sampleMessage({ id: content.length, conversationId, content, clientMessageId })
  })
  expect(await write('Oops')).toBe(false)
  await vi.advanceTimersByTimeAsync(2000)
  expect(vi.mocked(deleteServerMessage).mock.calls).toEqual(Array(2).fill([1, 4, 'for_everyone']))

  vi.mocked(deleteServerMessage).mockReset().mockRejectedValue(new Error('no answer'))
  await write('Oops again')
  expect(deleteServerMessage).toHaveBeenCalledOnce()
  // `takeBack` holds the session it started in, so later tries end without calling the service.
  endUserSession() // the next user is asked to delete nothing
  await vi.advanceTimersByTimeAsync(60_000)
  expect(deleteServerMessage).toHaveBeenCalledOnce()
})

it('an answer that is sent again still names what it answers, however far back that lies', async () => {
  const replyTo = replyReference(sampleMessage({ id: 7, content: 'long ago' }), 'ago')
  refused = 'Yes'
  await sendText(1, 'anna', 'Anna', 'Yes', replyTo)
  const [failed] = listOf(1)
  expect(failed?.replyTo).toMatchObject({ id: 7, body: 'long ago' })
  // `refused` still holds "Yes", so this try fails as well. Only the extras of both posts matter:
  // the retry must take the reply from the failed copy, as message 7 is not in the list.
  await retryText(1, 'anna', 'Anna', failed!)
  const posted = vi.mocked(postTextMessage).mock.calls.map(([, , , , extras]) => extras)
  expect(posted).toEqual(Array(2).fill(expect.objectContaining({ replyToId: 7, quote: 'ago' })))
})

// Blank text is turned down without an error. The second text has 5002 characters but 5000 once
// trimmed, just within the limit; 5001 is one too many. `%#` puts the case number in the title
// instead of the long text.
it.each([
  ['   ', false, null],
  [` ${'x'.repeat(5000)} `, true, null],
  ['x'.repeat(5001), false, 'too_long'],
])('checks the length after trimming (%#)', async (text, accepted, error) => {
  expect(await write(text)).toBe(accepted)
  expect(sendError.value).toBe(error)
  expect(texts()).toEqual(accepted ? [text.trim()] : [])
})

describe('a text that is changed', () => {
  const event = (body: string, more: object) => ({
    id: 1,
    conversation_id: 1,
    user_id: 'anna',
    type: 'text',
    body,
    created_at: '2026-01-01T10:00:00Z',
    ...more,
  })
  beforeEach(() =>
    receive(1, [sampleMessage({ id: 1, conversationId: 1, content: 'see https://a.example' })]),
  )

  it('twice at once, ends as it was changed last', async () => {
    const arrived: string[] = []
    vi.mocked(updateMessageText).mockImplementation(async (_conversation, _message, text) => {
      // The first change is slowed by 50 ms, so without `changeTurns` the second would arrive
      // before it and "first" would win.
      if (text === 'first') await new Promise((resolve) => setTimeout(resolve, 50))
      arrived.push(text)
    })
    await Promise.all([editText(1, 1, 'first'), editText(1, 1, 'second')])
    expect(arrived).toEqual(['first', 'second'])
    expect(texts()).toEqual(['second'])
  })

  it.each([
    ['has not changed when the service refuses', false],
    ['has changed when only the answer was lost', true],
  ])('%s', async (_, isAccepted) => {
    vi.mocked(updateMessageText).mockImplementation(async (_conversation, _message, text) => {
      // The event brings the new text before the error is thrown. `editText` then finds the
      // content changed to what it asked for and counts the edit as done.
      if (isAccepted) await onRemoteMessageUpdated(event(text, { is_edited: true }), 'anna')
      throw new Error('no answer')
    })
    expect(await editText(1, 1, 'new')).toBe(isAccepted)
  })

  it('stays as a later event says, though the answer to an earlier change comes last', async () => {
    // The event puts "later" in the list before the request resolves. `editText` sees that the
    // content is no longer what it was before, and leaves it alone.
    vi.mocked(updateMessageText).mockImplementation(() =>
      onRemoteMessageUpdated(event('later', { is_edited: true }), 'anna'),
    )
    expect(await editText(1, 1, 'earlier')).toBe(true)
    expect(texts()).toEqual(['later'])
  })

  it('changes above its answers, too, and names nobody in the wrong place', async () => {
    const reply = { senderId: 'anna', hasAttachments: false, quoteStale: false, deleted: false }
    const answer = (id: number) =>
      sampleMessage({ id, conversationId: 1, replyTo: { ...reply, id: 1, body: 'old', quote: 'old' } })
    const mentions = [
      { userId: 'ben', offset: 0, length: 4, label: 'ben' },
      { userId: 'grace', offset: 9, length: 6, label: 'grace' },
    ]
    receive(1, [sampleMessage({ id: 1, conversationId: 1, content: '@ben and @grace', mentions }), answer(2)])
    vi.mocked(updateMessageText).mockResolvedValue()
    await editText(1, 1, '@ben or @grace')
    expect(recordOf(1)?.mentions).toEqual(mentions.slice(0, 1))
    expect(recordOf(2)?.replyTo).toMatchObject({ body: '@ben or @grace', quoteStale: true })

    onRemoteMessageDeleted(1, 1)
    // This answer still quotes the old words, so `admit` has to strip them as it comes in; message
    // 2 was already in the list when the deletion arrived.
    receive(1, [answer(3)]) // from a page that was on its way
    for (const id of [2, 3]) expect(recordOf(id)?.replyTo).toMatchObject({ body: null, deleted: true })
  })

  it('does not get its old words, or their link, back with a preview that is found late', async () => {
    const link_preview = { url: 'https://a.example', title: 'A' }
    const late = event('see https://a.example', { is_edited: false, link_preview })
    await onRemoteMessageUpdated(late, 'anna')
    expect(recordOf(1)?.linkPreview?.title).toBe('A')
    await onRemoteMessageUpdated(event('no link', { is_edited: true, link_preview: null }), 'anna')
    // The same event as before, now older than the edit: neither its text nor its preview may
    // replace what the edit left.
    await onRemoteMessageUpdated(late, 'anna')
    expect(recordOf(1)).toMatchObject({ content: 'no link', isEdited: true, linkPreview: null })
  })
})
