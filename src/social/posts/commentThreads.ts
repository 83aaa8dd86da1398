// Comments as they are read: each with all that was answered to it, however deep, in one column.
import { parseTimestampMs } from '@/data/timestamps'
import type { PostComment } from './postsApi'

export interface CommentThread {
  comment: PostComment
  /** Oldest first, each with the name of whom it answers */
  replies: { comment: PostComment; to: string }[]
}

const timeOf = ({ created_at }: PostComment) => parseTimestampMs(created_at)

/** Newest first. What hangs on a comment that is gone, or on itself, is left out. */
export function commentThreads(comments: readonly PostComment[]): CommentThread[] {
  const byId = new Map(comments.map((comment) => [comment.id, comment]))
  const parentOf = ({ parent_id }: PostComment) => (parent_id ? byId.get(parent_id) : undefined)

  function rootOf(comment: PostComment): PostComment | undefined {
    const passed = new Set<PostComment>()
    let at: PostComment | undefined = comment
    while (at?.parent_id && !passed.has(at)) {
      passed.add(at)
      at = parentOf(at)
    }
    return at?.parent_id ? undefined : at
  }

  const threads = new Map<PostComment, CommentThread>()
  for (const comment of comments) if (!comment.parent_id) threads.set(comment, { comment, replies: [] })
  for (const comment of [...comments].sort((a, b) => timeOf(a) - timeOf(b))) {
    const root = comment.parent_id && rootOf(comment)
    if (root) threads.get(root)?.replies.push({ comment, to: parentOf(comment)!.author.name })
  }
  return [...threads.values()].sort((a, b) => timeOf(b.comment) - timeOf(a.comment))
}

/** The threads as far as their first so many comments. */
export function firstComments(threads: readonly CommentThread[], count: number): CommentThread[] {
  let left = count
  return threads.flatMap(({ comment, replies }) => {
    const most = left - 1
    left = most - replies.length
    return most < 0 ? [] : { comment, replies: replies.slice(0, most) }
  })
}
