// The files that were picked for a message or a post and not sent yet, with their previews. Each place where something is
// written has a key of its own; its files stay there, as a draft does.
import { computed, shallowReactive } from 'vue'
import { convertHeicToJpeg, isHeicFile } from '@/core/heic'
import { isVideoUploadUiV2Enabled } from '@/core/settings'
import { onUserDataReset } from '@/core/userDataReset'
import { mediaDebugLog, mediaDebugWarn } from '@/data/mediaApi'
import { measurePhoto } from '@/messages/measures'
import { isVideoMimeType, type PendingAttachment } from '@/messages/pendingAttachment'
import { extractVideoPoster } from '@/messages/videoPoster'

export const maxFileMegabytes = 250
export const isSizeTooLarge = (bytes: unknown): boolean =>
  typeof bytes === 'number' && bytes > maxFileMegabytes * 1024 * 1024

export const isImageFile = ({ type }: File): boolean => type.startsWith('image/')

const filesByPlace = shallowReactive(new Map<string, PendingAttachment[]>())
const none: PendingAttachment[] = []
/** Conversions and posters that are being made */
const preparations = new Map<File, Promise<void>>()

const inWords = ({ name, type, size }: File) => ({ name, mime: type || '(empty)', size })

const filesOf = (place: string): PendingAttachment[] => filesByPlace.get(place) ?? none

function revoke(files: readonly PendingAttachment[]): void {
  const addresses = files.flatMap(({ previewUrl, videoPreviewUrl }) => [previewUrl, videoPreviewUrl])
  for (const address of new Set(addresses)) if (address) URL.revokeObjectURL(address)
}

/** Answers whether the file is still waiting to be sent. */
function change(place: string, file: File, next: Partial<PendingAttachment>): boolean {
  const files = filesOf(place)
  if (!files.some((one) => one.file === file)) return false
  filesByPlace.set(
    place,
    files.map((one) => (one.file === file ? { ...one, ...next } : one)),
  )
  return true
}

/** Shows the file as a picture. */
function showPicture(place: string, file: File, picture: File): void {
  const previewUrl = URL.createObjectURL(picture)
  const next = { file: picture, previewUrl, previewLoading: false, width: undefined, height: undefined }
  if (change(place, file, next)) void measurePhoto(picture).then((size) => change(place, picture, size))
  else URL.revokeObjectURL(previewUrl)
}

async function convert(place: string, photo: File): Promise<void> {
  const converted = await convertHeicToJpeg(photo)
  if (converted === photo) {
    mediaDebugWarn('composer', 'heic_convert_failed', inWords(photo))
    change(place, photo, { previewLoading: false })
  } else {
    mediaDebugLog('composer', 'heic_converted', inWords(converted))
    showPicture(place, photo, converted)
  }
}

async function makePoster(place: string, video: File): Promise<void> {
  const { name } = video
  mediaDebugLog('composer', 'preview_start', { name })
  const { url, videoSrcUrl, isVideoSrc, ...measured } = await extractVideoPoster(video)
  URL.revokeObjectURL(videoSrcUrl) // the file has an address already
  const poster = isVideoSrc ? {} : { previewUrl: url, previewIsVideo: false }
  if (change(place, video, { ...poster, ...measured, previewLoading: false }))
    mediaDebugLog('composer', isVideoSrc ? 'preview_ready_video' : 'preview_ready_poster', { name })
  else {
    mediaDebugWarn('composer', 'preview_stale', { name })
    if (!isVideoSrc) URL.revokeObjectURL(url)
  }
}

function add(place: string, file: File): void {
  const append = (preview: Partial<PendingAttachment> = {}) =>
    filesByPlace.set(place, [...filesOf(place), { file, previewUrl: '', ...preview }])
  const prepare = (work: Promise<void>) =>
    preparations.set(
      file,
      work.finally(() => preparations.delete(file)),
    )
  if (isHeicFile(file)) {
    append({ previewLoading: true })
    mediaDebugLog('composer', 'heic_queued', inWords(file))
    prepare(convert(place, file))
  } else if (isImageFile(file)) {
    append()
    showPicture(place, file, file)
  } else if (isVideoMimeType(file.type)) {
    append({ videoPreviewUrl: URL.createObjectURL(file), previewIsVideo: true, previewLoading: true })
    mediaDebugLog('composer', 'video_queued', inWords(file))
    prepare(makePoster(place, file))
  } else append()
}

/** `refuse` is told of each file that is too large. */
export function useComposerAttachments(place: string, refuse: (file: File) => void) {
  return {
    pendingFiles: computed(() => filesOf(place)),

    addFiles(files: Iterable<File>): void {
      for (const file of files)
        if (isSizeTooLarge(file.size)) {
          mediaDebugWarn('composer', 'file_too_large', inWords(file))
          refuse(file)
        } else add(place, file)
    },

    removePendingFile(file: File): void {
      const files = filesOf(place)
      revoke(files.filter((one) => one.file === file))
      filesByPlace.set(
        place,
        files.filter((one) => one.file !== file),
      )
    },

    /** Puts an edited photo in the place of the picked one. */
    replacePendingImage(file: File, edited: Blob): void {
      const picked = filesOf(place).filter((one) => one.file === file)
      const name = `${file.name.replace(/\.[^.]*$/, '') || 'photo'}.jpg`
      showPicture(place, file, new File([edited], name, { type: 'image/jpeg' }))
      revoke(picked)
    },

    /** Completes when the files can go out: photos in a format that others can open, with the flag off also posters. */
    async ensureReady(): Promise<void> {
      const awaited = filesOf(place).filter(({ file }) => isHeicFile(file) || !isVideoUploadUiV2Enabled())
      mediaDebugLog('composer', 'ensure_previews', { count: awaited.length })
      await Promise.all(awaited.map(({ file }) => preparations.get(file)))
    },

    /** Empties the list for a message; the previews go with it. */
    takePendingFiles(): PendingAttachment[] {
      const files = filesOf(place)
      filesByPlace.delete(place)
      return files
    },

    clearPendingFiles(): void {
      mediaDebugLog('composer', 'clear_pending', { count: filesOf(place).length })
      revoke(filesOf(place))
      filesByPlace.delete(place)
    },
  }
}

onUserDataReset(() => {
  for (const files of filesByPlace.values()) revoke(files)
  filesByPlace.clear()
})
