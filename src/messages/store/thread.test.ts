// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { held } from '@/core/session/fakeService'
import { endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { unbindDatabase } from '@/data/database'
import { setMessagesSyncedRevision } from '@/data/messageDao/conversations'
import { getLatestCachedMessages, upsertCachedMessages } from '@/data/messageDao/messages'
import { sampleMessage } from '@/data/sampleRecords'
import { openTestDatabase } from '@/data/sqlite/memory'
import { useConversationsStore } from '../conversationsStore'
import { useMessagesStore } from '../messagesStore'
import { cacheWritten } from '../repository/cacheQueue'
import { clearConversationHistory } from '../repository/conversations'
import {
  fetchMessageContext,
  fetchMessagesPage,
  type MessageContext,
  type MessagePage,
} from '../repository/messages'

// Only the two requests are replaced. The rest of the module, such as `pageSize`, stays real, so
// the loader works with its true limits while each test scripts what the service answers.
vi.mock('../repository/messages', async (original) => ({
  ...(await original<object>()),
  fetchMessageContext: vi.fn(),
  fetchMessagesPage: vi.fn(),
}))
vi.mock('../repository/conversations', async (original) => ({
  ...(await original<object>()),
  clearConversationHistory: vi.fn(),
}))

/**
 * A function and not a constant, because every test gets a fresh Pinia: the store must be looked
 * up after `setActivePinia` has run.
 */
const messages = () => useMessagesStore()
/**
 * Oldest first, whereas the pages given below and the lists read from the cache run newest first.
 * That is why some expectations about the cache are reversed.
 */
const texts = () =>
  messages()
    .chronologicalList(1)
    .map(({ content }) => content)
/**
 * Ids double as seconds, so a greater id is also a later message. Seconds beyond 59 roll over:
 * `at(160)` is 10:02:40.
 */
const at = (second: number) => new Date(Date.UTC(2026, 0, 1, 10, 0, second)).toISOString()
const message = (id: number, content: string) =>
  sampleMessage({ id, content, senderId: 'ben', createdAt: at(id), clientMessageId: `${id}` })
/**
 * The same message as it arrives over the live connection, in snake case. `wire(4, …)` and
 * `message(4, …)` share id, sender and time, so both can stand for one message.
 */
const wire = (id: number, body: string, fields: object = {}) => ({
  id,
  conversation_id: 1,
  sender_id: 'ben',
  body,
  created_at: at(id),
  ...fields,
})

// The loader keeps its queues and current loads in module variables that outlive a Pinia, so
// `resetUserData` has to clear them as well. `mockReset` drops page answers that an earlier test
// has set up or left unused. `fetchMessageContext` is not reset: a test that jumps sets its own
// answer.
beforeEach(async () => {
  await openTestDatabase()
  await resetUserData()
  setActivePinia(createPinia())
  useConversationsStore().applyRemoteConversation({ id: 1, type: 'direct' })
  vi.mocked(fetchMessagesPage).mockReset()
})

it('takes what happens while an answer is on its way for newer than the answer', async () => {
  const answer = held<MessagePage>()
  vi.mocked(fetchMessagesPage).mockReturnValue(answer.promise)
  const load = messages().loadThread(1, 'anna')
  // These events are not awaited, since they wait behind the gate that `loadThread` has shut and
  // that opens only with the answer given further down.
  void messages().onRemoteMessage(wire(4, 'created'), 'anna')
  void messages().onRemoteMessage(wire(5, 'created and deleted'), 'anna')
  void messages().onRemoteMessageUpdated(wire(1, 'edited', { is_edited: true }), 'anna')
  void messages().onRemoteMessageUpdated(wire(4, 'created and edited', { is_edited: true }), 'anna')
  messages().onRemoteMessageDeleted(1, 2)
  messages().onRemoteMessageDeleted(1, 5)
  expect(texts()).toEqual([])
  // The page shows the chat as it was before the events: 2 still exists and 1 is unedited.
  // Applying the events after it leaves 1 edited, 3 as sent and 4 edited, while 2 and 5 are gone.
  const page = [message(3, 'three'), message(2, 'deleted'), message(1, 'as it was')]
  answer.give({ messages: page, hasMore: false })
  await load
  const expected = ['edited', 'three', 'created and edited']
  // The load may be done before the events it held back have been applied, and their promises were
  // not kept, so the list is polled.
  await vi.waitFor(() => expect(texts()).toEqual(expected))
  await cacheWritten()
  const cached = await getLatestCachedMessages(1, 10)
  expect(cached.map(({ content }) => content).reverse()).toEqual(expected)
})

describe('a history that is cleared', () => {
  const context = { messages: [message(5, 'five')], hasMoreBefore: true, hasMoreAfter: true }
  const jump = () => messages().jumpToMessage(1, 5, 'anna')

  // Each row names a request, makes it and, where needed, first brings the list into the state
  // that the request requires: newer messages can only be asked for after a jump away from the
  // newest ones.
  it.each<[string, () => Promise<unknown>, (() => Promise<unknown>)?]>([
    ['the newest messages', () => messages().loadThread(1, 'anna', { forceSync: true })],
    ['older ones', () => messages().loadOlder(1, 'anna')],
    ['comments', () => messages().loadThreadMessages(1, 5, 'anna')],
    ['those around a message far back', jump],
    ['newer ones than those far back', () => messages().loadNewer(1, 'anna'), jump],
  ])('stays empty while %s are on their way', async (_what, ask, before) => {
    // `hasMore` must be true here, or `loadOlder` would return without asking and there would be
    // no answer to wait for.
    vi.mocked(fetchMessagesPage).mockResolvedValueOnce({ messages: [message(9, 'nine')], hasMore: true })
    await messages().loadThread(1, 'anna')
    vi.mocked(fetchMessageContext).mockResolvedValue(context)
    await before?.()
    // One answer has the fields of both a page and a context, so the same promise serves whichever
    // of the two requests the row makes.
    const answer = held<MessagePage & MessageContext>()
    const answers = vi.fn(() => answer.promise)
    vi.mocked(fetchMessagesPage).mockImplementation(answers)
    vi.mocked(fetchMessageContext).mockImplementation(answers)
    const asked = ask()
    void messages().onRemoteMessage(wire(10, 'came before'), 'anna')
    // A load reads the cache before it asks the service. Waiting for the call makes sure that the
    // clearing falls between question and answer, which makes the answer outdated.
    await vi.waitFor(() => expect(answers).toHaveBeenCalled())
    // Id 0 stands for the whole history. Message 10 came before it and goes, 11 came after it and
    // stays, and the 5 in the late answer must not come back.
    messages().onRemoteMessageDeleted(1, 0)
    void messages().onRemoteMessage(wire(11, 'came after'), 'anna')
    answer.give({ ...context, hasMore: false })
    await asked
    await vi.waitFor(() => expect(texts()).toEqual(['came after']))
    await cacheWritten()
    expect((await getLatestCachedMessages(1, 10)).map(({ id }) => id)).toEqual([11])
  })

  // The live event clears the chat first, then message 10 arrives, and only then does the request
  // itself resolve. Its completion must not empty the list a second time.
  it('keeps what was written since, though the answer to the clearing comes later', async () => {
    const answer = held<void>()
    vi.mocked(clearConversationHistory).mockReturnValueOnce(answer.promise)
    const clearing = messages().clearHistory(1)
    messages().onRemoteMessageDeleted(1, 0)
    await messages().onRemoteMessage(wire(10, 'came after'), 'anna')
    answer.give()
    await clearing
    expect(texts()).toEqual(['came after'])
  })
})

it('shows nothing from before a gap beside what was read on from beyond it', async () => {
  const page = (id: number, hasMore = true) => ({ messages: [message(id, `${id}`)], hasMore })
  vi.mocked(fetchMessagesPage).mockResolvedValueOnce(page(1, false))
  await messages().loadThread(1, 'anna')
  const around = { ...page(8), hasMoreBefore: true, hasMoreAfter: true }
  vi.mocked(fetchMessageContext).mockResolvedValue(around)
  await messages().jumpToMessage(1, 8, 'anna')
  // A request with `after_id` gets 9, the newest message. Others get the one just below
  // `before_id`: the first page passes `undefined`, so the default of 10 gives 9, and the next
  // request, before 9, gives 8.
  vi.mocked(fetchMessagesPage).mockImplementation(async (_chat, { after_id, before_id = 10 } = {}) =>
    after_id ? page(9, false) : page(before_id - 1),
  )
  await messages().loadNewer(1, 'anna')
  await messages().loadThread(1, 'anna', { forceSync: true })
  // Message 1 was loaded before the jump to 8, and nothing has told what lies between them.
  // Showing 1 beside 8 would hide that gap, so it leaves both list and cache.
  expect(texts()).toEqual(['8', '9'])
  await cacheWritten()
  expect((await getLatestCachedMessages(1, 10)).map(({ id }) => id)).toEqual([9, 8])
})

it('reads on from a gap that two loads have left open', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The cache refuses messages of a chat it does not know yet, so writes still queued have to
  // finish before messages are put in directly.
  await cacheWritten()
  await upsertCachedMessages([message(5, '5')])
  const answer = async (_chat: number, { before_id = 10 } = {}) => ({
    messages: [message(before_id - 1, `${before_id - 1}`)],
    hasMore: true,
  })
  // Only the first request is answered, with message 9. Each one after it fails, so neither load
  // can read down to the cached 5.
  vi.mocked(fetchMessagesPage).mockImplementationOnce(answer).mockRejectedValue(new Error('no answer'))
  for (const _ of ['opened', 'tried again']) await messages().loadThread(1, 'anna', { forceSync: true })
  expect(texts()).toEqual(['9'])
  vi.mocked(fetchMessagesPage).mockImplementation(answer)
  // The question must start from 9, the oldest message the service has confirmed, and brings 8.
  // Starting from the cached 5 would bring 4 and leave 6 to 8 missing unnoticed.
  await messages().loadOlder(1, 'anna')
  expect(texts()).toEqual(['8', '9'])
})

