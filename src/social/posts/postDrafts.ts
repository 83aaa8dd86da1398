// The post that is being written on each wall. What could not be published is there again.
import { emptyPollForm, type PollForm } from '@/messages/pollForm'
import { createKeptDrafts } from './keptDrafts'
import type { PostContent, PostDraft, PostMedia } from './postsApi'
import { isWider, type PostVisibility } from './postVisibilities'

export interface WrittenPost {
  text: string
  visibility: PostVisibility
  /** What the service has already; picked files wait in the attachment kit. */
  media: PostMedia[]
  hasPoll: boolean
  /** Stays when the poll is taken away, for who wants it back */
  poll: PollForm
  /** What the service did not take, if that is what is written here, or how it begins */
  refused: SubmittedPost | null
  isPublishing: boolean
}

/** With the id by which the service knows a post that comes again, perhaps for others or with more words */
export type SubmittedPost = PostDraft & { client_id: string; comesAgain?: boolean }

export const newPost = ({
  text = '',
  visibility = 'everyone',
  media = [],
}: Partial<PostContent> = {}): WrittenPost => ({
  text,
  visibility,
  media: [...media],
  hasPoll: false,
  poll: emptyPollForm(),
  refused: null,
  isPublishing: false,
})

export const isUnwritten = ({ text, media, hasPoll }: WrittenPost): boolean =>
  !text.trim() && !media.length && !hasPoll

export const { draftFor, keptUntilAnswered } = createKeptDrafts<WrittenPost>({
  storageKey: 'parlivo-post-drafts-v1',
  blank: newPost,
  isWritten: (draft) => !isUnwritten(draft),
  ended: { isPublishing: false },
})

const narrower = (one: PostVisibility, other: PostVisibility): PostVisibility =>
  isWider(one, other) ? other : one

const linesOf = ({ hasPoll, poll }: Pick<WrittenPost, 'hasPoll' | 'poll'>): string[] =>
  hasPoll ? [poll.question, ...poll.options.map(({ text }) => text)].filter((line) => line.trim()) : []

/**
 * What was written meanwhile follows what comes back, and nobody sees more than either was meant for. Of two polls the
 * first one stays as text.
 */
export function returnPost(draft: WrittenPost, { isPublishing: _, ...back }: WrittenPost): void {
  const { text, media, hasPoll, poll } = draft
  const asksAnew = linesOf(draft).length > 0
  const more = isUnwritten(draft)
    ? back
    : {
        text: [back.text, ...(asksAnew ? linesOf(back) : []), text].filter((part) => part.trim()).join('\n'),
        media: [...back.media, ...media],
        hasPoll: hasPoll || back.hasPoll,
        poll: asksAnew ? poll : back.poll,
        refused: back.refused,
      }
  Object.assign(draft, more, { visibility: narrower(draft.visibility, back.visibility) })
}
