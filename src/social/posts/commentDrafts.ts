// The comment that is being written under each post. What could not be sent is there again.
import { createKeptDrafts } from './keptDrafts'
import type { PostComment } from './postsApi'

export interface CommentDraft {
  text: string
  replyTo: PostComment | null
  /** It was sent when these were there, and nobody knows whether it arrived. */
  known: string[] | null
  /** Could not be sent while an answer to somebody else was written here. There is one at most, as one is sent at a time. */
  next: Omit<CommentDraft, 'next'> | null
}

export const noComment = { text: '', replyTo: null, known: null }

export const { draftFor: commentDraftFor, keptUntilAnswered } = createKeptDrafts<CommentDraft>({
  storageKey: 'parlivo-comment-drafts-v1',
  blank: () => ({ ...noComment, next: null }),
  isWritten: ({ text, next }) => text.trim() !== '' || Boolean(next),
})

/** What was written meanwhile follows it, unless that answers somebody else: then it waits until there is room. */
export function returnComment(draft: CommentDraft, { text, replyTo, known }: CommentDraft): void {
  if (draft.text.trim() && draft.replyTo?.id !== replyTo?.id) draft.next = { text, replyTo, known }
  else
    Object.assign(draft, {
      text: [text, draft.text].filter((part) => part.trim()).join('\n'),
      replyTo,
      known,
    })
}