it('keeps a late look around a message far back out of the newest ones', async () => {
  const all = Array.from({ length: 200 }, (_, index) => message(200 - index, `${200 - index}`))
  await cacheWritten()
  await upsertCachedMessages(all)
  await setMessagesSyncedRevision(1, 1)
  const looks = held<MessagePage>()
  vi.mocked(fetchMessagesPage).mockReturnValue(looks.promise)
  // The jump is answered from the cache while its question to the service is still open, so that
  // answer can arrive after the reader has returned to the newest messages.
  expect(await messages().jumpToMessage(1, 30, 'anna')).toBe('loaded')
  vi.mocked(fetchMessagesPage).mockResolvedValue({ messages: all.slice(0, 50), hasMore: true })
  await messages().loadThread(1, 'anna')
  // The slice holds ids 40 down to 21. The list starts at 51, so taking them in would put an
  // island below it.
  looks.give({ messages: all.slice(160, 180), hasMore: true })
  // A timer runs after the promise callbacks already waiting, which gives the late answer its
  // chance to do harm before the check.
  await new Promise((resolve) => setTimeout(resolve))
  expect(texts()[0]).toBe('51')
})

it('knows what is gone without being told, and that a cleared history was not deleted', async () => {
  const page = [3, 2, 1].map((id) => message(id, `${id}`))
  vi.mocked(fetchMessagesPage).mockResolvedValueOnce({ messages: page, hasMore: true })
  await messages().loadThread(1, 'anna')
  const gone = () => page.filter(messages().isGone).map(({ id }) => id)
  expect(gone()).toEqual([])
  // The page holds only message 1 and says that older ones exist, so it speaks for everything from
  // id 1 upwards. That 3 and 2 are absent therefore means they are gone.
  vi.mocked(fetchMessagesPage).mockResolvedValueOnce({ messages: page.slice(2), hasMore: true })
  await messages().loadThread(1, 'anna', { forceSync: true })
  expect(gone()).toEqual([3, 2])
  messages().onRemoteMessageDeleted(1, 0)
  expect(gone()).toEqual([3, 2, 1])
  vi.mocked(fetchMessagesPage).mockResolvedValueOnce({ messages: [], hasMore: false })
  await messages().loadThread(1, 'anna')
  expect(gone()).toEqual([3, 2, 1])
  await messages().onRemoteMessage(wire(4, 'Yes', { reply_to: { id: 1, body: '1' } }), 'anna')
  // Message 1 counts as gone because the history was cleared, yet the quote keeps its text and is
  // not marked as deleted.
  expect(messages().message(4)?.replyTo).toMatchObject({ body: '1', deleted: false })
})

