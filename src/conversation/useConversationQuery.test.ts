import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { tempMessageIdBase } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { replyReference } from '@/messages/store/localCopy'
import { useComposerStore } from './composer/composerStore'
import { conversationId, openPanel, showMessages } from './testPanel'
import { useConversationQuery } from './useConversationQuery'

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
let close = async () => {}
afterEach(() => close())

it('shows a message with its comments, those that are still being sent among them', async () => {
  const { router, store, messages } = await open()
  vi.spyOn(store, 'loadThreadMessages').mockResolvedValue()
  const answerTo = (id: number) => replyReference(conversationId, id)
  showMessages({ content: 'post' }, { content: 'comment', threadRootId: 1 }, { content: 'other' })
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

it('answers the message that the address names as soon as it is there, and once', async () => {
  const { router, route, composer } = await open()
  await router.push({ query: { reply: 2 } })
  showMessages({})
  await nextTick()
  expect(composer.getReplyTo(conversationId)).toBeNull()
  showMessages({}, {})
  await vi.waitFor(() => expect(route.query).toEqual({}))
  expect(composer.getReplyTo(conversationId)?.id).toBe(2)
  expect(scrollTo).toHaveBeenCalledExactlyOnceWith(2)
})
