// The comment that is being written under each post. It is there again after the sheet was closed, or when it failed.
import { reactive } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import type { PostComment } from './postsApi'

export interface CommentDraft {
  text: string
  replyTo: PostComment | null
}

const drafts = new Map<string, CommentDraft>()
onUserDataReset(() => drafts.clear())

export function commentDraftFor(postId: string): CommentDraft {
  const draft = drafts.get(postId) ?? reactive({ text: '', replyTo: null })
  drafts.set(postId, draft)
  return draft
}

/** What was written meanwhile follows it. */
export function returnComment(postId: string, { text, replyTo }: CommentDraft): void {
  const draft = commentDraftFor(postId)
  draft.text = [text, draft.text].filter((part) => part.trim()).join('\n')
  draft.replyTo ??= replyTo
}