it('shows the next user nothing that waited for an answer to the one before', async () => {
  const answer = held<MessagePage>()
  vi.mocked(fetchMessagesPage).mockReturnValue(answer.promise)
  const load = messages().loadThread(1, 'anna')
  const waiting = messages().onRemoteMessage(wire(2, 'secret'), 'anna')
  // The request must be out before the session ends, otherwise no answer would cross from one user
  // to the next.
  await vi.waitFor(() => expect(fetchMessagesPage).toHaveBeenCalled())
  endUserSession()
  await resetUserData()
  answer.give({ messages: [message(1, 'secret')], hasMore: false })
  // Both promises have to settle even though their results are dropped; one left hanging would
  // stall the test here.
  await Promise.all([load, waiting])
  expect(texts()).toEqual([])
})

it('keeps a message that was not sent, however many have come since', async () => {
  await cacheWritten()
  const page = Array.from({ length: 160 }, (_, index) => message(index + 1, 'later')).reverse()
  // Its time is the earliest of all, so cutting the list to the newest messages would drop it
  // first if unsent ones were not exempt.
  const unsent = sampleMessage({
    id: 9_000_000_000_000_000,
    content: 'unsent',
    status: 'failed',
    createdAt: at(0),
  })
  await upsertCachedMessages([...page, unsent])
  vi.mocked(fetchMessagesPage).mockResolvedValue({ messages: page, hasMore: false })
  await messages().loadThread(1, 'anna')
  expect(texts()[0]).toBe('unsent')
  unbindDatabase() // as in a second tab
  // A load that is not forced trims a long list to its window through `keepNewest`, which spares
  // unsent messages. With the database unbound, the list is the one place left to keep this one.
  await messages().loadThread(1, 'anna')
  expect(texts()[0]).toBe('unsent')
})

