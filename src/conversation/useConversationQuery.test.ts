/*
 * Checks what the query of a chat's address does to an open panel: `thread` narrows the list to
 * one message and its comments, `reply` picks a message to answer. Each test mounts a panel
 * through `open`, which also hands out the stores and the router, puts messages into it and reads
 * the resulting list. The polls among the messages are tested here as well, because the same list
 * carries them.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { usePollsStore } from '@/conversation_extras/polls/pollsStore'
import { sampleMessage } from '@/data/sampleRecords'
import { tempMessageIdBase } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { replyReference } from '@/messages/store/localCopy'
import { useComposerStore } from './composer/composerStore'
import { conversationId, openPanel, showMessages } from './testPanel'
import { useConversationQuery } from './useConversationQuery'

/**
 * Shared by all panels here. Only the reply path calls it, so the exactly-once check in the last
 * test counts no calls from the tests before.
 */
const scrollTo = vi.fn()
async function open() {
  const panel = await openPanel(() => ({
    route: useRoute(),
    router: useRouter(),
    store: useMessagesStore(),
    composer: useComposerStore(),
    ...useConversationQuery(conversationId, scrollTo),
  }))
  close = panel.closePanel
  return panel
}
/**
 * Does nothing until a panel is mounted, so the cleanup also works when `open` fails.
 */
let close = async () => {}
afterEach(() => close())

it('shows a message with its comments, those that are still being sent among them', async () => {
  const { router, store, messages } = await open()
  vi.spyOn(store, 'loadThreadMessages').mockResolvedValue()
  const answerTo = (id: number) => replyReference(store.message(id)!)
  showMessages({ content: 'post' }, { content: 'comment', threadRootId: 1 }, { content: 'other' })
  // None of these has a `threadRootId`; what they answer decides. Message 1 is the root and 2 a
  // comment on it, so both temporary ones belong; 4 answers 3, which is outside, and is left out.
  showMessages(
    { id: 4, content: 'answer to the other', replyTo: answerTo(3) },
    { id: tempMessageIdBase + 1, content: 'new comment', replyTo: answerTo(1) },
    { id: tempMessageIdBase + 2, content: 'answer to the comment', replyTo: answerTo(2) },
  )
  await router.push({ query: { thread: 1 } })
  expect(messages.value.map(({ content }) => content)).toEqual([
    'post',
    'comment',
    'new comment',
    'answer to the comment',
  ])
})

// Messages stand at minutes 1 and 3, polls at 0, 2 and 4. With older messages still to load, the
// poll at 0 waits; with newer ones to load, the one at 4 does. The poll at 2 lies between loaded
// messages and is shown in each case.
it.each([
  ['the newest messages', true, false, ['new', 'later']],
  ['the first ones', false, true, ['old', 'new']],
  ['a whole chat', false, false, ['old', 'new', 'later']],
])('shows the polls of %s', async (_where, hasMore, hasMoreNewer, expected) => {
  const { store, messages } = await open()
  const at = (minute: number) => new Date(2026, 2, 1, 12, minute).toISOString()
  const polls = { old: at(0), new: at(2), later: at(4) }
  vi.spyOn(usePollsStore(), 'pollsFor').mockReturnValue(
    Object.entries(polls).map(([content, createdAt], id) =>
      sampleMessage({ id: 100 + id, content, createdAt }),
    ),
  )
  store.hasMore.set(conversationId, hasMore)
  store.hasMoreNewer.set(conversationId, hasMoreNewer)
  showMessages({ createdAt: at(1) }, { createdAt: at(3) })
  // Polls were given ids from 100 on, which tells them from the messages.
  const shown = messages.value.flatMap(({ id, content }) => (id < 100 ? [] : content))
  expect(shown).toEqual(expected)
})

it('answers the message that the address names as soon as it is there, and once', async () => {
  const { router, route, composer } = await open()
  await router.push({ query: { reply: 2 } })
  // Only message 1 is there, so `reply=2` finds nothing yet and the query stays.
  showMessages({})
  await nextTick()
  expect(composer.getReplyTo(conversationId)).toBeNull()
  showMessages({}, {})
  // The query is cleared last, after the reply is set and the list scrolled, so both can be
  // checked once it is empty.
  await vi.waitFor(() => expect(route.query).toEqual({}))
  expect(composer.getReplyTo(conversationId)?.id).toBe(2)
  expect(scrollTo).toHaveBeenCalledExactlyOnceWith(2)
})
