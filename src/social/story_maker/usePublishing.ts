/*
 * Takes a draft to a published story: an edited photo is first baked into a JPEG, then the file is
 * uploaded, and last the story is created with its caption. `sent` holds the draft under way, and
 * comparing it with the one on the screen decides whether the screen shows progress. The session
 * is checked after each wait, so that nothing goes on once it has changed.
 */
import { computed, ref, shallowRef } from 'vue'
import { t } from '@/core/i18n'
import { holdSession } from '@/core/session/generation'
import { toast } from '@/core/ui/toast'
import { uploadMediaFile } from '@/data/mediaApi'
import { endsWithPage } from '@/messages/store/leavingPage'
import type { StoryMedia } from '../stories/storiesApi'
import { useStoriesStore } from '../stories/storiesStore'
import { bakeStoryImage, jpegNamed } from './bakeStoryImage'
import { isStoryEdited } from './storyEdits'
import type { StoryDraft } from './useStoryDraft'

async function finishedFile({ kind, file, previewUrl, edits }: StoryDraft): Promise<File> {
  // A video goes out as it was chosen, and so does an untouched photo, which spares it a second
  // compression.
  if (kind === 'video' || !previewUrl || !isStoryEdited(edits)) return file
  return jpegNamed(await bakeStoryImage(previewUrl, edits), file, 'story')
}

/** `shown` is the draft on the screen. One that has left it goes on its way, and a notice tells when it fails. */
export function usePublishing(shown: () => StoryDraft | null) {
  const stories = useStoriesStore()
  const sent = shallowRef<StoryDraft | null>(null)
  const isPublishing = computed(() => sent.value !== null && sent.value === shown())
  const hasFailed = ref(false)
  /** What a failed try has uploaded already serves the next one, as long as nothing was changed. */
  let uploaded: { state: string; media: StoryMedia } | null = null

  async function upload(draft: StoryDraft): Promise<StoryMedia> {
    // Taken before the waiting, so it describes the draft as it was when the upload began. The
    // caption is not part of it: changing only that after a failure uses the same upload again.
    const state = JSON.stringify([draft.id, draft.previewUrl, draft.edits])
    if (uploaded?.state === state) return uploaded.media
    const { media_type, media_id, width, height, duration_seconds } = await uploadMediaFile(
      await finishedFile(draft),
    )
    const kind = media_type === 'video' ? 'video' : 'image'
    const media: StoryMedia = { media_id, kind, width, height, duration_seconds }
    uploaded = { state, media }
    return media
  }

  /** Answers whether the story is out. */
  async function publish(draft: StoryDraft): Promise<boolean> {
    if (isPublishing.value) return false
    const holds = holdSession()
    sent.value = draft
    hasFailed.value = false
    try {
      const media = await upload(draft)
      if (!holds()) return false
      const id = await stories.createStory({ media, caption: draft.caption.trim() || null })
      // No id counts as a failure even without an error message; both end in the catch below.
      if (!id || stories.publishingError)
        throw new Error(stories.publishingError ?? 'another one is on its way')
      uploaded = null
      return true
    } catch (error) {
      if (!holds()) return false
      console.error('[stories] publish failed:', error)
      if (shown() === draft) hasFailed.value = true
      else toast(t('stories.composer.publishError'))
      return false
    } finally {
      // Another draft may have been sent meanwhile, and its progress must not be ended here.
      if (sent.value === draft) sent.value = null
    }
  }

  return { isPublishing, hasFailed, publish: (draft: StoryDraft) => endsWithPage(publish(draft)) }
}
