// The size of a photo or film, and a film's length, as messages and posts carry them.
import { waitAtMost } from '@/core/async'
import type { MediaUploadResult } from '@/data/mediaApi'
import { measureMs, measureVideo, type Measures } from './videoPoster'

/** As it is seen: phones store an upright photo lying, with a note that it is to be turned. */
export async function measurePhoto(file: Blob): Promise<Measures> {
  const photo = new Image()
  photo.src = URL.createObjectURL(file)
  await waitAtMost(measureMs, new Promise((settled) => (photo.onload = photo.onerror = settled)))
  URL.revokeObjectURL(photo.src)
  return { width: photo.naturalWidth || undefined, height: photo.naturalHeight || undefined }
}

const measuring = { image: measurePhoto, video: measureVideo, audio: null, file: null }

/** Not every service measures films, or photos as they are seen: what is `known` here or read from the file counts first. */
export async function withMeasures(
  upload: MediaUploadResult,
  file: Blob,
  known: Measures = {},
): Promise<MediaUploadResult> {
  const measure = measuring[upload.media_type]
  const isKnown = measure === measurePhoto ? known.width : upload.duration_seconds || known.durationSeconds
  const { width, height, durationSeconds } =
    measure && !isKnown ? await measure(file).catch(() => known) : known
  return {
    ...upload,
    width: width || upload.width,
    height: height || upload.height,
    duration_seconds: upload.duration_seconds || durationSeconds,
  }
}
