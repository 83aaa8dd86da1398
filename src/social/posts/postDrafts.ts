// What is being written on each wall. It stays there whatever else is opened, and what could not be published comes back.
import { reactive } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import { emptyPollForm, type PollForm } from '@/messages/pollForm'
import type { PostDraft, PostMedia, PostVisibility } from './postsApi'

export interface WrittenPost {
  text: string
  visibility: PostVisibility
  /** What the service has already; picked files wait in the attachment kit. */
  media: PostMedia[]
  hasPoll: boolean
  /** Stays when the poll is taken away, for who wants it back */
  poll: PollForm
  /** What the service did not take, if that is what is written here */
  refused: SubmittedPost | null
  isPublishing: boolean
}

/** With the id by which the service knows a post that comes again */
export type SubmittedPost = PostDraft & { client_id: string }

export const newPost = ({
  text = '',
  visibility = 'everyone',
  media = [],
}: Partial<Omit<PostDraft, 'poll'>> = {}): WrittenPost => ({
  ...{ text, visibility, media: [...media] },
  ...{ hasPoll: false, poll: emptyPollForm(), refused: null, isPublishing: false },
})

const drafts = new Map<string, WrittenPost>()
onUserDataReset(() => drafts.clear())

export function draftFor(place: string): WrittenPost {
  const draft = drafts.get(place) ?? reactive(newPost())
  drafts.set(place, draft)
  return draft
}

export const isUnwritten = ({ text, media, hasPoll }: WrittenPost): boolean =>
  !text.trim() && !media.length && !hasPoll

/** What was written meanwhile follows what comes back. */
export function returnPost(draft: WrittenPost, { isPublishing: _, ...back }: WrittenPost): void {
  const { text, media, hasPoll, poll } = draft
  const more = isUnwritten(draft)
    ? back
    : {
        text: [back.text, text].filter((part) => part.trim()).join('\n'),
        media: [...back.media, ...media],
        hasPoll: hasPoll || back.hasPoll,
        poll: hasPoll ? poll : back.poll,
      }
  Object.assign(draft, more)
}
