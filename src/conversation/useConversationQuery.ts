// What the address of an open chat may ask for besides the chat itself: `thread`, the comments of one message, and `reply`,
// the message that is to be answered.
import { computed, nextTick, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { usePollsStore } from '@/conversation_extras/polls/pollsStore'
import { currentUser } from '@/core/session/useAuth'
import type { Message } from '@/data/types'
import { compareMessages } from '@/messages/messageRules'
import { useMessagesStore } from '@/messages/messagesStore'
import { beginReply } from './composer/beginReply'

export function useConversationQuery(conversationId: number, scrollTo: (messageId: number) => void) {
  const route = useRoute()
  const router = useRouter()
  const store = useMessagesStore()
  const polls = usePollsStore()
  void polls.ensureLoaded(conversationId)

  const idFrom = (name: 'thread' | 'reply'): number | null => {
    const id = Number([route.query[name]].flat()[0])
    return Number.isFinite(id) && id > 0 ? id : null
  }

  /** Polls stand among the messages by their time. Those beyond the loaded ones wait until what lies between is loaded. */
  function withPolls(messages: Message[]): Message[] {
    const [oldest, newest] = [messages[0], messages.at(-1)]
    const waits = (poll: Message) =>
      (store.hasMore.get(conversationId) && oldest && compareMessages(poll, oldest) > 0) ||
      (store.hasMoreNewer.get(conversationId) && newest && compareMessages(poll, newest) < 0)
    const shown = polls.pollsFor(conversationId).filter((poll) => !waits(poll))
    return shown.length ? [...messages, ...shown].sort((a, b) => compareMessages(b, a)) : messages
  }

  const threadRootId = computed(() => idFrom('thread'))
  const messages = computed(() => {
    const all = store.chronologicalList(conversationId)
    const rootId = threadRootId.value
    if (rootId === null) return withPolls(all)
    const isIn = (id?: number): boolean =>
      id === rootId || (id !== undefined && store.message(id)?.threadRootId === rootId)
    // Until the service has a new comment, only what it answers tells that it is one.
    return all.filter(({ id, replyTo }) => isIn(id) || isIn(replyTo?.id))
  })
  watch(
    threadRootId,
    (rootId) =>
      rootId !== null && store.loadThreadMessages(conversationId, rootId, currentUser.value?.id ?? null),
    { immediate: true },
  )

  // The message may come with a later page.
  const answered = computed(() => {
    const id = idFrom('reply')
    const message = id === null ? undefined : store.message(id)
    return message?.conversationId === conversationId ? message : null
  })
  watch(answered, answer, { immediate: true })
  async function answer(message: Message | null): Promise<void> {
    if (!message) return
    beginReply(conversationId, message)
    await nextTick()
    scrollTo(message.id)
    // Or a reload would choose the message again.
    await router.replace({ name: 'messenger-conversation', params: route.params })
  }

  return { threadRootId, messages }
}
