// Choosing in the chat list who gets what another app has shared.
import { computed, watch } from 'vue'
import { attachmentErrorText } from '@/conversation/composer/attachments/attachmentErrorText'
import { readSharedFiles } from '@/conversation/composer/attachments/sharedFiles'
import {
  useComposerStore,
  type AttachmentError,
  type SharedFile,
} from '@/conversation/composer/composerStore'
import { splitLongText } from '@/conversation/composer/splitLongText'
import { uploadChatMedia, type MediaUploadResult } from '@/data/mediaApi'
import { withMeasures } from '@/messages/measures'
import { postMediaMessage } from '@/messages/repository/mediaPosts'
import { quickPostText } from '@/messages/repository/messages'
import { postMediaOf } from '@/social/posts/postsApi'
import { forgetShared, pendingSharedFiles, pendingSharedText } from './shareIntake'
import { UnsendableError, useTargets } from './useTargets'

interface Uploaded {
  /**
   * Compared by identity in upload(), so another array counts as another share even if it holds
   * the same files.
   */
  of: readonly SharedFile[]
  results: MediaUploadResult[]
  names: string[]
}

export function useShareMode() {
  const composer = useComposerStore()
  const { reset, soleComposer, soleWall, deliver, ...targets } = useTargets()

  const isShareMode = computed(() => Boolean(pendingSharedText.value) || pendingSharedFiles.value.length > 0)
  // A new share empties the choice and renews the turn, so a delivery still under way answers
  // false and leaves the new share alone.
  watch([pendingSharedText, pendingSharedFiles], reset)
  watch(isShareMode, (isOn) => isOn && composer.clearForwardQueue(), { immediate: true })

  function cancelShare(): void {
    forgetShared()
    uploaded = null
  }

  /** Each file goes up once, however many chats it is for and however often it is tried. */
  let uploaded: Uploaded | null = null
  async function upload(files: SharedFile[]): Promise<Uploaded> {
    // Another try after a failed delivery reuses these results; a failed upload stores nothing and
    // starts afresh.
    if (uploaded?.of === files) return uploaded
    const problems: AttachmentError[] = []
    const read = await readSharedFiles(files, (problem) => problems.push(problem))
    // Nobody gets only a part of it without a word.
    const [problem] = problems
    if (problem) throw new UnsendableError(`${attachmentErrorText(problem)}: ${problem.name}`)
    // Results keep the order of `read`, so they match `names` by index.
    const results = await Promise.all(
      read.map(async (file) => withMeasures(await uploadChatMedia(file), file)),
    )
    uploaded = { of: files, results, names: read.map(({ name }) => name) }
    return uploaded
  }

  async function sendShare(): Promise<number | null> {
    const text = pendingSharedText.value?.trim() ?? ''
    const files = pendingSharedFiles.value
    if (!targets.selectedIds.value.length || (!text && !files.length) || targets.isSending.value) return null
    const only = soleComposer()
    if (only !== null) {
      if (text) {
        // A draft "Hi" and a shared "Look" become two lines; filter() drops an empty draft, so no
        // blank line comes first.
        composer.setDraft(only, [composer.getDraft(only).trim(), text].filter(Boolean).join('\n'))
        composer.setPendingShareDraft(text)
      }
      if (files.length) composer.shareFilesInto(only, files)
      cancelShare()
      return only
    }
    // The upload starts with the first chat, and the others wait for the same one.
    const uploading = files.length ? upload(files) : null
    // Asked before deliver(), which takes the reached chats out of the choice; afterwards there
    // would be no sole wall to return.
    const wall = soleWall()
    const parcel = {
      async message(id: number, clientMessageId: string) {
        // Split anew for each chat, because pop() below empties the array. A single piece becomes
        // the caption and leaves nothing for the loop; of several, all follow the media as
        // messages.
        const pieces = splitLongText(text)
        if (uploading) {
          const { results, names } = await uploading
          const caption = pieces.length === 1 ? pieces.pop() : ''
          await postMediaMessage(id, results, caption, names, { clientMessageId })
        }
        // One after the other, to keep their order. Chat 7 gets ids ending in -7-0 and -7-1, the
        // same at each try within this turn.
        for (const [index, piece] of pieces.entries())
          await quickPostText(id, piece, `${clientMessageId}-${index}`)
      },
      async posts() {
        // Without files `uploading` is null, and the defaults leave a post of text alone.
        const { results = [], names = [] } = (await uploading) ?? {}
        return [{ text, media: results.map((result, index) => postMediaOf(result, names[index] ?? '')) }]
      },
    }
    // False also when another share took over meanwhile; clearing here would then throw that one
    // away.
    if (!(await deliver(parcel, '[useShareMode] sendShare failed:'))) return null
    cancelShare()
    return wall
  }

  return { ...targets, isShareMode, sendShare, cancelShare }
}
