// The comment that is being written under each post. What could not be sent is there again.
import { createKeptDrafts } from './keptDrafts'
import type { PostComment } from './postsApi'

export interface CommentDraft {
  text: string
  replyTo: PostComment | null
}

export const commentDraftFor = createKeptDrafts<CommentDraft>({
  storageKey: 'parlivo-comment-drafts-v1',
  blank: () => ({ text: '', replyTo: null }),
  isWritten: ({ text }) => text.trim() !== '',
})

/** What was written meanwhile follows it. */
export function returnComment(postId: string, { text, replyTo }: CommentDraft): void {
  const draft = commentDraftFor(postId)
  draft.text = [text, draft.text].filter((part) => part.trim()).join('\n')
  draft.replyTo ??= replyTo
}
