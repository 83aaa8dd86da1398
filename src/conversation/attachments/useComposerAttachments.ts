// The files that were picked for a chat and not sent yet, with their previews. They stay with their chat, as its draft does.
import { computed, shallowReactive } from 'vue'
import { isVideoUploadUiV2Enabled } from '@/core/settings'
import { onUserDataReset } from '@/core/userDataReset'
import { convertHeicToJpeg, isHeicFile } from '@/messages/heic'
import { isVideoMimeType, type PendingAttachment } from '@/messages/pendingAttachment'
import { extractVideoPoster } from '@/messages/videoPoster'
import { useComposerStore } from '../composerStore'

export const maxFileMegabytes = 250
/**
 * A size that is not a number counts as not too large, so callers may pass one that is unknown.
 * Exactly 250 * 1024 * 1024 = 262144000 bytes still passes, one byte more does not.
 */
export const isSizeTooLarge = (bytes: unknown): boolean =>
  typeof bytes === 'number' && bytes > maxFileMegabytes * 1024 * 1024

export const isImageFile = ({ type }: File): boolean => type.startsWith('image/')

/**
 * Kept outside the composable, so that the lists outlive the composer that shows them. It is
 * shallow: setting or deleting an entry is noticed, a push into a list is not, so a list is
 * replaced by a new array and never changed in place.
 */
const filesByConversation = shallowReactive(new Map<number, PendingAttachment[]>())
/**
 * Shared by the chats without files, so it must stay empty.
 */
const none: PendingAttachment[] = []
/** Conversions and posters that are being made */
const preparations = new Map<File, Promise<void>>()

const filesOf = (conversationId: number): PendingAttachment[] =>
  filesByConversation.get(conversationId) ?? none

function revoke(files: readonly PendingAttachment[]): void {
  const addresses = files.flatMap(({ previewUrl, videoPreviewUrl }) => [previewUrl, videoPreviewUrl])
  // Through a set, so an address that stands in both fields is revoked once; empty ones are
  // skipped.
  for (const address of new Set(addresses)) if (address) URL.revokeObjectURL(address)
}

/** Answers whether the file is still waiting to be sent. */
function change(conversationId: number, file: File, next: Partial<PendingAttachment>): boolean {
  const files = filesOf(conversationId)
  // Files are found by identity. One that was removed or taken while something was made for it is
  // not put back, and the caller has to release what it made.
  if (!files.some((one) => one.file === file)) return false
  filesByConversation.set(
    conversationId,
    files.map((one) => (one.file === file ? { ...one, ...next } : one)),
  )
  return true
}

async function measure(conversationId: number, file: File, previewUrl: string): Promise<void> {
  const picture = new Image()
  picture.src = previewUrl
  // An error settles it too, or a picture that cannot be read would leave this waiting forever.
  // Its width and height are then 0 and nothing is stored.
  await new Promise((settled) => (picture.onload = picture.onerror = settled))
  const { naturalWidth: width, naturalHeight: height } = picture
  if (width && height) change(conversationId, file, { width, height })
}

/** Shows the file as a picture. */
function showPicture(conversationId: number, file: File, picture: File): void {
  const previewUrl = URL.createObjectURL(picture)
  // The picture takes the place of the file, and the size of the former one no longer holds. From
  // here on the entry is found by the new file, which is why the measuring gets that one.
  const next = { file: picture, previewUrl, previewLoading: false, width: undefined, height: undefined }
  if (change(conversationId, file, next)) void measure(conversationId, picture, previewUrl)
  else URL.revokeObjectURL(previewUrl)
}

async function convert(conversationId: number, photo: File): Promise<void> {
  const converted = await convertHeicToJpeg(photo)
  // The same file back means that nothing was converted: it stays in the list without a preview,
  // and just the loading ends.
  if (converted === photo) change(conversationId, photo, { previewLoading: false })
  else showPicture(conversationId, photo, converted)
}

