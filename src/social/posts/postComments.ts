// The comments under posts: the part of the posts store that is about them.
import { shallowReactive, toRaw } from 'vue'
import { shareRunning } from '@/core/async'
import { statusOf } from '@/core/errors'
import { onUserDataReset } from '@/core/userDataReset'
import { parseTimestampMs } from '@/data/timestamps'
import { answered, tempClientId } from '../socialApi'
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

const none: PostComment[] = []
const oldestFirst = (list: Iterable<PostComment>): PostComment[] =>
  [...list].sort((a, b) => parseTimestampMs(a.created_at) - parseTimestampMs(b.created_at))

const saysTheSame = (one: PostComment, other: PostComment): boolean =>
  one.author.id === other.author.id &&
  one.text === other.text &&
  (one.parent_id ?? null) === (other.parent_id ?? null)

/** `count` is told how many comments a post has got, or lost. */
export function createPostComments(count: (postId: string, more: number) => void) {
  const comments = shallowReactive(new Map<string, PostComment[]>())
  /** Posts whose comments have come from the service; others may hold only what the reader wrote. */
  const loaded = new Set<string>()
  /** By the reader: a list that was under way meanwhile does not bring them back. */
  const deleted = new Set<string>()
  const loading = shallowReactive(new Set<string>())
  const sending = shallowReactive(new Set<string>())
  const deleting = new Set<string>()
  /** By post what was written last without an answer, and what was there before it */
  const unanswered = new Map<string, { draft: PostComment; known: PostComment[] }>()
  const changes = createPromptChanges()

  const commentsOf = (postId: string): PostComment[] => toRaw(comments).get(postId) ?? none
  const postIdOf = (commentId: string): string | undefined =>
    [...toRaw(comments)].find(([, list]) => list.some(({ id }) => id === commentId))?.[0]

  async function load(postId: string): Promise<void> {
    loading.add(postId)
    try {
      const list = (await fetchPostComments(postId)).filter(({ id }) => !deleted.has(id))
      const listed = new Set(list.map(({ id }) => id))
      // Written while the list was on its way
      const others = commentsOf(postId).filter(({ id }) => !listed.has(id))
      comments.set(postId, others.length ? oldestFirst([...list, ...others]) : list)
      loaded.add(postId)
    } finally {
      loading.delete(postId)
    }
  }
  let loadOnce = shareRunning(load)

  const ensureComments = async (postId: string): Promise<void> => {
    if (!loaded.has(postId)) await loadOnce(postId)
  }

  /** What is sent again may be there already: the service knows no comment by an id of ours. */
  async function findTaken(draft: PostComment): Promise<PostComment | undefined> {
    const { post_id: postId } = draft
    const lost = unanswered.get(postId)
    const list = lost && saysTheSame(lost.draft, draft) ? await fetchPostComments(postId) : none
    unanswered.delete(postId)
    return list.find((one) => saysTheSame(one, draft) && !lost?.known.some(({ id }) => id === one.id))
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
    const known = commentsOf(post_id)
    comments.set(post_id, oldestFirst([...known, draft]))
    count(post_id, 1)
    sending.add(post_id)
    const withoutDraft = (sent?: PostComment) =>
      commentsOf(post_id).filter(({ id }) => id !== draft.id && id !== sent?.id)
    try {
      const sent = (await findTaken(draft)) ?? answered(await sendPostComment({ post_id, text, parent_id }))
      comments.set(post_id, oldestFirst([...withoutDraft(sent), sent]))
    } catch (error) {
      if (statusOf(error) === undefined && loaded.has(post_id) && !unanswered.has(post_id))
        unanswered.set(post_id, { draft, known })
      if (commentsOf(post_id).includes(draft)) {
        comments.set(post_id, withoutDraft())
        count(post_id, -1)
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
      deleted.add(commentId)
      comments.set(
        postId,
        commentsOf(postId).filter(({ id }) => id !== commentId),
      )
      count(postId, -1)
    } finally {
      deleting.delete(commentId)
    }
  }

  /** Never fails: what the service refuses is no longer shown. */
  async function toggleCommentReaction(commentId: string, emoji: string): Promise<void> {
    const postId = postIdOf(commentId)
    if (!postId) return
    const read = () => commentsOf(postId).find(({ id }) => id === commentId)?.reactions ?? []
    await changes
      .change(commentId, {
        read,
        show: (reactions) =>
          comments.set(
            postId,
            commentsOf(postId).map((one) => (one.id === commentId ? { ...one, reactions } : one)),
          ),
        next: toggleReactionList(read(), emoji),
        ask: () => sendCommentReaction(postId, commentId, emoji),
      })
      .catch((error) => console.warn('[posts] comment reaction failed:', error))
  }

  onUserDataReset(() => {
    for (const held of [comments, loaded, deleted, unanswered, loading, sending, deleting, changes])
      held.clear()
    loadOnce = shareRunning(load) // the next user does not wait for the answers to this one
  })

  return {
    commentsFor: (postId: string): PostComment[] => comments.get(postId) ?? none,
    commentsLoading: (postId: string): boolean => loading.has(postId),
    sendingComment: (postId: string): boolean => sending.has(postId),
    ensureComments,
    /** There are others by now: whoever opens them next gets those, too. */
    outdateComments: (postId: string): void => void loaded.delete(postId),
    addComment,
    deleteComment,
    toggleCommentReaction,
  }
}
