// The comments under posts: the part of the posts store that is about them.
import { shallowReactive } from 'vue'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { prose } from '@/data/wireFields'
import { createLoadedList, type LoadedList } from '../loadedList'
import { answered, isUnanswered, isUnconfirmed, tempClientId } from '../socialApi'
import {
  deletePostComment,
  fetchPostComments,
  selfPostAuthor,
  sendCommentReaction,
  sendPostComment,
  toggleReactionList,
  type CommentInput,
  type PostComment,
} from './postsApi'
import { createPromptChanges } from './promptChanges'

/** What was written below a comment while that was on its way */
export const textAfter = (text: string, { text: sent }: PostComment): string =>
  text.split('\n').slice(sent.split('\n').length).join('\n').trim()

/** `recount` is told how many comments a post has now. */
export function createPostComments(recount: (postId: string, next: (count: number) => number) => void) {
  const lists = new Map<string, LoadedList<PostComment>>()
  const sending = shallowReactive(new Set<string>())
  const deleting = new Set<string>()
  const changes = createPromptChanges()

  /** Oldest first, with what is on its way at the end. */
  function commentsOf(postId: string): LoadedList<PostComment> {
    const known = lists.get(postId)
    if (known) return known
    const list: LoadedList<PostComment> = createLoadedList(async () => [
      ...(await fetchPostComments(postId)),
      ...list.items.value.filter(({ id }) => isUnconfirmed(id)),
    ])
    lists.set(postId, list)
    return list
  }
  const postIdOf = (commentId: string): string | undefined =>
    [...lists].find(([, { items }]) => items.value.some(({ id }) => id === commentId))?.[0]

  async function refreshComments(postId: string): Promise<void> {
    const holds = holdSession()
    const list = commentsOf(postId)
    await list.refresh()
    if (holds()) recount(postId, () => list.items.value.length)
  }

  /** The reader's comment that says this, or begins it, if it has come since there were only the `known` ones. */
  function sentComment({ post_id, text, parent_id = null }: CommentInput, known: readonly string[]) {
    const all = commentsOf(post_id).items.value
    return all.find(
      (one) =>
        !isUnconfirmed(one.id) &&
        !known.includes(one.id) &&
        one.author.id === selfPostAuthor().id &&
        `${prose(text)}\n`.startsWith(`${one.text}\n`) && // as the service's texts are shown
        // Nobody is shown an answer to what is gone.
        (one.parent_id || null) === parent_id &&
        (!parent_id || all.some(({ id }) => id === parent_id)),
    )
  }

  /**
   * Where no answer came it may be there all the same, and the service knows no comment by an id of ours: the list is asked.
   * Whoever tries again names those that were `known` before the first try.
   */
  async function addComment(input: CommentInput, known: readonly string[] | null = null): Promise<void> {
    const { post_id, text, parent_id = null } = input
    const draft: PostComment = {
      id: tempClientId(),
      post_id,
      author: selfPostAuthor(),
      text,
      parent_id,
      reactions: [],
      created_at: new Date().toISOString(),
    }
    const list = commentsOf(post_id)
    const before = known ?? (list.isLoaded.value ? list.items.value.map(({ id }) => id) : null)
    list.change([...list.items.value, draft])
    recount(post_id, (count) => count + 1)
    sending.add(post_id)
    const withoutDraft = (sent?: PostComment) =>
      list.items.value.filter(({ id }) => id !== draft.id && id !== sent?.id)
    const find = async () => {
      if (!before) return undefined
      await list.refresh()
      return sentComment(input, before)
    }
    const send = () =>
      sendPostComment(input).catch(async (error) => {
        const sent = isUnanswered(error) && (await find().catch(() => null))
        if (sent && !textAfter(text, sent)) return sent
        throw error
      })
    try {
      const earlier = known && (await find())
      const sent = earlier ?? answered(await send())
      list.change([...withoutDraft(sent), sent])
      const rest = earlier && textAfter(text, earlier)
      if (rest) await addComment({ ...input, text: rest }, [...known, earlier.id])
    } catch (error) {
      if (list.items.value.includes(draft)) {
        list.change(withoutDraft())
        recount(post_id, (count) => count - 1)
      }
      throw error
    } finally {
      sending.delete(post_id)
    }
  }

  async function deleteComment(commentId: string): Promise<void> {
    const postId = postIdOf(commentId)
    if (!postId || deleting.has(commentId)) return
    deleting.add(commentId)
    try {
      await deletePostComment(postId, commentId)
      const list = commentsOf(postId)
      list.change(list.items.value.filter(({ id }) => id !== commentId))
      recount(postId, (count) => count - 1)
    } finally {
      deleting.delete(commentId)
    }
  }

  /** Never fails: what the service refuses is no longer shown. */
  async function toggleCommentReaction(commentId: string, emoji: string): Promise<void> {
    const postId = postIdOf(commentId)
    if (!postId) return
    const list = commentsOf(postId)
    const read = () => list.items.value.find(({ id }) => id === commentId)?.reactions ?? []
    await changes
      .change(commentId, {
        read,
        show: (reactions) =>
          list.change(list.items.value.map((one) => (one.id === commentId ? { ...one, reactions } : one))),
        next: toggleReactionList(read(), emoji),
        ask: () => sendCommentReaction(postId, commentId, emoji),
      })
      .catch((error) => console.warn('[posts] comment reaction failed:', error))
  }

  onUserDataReset(() => {
    for (const list of lists.values()) list.reset()
    for (const held of [lists, sending, deleting, changes]) held.clear()
  })

  return {
    commentsFor: (postId: string): readonly PostComment[] => commentsOf(postId).items.value,
    commentsLoading: (postId: string): boolean => commentsOf(postId).isLoading.value,
    commentsLoaded: (postId: string): boolean => commentsOf(postId).isLoaded.value,
    sendingComment: (postId: string): boolean => sending.has(postId),
    ensureComments: (postId: string): Promise<void> => commentsOf(postId).ensure(),
    sentComment,
    refreshComments,
    addComment,
    deleteComment,
    toggleCommentReaction,
  }
}