async function makePoster(conversationId: number, video: File): Promise<void> {
  const { url, videoSrcUrl, isVideoSrc, width, height } = await extractVideoPoster(video)
  URL.revokeObjectURL(videoSrcUrl) // the file has an address already
  // With isVideoSrc there is no still picture, so the entry goes on showing the video from its own
  // address.
  const poster = isVideoSrc ? {} : { previewUrl: url, previewIsVideo: false }
  const isWaiting = change(conversationId, video, { ...poster, width, height, previewLoading: false })
  // No entry took the address of the poster, so nobody else would release it.
  if (!isWaiting) URL.revokeObjectURL(url)
}

function add(conversationId: number, file: File): void {
  const append = (preview: Partial<PendingAttachment> = {}) =>
    filesByConversation.set(conversationId, [
      ...filesOf(conversationId),
      { file, previewUrl: '', ...preview },
    ])
  // Kept under the picked file while the work runs, for ensureReady to wait on. The entry goes
  // when the work ends, also when it fails.
  const prepare = (work: Promise<void>) =>
    preparations.set(
      file,
      work.finally(() => preparations.delete(file)),
    )
  // Comes before the check for images: a file of type image/heic would pass that one as well and
  // be shown unconverted.
  if (isHeicFile(file)) {
    // Listed before the work begins, since later changes reach listed files only.
    append({ previewLoading: true })
    prepare(convert(conversationId, file))
  } else if (isImageFile(file)) {
    append()
    showPicture(conversationId, file, file)
  } else if (isVideoMimeType(file.type)) {
    append({ videoPreviewUrl: URL.createObjectURL(file), previewIsVideo: true, previewLoading: true })
    prepare(makePoster(conversationId, file))
  } else append()
}

export function useComposerAttachments(conversationId: number) {
  const composer = useComposerStore()

  return {
    pendingFiles: computed(() => filesOf(conversationId)),

    addFiles(files: Iterable<File>): void {
      // A file that is too large is reported and left out; those after it are still added.
      for (const file of files)
        if (isSizeTooLarge(file.size)) composer.setAttachmentError({ name: file.name, reason: 'too_large' })
        else add(conversationId, file)
    },

    removePendingFile(file: File): void {
      const files = filesOf(conversationId)
      // Work that still runs for this file finds no entry when it ends, and then releases its own
      // address.
      revoke(files.filter((one) => one.file === file))
      filesByConversation.set(
        conversationId,
        files.filter((one) => one.file !== file),
      )
    },

    /** Puts an edited photo in the place of the picked one. */
    replacePendingImage(file: File, edited: Blob): void {
      // Read before the new picture is shown, as the entry loses its old addresses then. They are
      // revoked last, when nothing in the list points to them any more.
      const picked = filesOf(conversationId).filter((one) => one.file === file)
      // "cat.old.png" becomes "cat.old.jpg"; ".png" has nothing before its ending and becomes
      // "photo.jpg".
      const name = `${file.name.replace(/\.[^.]*$/, '') || 'photo'}.jpg`
      showPicture(conversationId, file, new File([edited], name, { type: 'image/jpeg' }))
      revoke(picked)
    },

    /** Completes when the files can go out: photos in a format that others can open, with the flag off also posters. */
    async ensureReady(): Promise<void> {
      // A HEIC photo is waited for in either case, a video only with the flag off. Files without
      // running work have no promise here and hold nothing up.
      const awaited = filesOf(conversationId).filter(
        ({ file }) => isHeicFile(file) || !isVideoUploadUiV2Enabled(),
      )
      await Promise.all(awaited.map(({ file }) => preparations.get(file)))
    },

    /** Empties the list for a message; the previews go with it. */
    takePendingFiles(): PendingAttachment[] {
      // The addresses are not revoked: whoever takes the files now answers for them, or gives them
      // back with returnPendingFiles, which puts them before those added meanwhile.
      const files = filesOf(conversationId)
      filesByConversation.delete(conversationId)
      return files
    },

    /** For files that could not be sent. */
    returnPendingFiles: (files: readonly PendingAttachment[]): void =>
      void filesByConversation.set(conversationId, [...files, ...filesOf(conversationId)]),
  }
}

onUserDataReset(() => {
  // Before the map is emptied, as the addresses are known nowhere else in here.
  for (const files of filesByConversation.values()) revoke(files)
  filesByConversation.clear()
})
