// The comments under posts: the part of the posts store that is about them.
import { shallowReactive } from 'vue'
import { statusOf } from '@/core/errors'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { prose } from '@/data/wireFields'
import { createLoadedList, type LoadedList } from '../loadedList'
import { answered, isUnconfirmed, tempClientId } from '../socialApi'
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

/** The service's texts are shown as `prose`, and what is written here is not yet. */
const saysTheSame = (one: PostComment, other: PostComment): boolean =>
  one.author.id === other.author.id &&
  prose(one.text) === prose(other.text) &&
  (one.parent_id ?? null) === (other.parent_id ?? null)

/** `recount` is told how many comments a post has now. */
export function createPostComments(recount: (postId: string, next: (count: number) => number) => void) {
  const lists = new Map<string, LoadedList<PostComment>>()
  const sending = shallowReactive(new Set<string>())
  const deleting = new Set<string>()
  /** By post what was written last without an answer, and what was there before it */
  const unanswered = new Map<string, { draft: PostComment; known: readonly PostComment[] }>()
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

  /** What is sent again may be there already: the service knows no comment by an id of ours. */
  async function findTaken(draft: PostComment): Promise<PostComment | undefined> {
    const { post_id: postId } = draft
    const lost = unanswered.get(postId)
    const isRepeated = lost && saysTheSame(lost.draft, draft)
    if (isRepeated) await commentsOf(postId).refresh()
    unanswered.delete(postId)
    if (!isRepeated) return undefined
    const before = new Set(lost.known.map(({ id }) => id))
    return commentsOf(postId).items.value.find(
      (one) => !isUnconfirmed(one.id) && !before.has(one.id) && saysTheSame(one, draft),
    )
  }

  async function addComment({ post_id, text, parent_id = null }: CommentInput): Promise<void> {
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
    const known = list.items.value
    list.change([...known, draft])
    recount(post_id, (count) => count + 1)
    sending.add(post_id)
    const withoutDraft = (sent?: PostComment) =>
      list.items.value.filter(({ id }) => id !== draft.id && id !== sent?.id)
    try {
      const sent = (await findTaken(draft)) ?? answered(await sendPostComment({ post_id, text, parent_id }))
      list.change([...withoutDraft(sent), sent])
    } catch (error) {
      if (statusOf(error) === undefined && list.isLoaded.value && !unanswered.has(post_id))
        unanswered.set(post_id, { draft, known })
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
    for (const held of [lists, unanswered, sending, deleting, changes]) held.clear()
  })

  return {
    commentsFor: (postId: string): readonly PostComment[] => commentsOf(postId).items.value,
    commentsLoading: (postId: string): boolean => commentsOf(postId).isLoading.value,
    commentsLoaded: (postId: string): boolean => commentsOf(postId).isLoaded.value,
    sendingComment: (postId: string): boolean => sending.has(postId),
    ensureComments: (postId: string): Promise<void> => commentsOf(postId).ensure(),
    refreshComments,
    addComment,
    deleteComment,
    toggleCommentReaction,
  }
}
