// The photo or video that is to become a story, with everything that was done to it. Whatever address it has made it
// releases when the picture behind it is replaced or dropped.
import { onScopeDispose, ref } from 'vue'
import { t } from '@/core/i18n'
import { openPicture } from '@/core/ui/pickedPicture'
import { toast } from '@/core/ui/toast'
import { isVideoMimeType } from '@/messages/pendingAttachment'
import { extractVideoPoster } from '@/messages/videoPoster'
import { jpegNamed } from './bakeStoryImage'
import { createStoryEdits, createStoryOverlay, newStoryEditId, type StoryEdits } from './storyEdits'

export interface StoryDraft {
  id: string
  kind: 'image' | 'video'
  file: File
  /** What the stage shows; empty while there is no picture */
  previewUrl: string
  /** It is the video itself, which gave no picture. */
  previewIsVideo?: boolean
  previewLoading: boolean
  edits: StoryEdits
  caption: string
}

const release = (address: string | undefined) => address && URL.revokeObjectURL(address)

/** The picked photo as it can be drawn: what can't be would keep the story from being published. */
async function openPhoto(file: File): Promise<File | null> {
  const photo = await openPicture(file)
  if (!photo) toast(t('stories.editor.bgLoadError'))
  return photo && photo.file
}

export function useStoryDraft() {
  const draft = ref<StoryDraft | null>(null)

  function drop(): void {
    release(draft.value?.previewUrl)
    release(draft.value?.edits.overlay?.previewUrl)
    draft.value = null
  }
  onScopeDispose(drop)

  function begin(file: File, preview: Pick<StoryDraft, 'previewUrl' | 'previewLoading'>): StoryDraft {
    drop()
    const kind = isVideoMimeType(file.type) ? 'video' : 'image'
    draft.value = { id: newStoryEditId(), kind, file, ...preview, edits: createStoryEdits(), caption: '' }
    return draft.value
  }

  /** The picture may come when nobody waits for it any more. */
  function show(one: StoryDraft, previewUrl: string, isVideo?: boolean): void {
    if (draft.value !== one) return void release(previewUrl)
    release(one.previewUrl)
    one.previewUrl = previewUrl
    one.previewIsVideo = isVideo
    one.previewLoading = false
  }

  async function showPoster(one: StoryDraft): Promise<void> {
    const { url, videoSrcUrl, isVideoSrc } = await extractVideoPoster(one.file)
    if (!isVideoSrc) release(videoSrcUrl)
    show(one, url, isVideoSrc)
  }

  function setPhoto(one: StoryDraft, photo: File): void {
    one.file = photo
    show(one, URL.createObjectURL(photo))
  }

  function setOverlay(edits: StoryEdits, picture: File): void {
    const { previewUrl, ...overlay } = createStoryOverlay(picture)
    release(edits.overlay?.previewUrl)
    edits.overlay = { ...overlay, previewUrl }
  }

  return {
    draft,
    drop,

    async pick(file: File): Promise<void> {
      const one = begin(file, { previewUrl: '', previewLoading: true })
      if (one.kind === 'video') return showPoster(one)
      const photo = await openPhoto(file)
      if (photo) setPhoto(one, photo)
      else if (draft.value === one) drop()
    },

    /** With the picture that the camera made of it */
    takeVideo: (file: File, previewUrl: string) => void begin(file, { previewUrl, previewLoading: false }),

    setCaption(caption: string): void {
      if (draft.value) draft.value.caption = caption
    },

    replacePhoto(jpeg: Blob): void {
      if (draft.value) setPhoto(draft.value, jpegNamed(jpeg, draft.value.file, 'photo'))
    },

    async pickOverlay(file: File): Promise<void> {
      const one = draft.value
      if (!one || !file.type.startsWith('image/')) return
      const photo = await openPhoto(file)
      if (photo && draft.value === one) setOverlay(one.edits, photo)
    },

    /** It stays where it is. */
    replaceOverlay(jpeg: Blob): void {
      const overlay = draft.value?.edits.overlay
      if (!overlay) return
      release(overlay.previewUrl)
      overlay.file = jpegNamed(jpeg, overlay.file, 'photo')
      overlay.previewUrl = URL.createObjectURL(overlay.file)
    },

    removeOverlay(): void {
      const edits = draft.value?.edits
      release(edits?.overlay?.previewUrl)
      if (edits) edits.overlay = null
    },
  }
}

export type StoryDraftKeeper = ReturnType<typeof useStoryDraft>
