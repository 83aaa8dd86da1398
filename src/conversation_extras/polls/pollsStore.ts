// The polls of each chat, and the messages as which they stand in it.
import { defineStore } from 'pinia'
import { shallowReactive, toRaw } from 'vue'
import { currentUser } from '@/core/session/useAuth'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import type { Message } from '@/data/types'
import { nextTempMessageId } from '@/messages/messageRules'
import { newLocalCopy } from '@/messages/store/localCopy'
import { buildPollView, createPoll, loadPolls, votePoll } from './pollsDb'
import type { Poll, PollDraft, PollView } from './pollsDb'

export const usePollsStore = defineStore('polls', () => {
  // Shallow: setting an entry is noticed, a change inside a list is not. That is why the actions
  // below put a new array in place of the old one.
  const byConversation = shallowReactive(new Map<number, Poll[]>())
  // Conversations whose load has begun, finished or not. A second caller returns at once and does
  // not wait for the first load.
  const started = new Set<number>()
  /** Made once for each poll: a row of the chat is known by its message. */
  const messages = new Map<string, Message>()
  // The way back from a message's id to its poll. messageOf fills it together with `messages`, so
  // an id is known here only once its message has been made.
  const pollIds = new Map<number, string>()

  // toRaw reads the map without tracking, so an effect that runs an action does not come to depend
  // on the list that the action then replaces.
  const held = (conversationId: number): Poll[] => toRaw(byConversation).get(conversationId) ?? []

  async function ensureLoaded(conversationId: number): Promise<void> {
    const user = currentUser.value
    // Without a user the conversation is not marked, so a call after signing in can still load it.
    if (!user?.id || started.has(conversationId)) return
    started.add(conversationId)
    const holds = holdSession()
    try {
      const polls = await loadPolls(user.id, conversationId)
      if (holds()) byConversation.set(conversationId, polls)
    } catch (error) {
      // A reset clears `started`, and the next user may already have marked this conversation.
      // Deleting the mark for a load of the old session would let theirs run twice.
      if (!holds()) return
      // Taking the mark away lets a later call try again.
      started.delete(conversationId)
      console.error('[polls] mock load failed:', error)
    }
  }

  // Returns the same object for a poll each time until the reset. The id is a temporary one drawn
  // at the first call, so it differs after a reset, while clientMessageId follows from the poll's
  // id.
  function messageOf({ id: pollId, conversationId, senderId, senderName, createdAt }: Poll): Message {
    const known = messages.get(pollId)
    if (known) return known
    const id = nextTempMessageId()
    const message = newLocalCopy({
      id,
      conversationId,
      senderId,
      senderName,
      createdAt,
      type: 'poll',
      status: 'sent',
      clientMessageId: `mock-poll-${pollId}`,
    })
    messages.set(pollId, message)
    pollIds.set(id, pollId)
    return message
  }

  // Reads the reactive map, unlike `held`, so a view built through pollView is renewed after a
  // vote.
  const find = (conversationId: number, pollId: string): Poll | undefined =>
    byConversation.get(conversationId)?.find(({ id }) => id === pollId)

  onUserDataReset(() => {
    for (const state of [byConversation, started, messages, pollIds]) state.clear()
  })

  return {
    byConversation,
    ensureLoaded,
    pollsFor: (conversationId: number): Message[] =>
      (byConversation.get(conversationId) ?? []).map(messageOf),
    /** The message of a row, if it is a poll's */
    message: (messageId: number): Message | undefined => messages.get(pollIds.get(messageId) ?? ''),
    pollView(conversationId: number, pollId: string, userId: string): PollView | null {
      const poll = find(conversationId, pollId)
      return poll ? buildPollView(poll, userId) : null
    },
    pollIdOf: (messageId: number): string => pollIds.get(messageId) ?? '',

    async createPoll(conversationId: number, draft: PollDraft): Promise<Message | null> {
      const user = currentUser.value
      if (!user?.id) return null
      const holds = holdSession()
      // Loading has to come before creating: a first load that ran afterwards would find the new
      // poll in the database, and the line that appends it would then show it twice.
      await ensureLoaded(conversationId)
      const poll = await createPoll(user, conversationId, draft)
      // By now the poll is stored under the user who made it; it is just not shown in the session
      // that has taken over.
      if (!holds()) return null
      byConversation.set(conversationId, [...held(conversationId), poll])
      return messageOf(poll)
    },

    /** Fails when there is no such poll. */
    async toggleVote(conversationId: number, pollId: string, options: number | number[]): Promise<void> {
      const userId = currentUser.value?.id
      if (!userId) return
      const holds = holdSession()
      let voted: Poll | undefined
      // One at a time, because each vote rewrites the whole database and the next must read its
      // result. Each option is toggled: [0, 2] sent to a multiple-choice poll where the user holds
      // [2] leaves [0].
      for (const option of [options].flat()) voted = await votePoll(userId, conversationId, pollId, option)
      // `voted` stays undefined for an empty list of options, and nothing changes. Otherwise it is
      // the poll after the last vote, with the earlier ones in it.
      if (!voted || !holds()) return
      const next = held(conversationId).map((poll) => (poll.id === pollId ? voted : poll))
      byConversation.set(conversationId, next)
    },
  }
})