it('keeps what is on its way behind what a page brings, in the cache too', async () => {
  // The indexes start at 0, so the client ids are '0' and '1'. The page below brings message 9
  // with client id '0': it is the sent copy of 'one' and replaces it instead of standing beside
  // it.
  const written = ['one', 'two'].map((content, index) => ({
    ...message(index, content),
    id: 9_000_000_000_000_000 + index,
    status: 'sending' as const,
  }))
  await cacheWritten()
  await upsertCachedMessages(written)
  const page = [{ ...message(9, 'one'), clientMessageId: '0' }]
  vi.mocked(fetchMessagesPage).mockResolvedValue({ messages: page, hasMore: false })
  await messages().loadThread(1, 'anna')
  await cacheWritten()
  // 'two' stays last although its time, `at(1)`, is earlier than the `at(9)` of the page's
  // message: what is still being sent goes behind what the service has.
  expect(texts()).toEqual(['one', 'two'])
  const cached = await getLatestCachedMessages(1, 10)
  expect(cached.map(({ content }) => content)).toEqual(['two', 'one'])
})

it('loads once after another, and lets new messages through when an announced load does not come', async () => {
  vi.useFakeTimers()
  const answers = [held<MessagePage>(), held<MessagePage>()]
  for (const { promise } of answers) vi.mocked(fetchMessagesPage).mockReturnValueOnce(promise)
  const loads = [messages().loadThread(1, 'anna'), messages().loadThread(1, 'anna')]
  // Time enough for a second request to go out if loads ran side by side. The second load waits
  // for the first and asks only after that one has its answer.
  await vi.advanceTimersByTimeAsync(200)
  expect(fetchMessagesPage).toHaveBeenCalledTimes(1)
  for (const { give } of answers) give({ messages: [message(1, 'one')], hasMore: false })
  await Promise.all(loads)
  expect(fetchMessagesPage).toHaveBeenCalledTimes(2)

  // An announcement shuts the gate before any load exists. As none follows, the message is still
  // held after 5 seconds and has been let through by 11.
  messages().beginThreadLoad(1)
  void messages().onRemoteMessage(wire(2, 'two'), 'anna')
  await vi.advanceTimersByTimeAsync(5000)
  expect(texts()).toEqual(['one'])
  await vi.advanceTimersByTimeAsync(6000)
  expect(texts()).toEqual(['one', 'two'])
  vi.useRealTimers()
})

it('leaves its reader where they have jumped to while another load waited for its turn', async () => {
  const answer = held<MessagePage>()
  vi.mocked(fetchMessagesPage).mockReturnValue(answer.promise)
  vi.mocked(fetchMessageContext).mockResolvedValue({
    messages: [message(5, 'five')],
    hasMoreBefore: true,
    hasMoreAfter: true,
  })
  // `refreshOpenThread` acts on the active conversation alone, so without this line there would be
  // no second load in the queue.
  messages().setActiveConversation(1)
  const loads = [messages().loadThread(1, 'anna'), messages().refreshOpenThread('anna')]
  await vi.waitFor(() => expect(fetchMessagesPage).toHaveBeenCalled())
  // Both loads were requested while the list still showed the newest messages. The second finds it
  // detached when its turn comes and gives way, and the first one's 9 must not replace the 5
  // either.
  await messages().jumpToMessage(1, 5, 'anna')
  answer.give({ messages: [message(9, 'nine')], hasMore: true })
  await Promise.all(loads)
  expect(texts()).toEqual(['five'])
})

it.each([true, false])('counts what comes below its reader (the message first: %s)', async (isFirst) => {
  vi.mocked(fetchMessagesPage).mockResolvedValue({ messages: [message(1, 'one')], hasMore: false })
  messages().setActiveConversation(1)
  await messages().loadThread(1, 'anna')
  // Someone scrolled back has not seen what arrives at the bottom, so the message must count as
  // unread although the chat is open.
  messages().setScrolledBack(1, true)
  const conversations = useConversationsStore()
  const last = { last_message: { id: 2, body: 'two' }, last_message_at: at(2) }
  const hearOfMessage = () => messages().onRemoteMessage(wire(2, 'two'), 'anna')
  if (isFirst) await hearOfMessage()
  // The row already counts message 2 in its `unread_count`. Whichever of the two arrives first,
  // the message must be counted once, giving 1 and not 2.
  conversations.applyRemoteConversation({ id: 1, unread_count: 1, ...last })
  if (!isFirst) await hearOfMessage()
  expect(conversations.byId.get(1)?.unreadCount).toBe(1)
})
