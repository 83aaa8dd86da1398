// What a video that somebody picked tells of itself: a still picture for the preview and the bubble, its size and length.
import { waitAtMost } from '@/core/async'
import { mediaDebugLog, mediaDebugWarn, shortUrlForLog } from '@/data/mediaApi'

export interface Measures {
  width?: number
  height?: number
  durationSeconds?: number
}

export interface VideoPoster extends Measures {
  /** The picture, or the video itself when it gave none. Both addresses are the caller's to revoke. */
  url: string
  videoSrcUrl: string
  isVideoSrc: boolean
}

/** Some web views never report what they have done. */
const eventMs = 12_000
const frameMs = 1000
export const measureMs = 3000

async function waitFor(video: HTMLVideoElement, event: string, readyState?: number): Promise<void> {
  if (readyState !== undefined && video.readyState >= readyState) return
  const stop = new AbortController()
  const { signal } = stop
  const happened = new Promise<void>((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { signal })
    video.addEventListener('error', () => reject(new Error('video preview failed')), { signal })
    const timer = setTimeout(() => {
      mediaDebugWarn('poster', `wait_${event}_timeout`)
      resolve()
    }, eventMs)
    signal.addEventListener('abort', () => clearTimeout(timer))
  })
  await happened.finally(() => stop.abort())
}

const nextFrame = (video: HTMLVideoElement): Promise<unknown> =>
  new Promise((shown) => {
    if ('requestVideoFrameCallback' in video) video.requestVideoFrameCallback(shown)
    else requestAnimationFrame(() => requestAnimationFrame(shown))
  })

/** The first frames of many videos are black. */
export const posterSecond = (duration: number): number =>
  Number.isFinite(duration) && duration > 0 ? Math.min(0.12, duration * 0.05) : 0

async function showFrame(video: HTMLVideoElement): Promise<void> {
  await waitFor(video, 'loadedmetadata', HTMLMediaElement.HAVE_METADATA)
  if (!video.videoWidth) await waitFor(video, 'loadeddata', HTMLMediaElement.HAVE_CURRENT_DATA)
  const sought = waitFor(video, 'seeked')
  video.currentTime = posterSecond(video.duration)
  await sought
  // iPhones draw nothing of a video that has never played.
  const shown = nextFrame(video)
  await video.play().catch(() => mediaDebugLog('poster', 'autoplay_blocked'))
  await waitAtMost(frameMs, shown)
  video.pause()
}

/** More than 95 % of the pixels are as good as black. */
export function isBlankFrame(rgba: ArrayLike<number>): boolean {
  let dark = 0
  for (let at = 0; at < rgba.length; at += 4)
    if (0.299 * rgba[at]! + 0.587 * rgba[at + 1]! + 0.114 * rgba[at + 2]! < 8) dark += 1
  return dark > (rgba.length / 4) * 0.95
}

async function pictureOf(video: HTMLVideoElement): Promise<Blob | null> {
  const canvas = document.createElement('canvas')
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
  const surface = canvas.getContext('2d')
  if (!surface) return null
  surface.drawImage(video, 0, 0)
  const corner = surface.getImageData(0, 0, Math.min(32, canvas.width), Math.min(32, canvas.height))
  if (isBlankFrame(corner.data)) return null
  const jpeg = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.82))
  return jpeg && jpeg.size >= 512 ? jpeg : null
}

async function measuresOf(video: HTMLVideoElement): Promise<Measures> {
  // How long a film is that was recorded in a browser shows only at its end.
  if (video.duration === Infinity) {
    const found = waitFor(video, 'durationchange')
    video.currentTime = Number.MAX_SAFE_INTEGER
    await waitAtMost(measureMs, found)
  }
  return {
    width: video.videoWidth || undefined,
    height: video.videoHeight || undefined,
    durationSeconds: Number.isFinite(video.duration) ? video.duration : undefined,
  }
}

/** Phones decode only a few videos at a time. */
function release(video: HTMLVideoElement): void {
  video.removeAttribute('src')
  video.load()
}

export async function measureVideo(file: Blob): Promise<Measures> {
  const video = document.createElement('video')
  const address = URL.createObjectURL(file)
  Object.assign(video, { muted: true, playsInline: true, preload: 'metadata', src: address })
  await waitAtMost(measureMs, waitFor(video, 'loadedmetadata', HTMLMediaElement.HAVE_METADATA))
  const measures = await measuresOf(video)
  release(video)
  URL.revokeObjectURL(address)
  return measures
}

/** Never fails: a video that gives no picture is its own preview. */
export async function extractVideoPoster(file: File): Promise<VideoPoster> {
  mediaDebugLog('poster', 'start', { name: file.name, type: file.type || '(empty)', size: file.size })
  const videoSrcUrl = URL.createObjectURL(file)
  const asVideo: VideoPoster = { url: videoSrcUrl, videoSrcUrl, isVideoSrc: true }
  const video = document.createElement('video')
  try {
    Object.assign(video, { muted: true, playsInline: true, preload: 'auto', src: videoSrcUrl })
    await showFrame(video)
    const picture = video.videoWidth ? await pictureOf(video) : null
    const measures = await measuresOf(video)
    const { width, height } = measures
    if (!picture) {
      mediaDebugWarn('poster', 'no picture → video fallback', { width, height })
      return width && height ? { ...asVideo, ...measures } : asVideo
    }
    const url = URL.createObjectURL(picture)
    mediaDebugLog('poster', 'jpeg_ok', { width, height, size: picture.size, url: shortUrlForLog(url) })
    return { url, videoSrcUrl, isVideoSrc: false, ...measures }
  } catch (error) {
    mediaDebugWarn('poster', 'error → video fallback', { error: String(error) })
    return asVideo
  } finally {
    release(video)
  }
}
