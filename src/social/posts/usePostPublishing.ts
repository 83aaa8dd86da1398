// Sends what was written: first its files, then the post. While a file is missing nothing is published, and what the service
// does not take is there again. It goes on when the page is left.
import { t } from '@/core/i18n'
import { holdSession } from '@/core/session/generation'
import { uploadMediaFile } from '@/data/mediaApi'
import type { useComposerAttachments } from '@/messages/attachments/useComposerAttachments'
import { withMeasures } from '@/messages/measures'
import type { PendingAttachment } from '@/messages/pendingAttachment'
import { pollDraftOf } from '@/messages/pollForm'
import { endsWithPage } from '@/messages/store/leavingPage'
import { tempClientId } from '../socialApi'
import {
  isUnwritten,
  keptUntilAnswered,
  newPost,
  returnPost,
  type SubmittedPost,
  type WrittenPost,
} from './postDrafts'
import { postMediaOf, type PostDraft, type PostMedia } from './postsApi'

/** Files that the service has: whoever tries again does not send them twice. */
const uploaded = new WeakMap<File, PostMedia>()

async function upload(picked: PendingAttachment): Promise<PostMedia> {
  const { file } = picked
  const media = postMediaOf(await withMeasures(await uploadMediaFile(file), file, picked), file.name)
  uploaded.set(file, media)
  return media
}

function pollOf({ hasPoll, poll }: WrittenPost) {
  const draft = hasPoll ? pollDraftOf(poll) : null
  return draft && { ...draft, question: draft.question || t('posts.composer.pollQuestion') }
}

/** Sent again it is the same post, though perhaps for others or with more words: only the answer may have been lost. */
function withClientId(post: PostDraft, refused: SubmittedPost | null): SubmittedPost {
  const restOf = ({ media, poll }: PostDraft) => JSON.stringify([media, poll])
  const isSame = refused && post.text.startsWith(refused.text) && restOf(refused) === restOf(post)
  return { ...post, client_id: isSame ? refused.client_id : tempClientId(), comesAgain: Boolean(isSame) }
}

export function usePostPublishing(
  draft: WrittenPost,
  files: ReturnType<typeof useComposerAttachments>,
  {
    isEdit,
    keepsPoll,
    submit,
    onSubmitted,
    onFailed,
  }: {
    /** It stays on screen until it is saved. A new post is on its wall at once. */
    isEdit: boolean
    /** The post has a poll already: it needs nothing else. */
    keepsPoll?: boolean
    submit: (post: SubmittedPost) => unknown
    onSubmitted: () => void
    onFailed: (message: string) => void
  },
) {
  async function prepare(): Promise<SubmittedPost> {
    await files.ensureReady()
    const sent: PostMedia[] = []
    for (const picked of files.pendingFiles.value)
      sent.push(uploaded.get(picked.file) ?? (await upload(picked)))
    const { text, visibility, media, refused } = draft
    const post = { text: text.trim(), visibility, media: [...media, ...sent], poll: pollOf(draft) }
    return withClientId(post, refused)
  }

  return async function publish(): Promise<void> {
    if (draft.isPublishing) return
    const hasPoll = keepsPoll || pollOf(draft) !== null
    if (isUnwritten({ ...draft, hasPoll }) && !files.pendingFiles.value.length)
      return onFailed(t('posts.composer.emptyError'))
    const holds = holdSession()
    let isOnItsWay = false
    draft.isPublishing = true
    try {
      const post = await endsWithPage(prepare())
      if (!holds()) return
      if (isEdit) return void (await submit(post))
      const written = { ...draft, media: post.media, refused: post }
      Object.assign(draft, newPost())
      isOnItsWay = true
      files.clearPendingFiles()
      onSubmitted()
      await keptUntilAnswered(draft, submit(post), (own) => returnPost(own, written))
    } catch {
      if (holds()) onFailed(t('posts.composer.publishFailed'))
    } finally {
      if (!isOnItsWay) draft.isPublishing = false // otherwise the next post is there already
    }
  }
}
