// What is being written on each wall. It stays there whatever else is opened, and what could not be published comes back.
import { reactive } from 'vue'
import { getSessionUserId } from '@/core/session/generation'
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
  text,
  visibility,
  media: [...media],
  hasPoll: false,
  poll: emptyPollForm(),
  refused: null,
  isPublishing: false,
})

const drafts = new Map<string, WrittenPost>()
onUserDataReset(() => drafts.clear())

// A reload keeps them for this window alone: what stood in two could be published twice.
const storageKey = 'parlivo-post-drafts-v1'
let isBack = false

function bringBack(): void {
  isBack = true
  try {
    const { userId, written } = JSON.parse(sessionStorage.getItem(storageKey) ?? '{}')
    sessionStorage.removeItem(storageKey)
    if (written && userId === getSessionUserId())
      for (const [place, draft] of written) drafts.set(place, reactive({ ...draft, isPublishing: false }))
  } catch {
    // no storage, as in some private windows
  }
}

addEventListener('pagehide', () => {
  const userId = getSessionUserId()
  if (!isBack || !userId) return // nobody has asked for those of the last time yet, or who wrote them has left
  const written = [...drafts].filter(([, draft]) => !isUnwritten(draft))
  try {
    if (written.length) sessionStorage.setItem(storageKey, JSON.stringify({ userId, written }))
    else sessionStorage.removeItem(storageKey)
  } catch {
    // see above
  }
})

export function draftFor(place: string): WrittenPost {
  if (!isBack) bringBack()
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
