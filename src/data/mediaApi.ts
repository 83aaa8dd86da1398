// Files on the chat service: sending them, the short-lived addresses they are read from, taking them back.
import { essential } from '@/core/errors'
import { pathSegment } from '@/core/pathSegment'
import { runInSession } from '@/core/session/generation'
import { chatApi, LONG_REQUEST_TIMEOUT_MS } from '@/core/session/http'
import { settings } from '@/core/settings'
import { withoutCameraNotes } from './cameraNotes/withoutCameraNotes'
import { createDebugTrace } from './debugTrace'

export interface MediaUploadResult {
  media_id: string
  media_type: 'image' | 'video' | 'audio' | 'file'
  mime_type: string
  file_size: number
  width?: number
  height?: number
  duration_seconds?: number
  thumbnail_media_id?: string
  /** The file itself serves as its thumbnail. */
  has_thumbnail?: boolean
}

export interface SignedMediaAccess {
  accessUrl: string
  expiresAtMs: number
  mimeType: string
}

export interface SignOptions {
  expiresInSeconds?: number
  /** An address of the thumbnail instead of the file */
  thumbnail?: boolean
  /** An address of a square preview with this edge, in pixels */
  previewEdge?: number
}

/** Called with whole percents, and with the bytes that have left: large files move long before a percent is full. */
type OnProgress = (percent: number, bytes: number) => void

async function upload(
  form: FormData,
  onProgress?: OnProgress,
  signal?: AbortSignal,
): Promise<MediaUploadResult> {
  const { data } = await chatApi.post<MediaUploadResult>('/v1/media/upload', form, {
    timeout: LONG_REQUEST_TIMEOUT_MS,
    signal,
    onUploadProgress: ({ loaded, total }) => {
      if (total) onProgress?.(Math.round((loaded / total) * 100), loaded)
    },
  })
  return data
}

/** Every file that leaves the device goes through here. Whoever signs in meanwhile does not send it. */
async function formWith(file: Blob): Promise<FormData> {
  const form = new FormData()
  form.append('file', await runInSession(() => withoutCameraNotes(file)))
  return form
}

/** Uploads a picture or video for a profile, a post or a story. The trim values are the service's. */
export async function uploadMediaFile(
  file: Blob,
  { mute, trimStart = 0, trimEnd = 0 }: { mute?: boolean; trimStart?: number; trimEnd?: number } = {},
  onProgress?: OnProgress,
): Promise<MediaUploadResult> {
  const form = await formWith(file)
  if (mute) form.append('mute', 'true')
  if (trimStart > 0) form.append('trim_start', String(trimStart))
  if (trimEnd > 0) form.append('trim_end', String(trimEnd))
  return upload(form, onProgress)
}

/** Uploads a file of a message. Aborting the signal cancels the transfer; the call then fails. */
export const uploadChatMedia = async (
  file: Blob,
  onProgress?: OnProgress,
  signal?: AbortSignal,
): Promise<MediaUploadResult> => upload(await formWith(file), onProgress, signal)

/** An address that everybody can read the media from until it expires; one hour unless told otherwise. */
export async function signMedia(
  mediaId: string,
  options: number | SignOptions = {},
): Promise<SignedMediaAccess> {
  const {
    expiresInSeconds = 3600,
    thumbnail,
    previewEdge,
  }: SignOptions = typeof options === 'number' ? { expiresInSeconds: options } : options
  const { data } = await chatApi.post<{ access_url: string; expires_at: number; mime_type: string }>(
    '/v1/media/sign',
    {
      media_id: mediaId,
      expires_in_seconds: expiresInSeconds,
      thumbnail: thumbnail || undefined,
      preview_edge: previewEdge || undefined,
    },
  )
  return {
    accessUrl: essential(data.access_url),
    // The service sends seconds or milliseconds.
    expiresAtMs: data.expires_at > 1e12 ? data.expires_at : data.expires_at * 1000,
    mimeType: data.mime_type,
  }
}

export async function deleteMedia(mediaId: string): Promise<void> {
  if (mediaId) await chatApi.delete(mediaFileUrl(mediaId))
}

/** The permanent address of a file; reading it takes a token. */
export function mediaFileUrl(mediaId: string): string {
  const origin = settings.chatApiBase.replace(/\/+$/, '').replace(/\/api$/, '')
  return `${origin}/api/v1/media/file/${pathSegment(mediaId)}`
}

export const {
  isEnabled: isMediaDebugEnabled,
  log: mediaDebugLog,
  warn: mediaDebugWarn,
} = createDebugTrace('media')

/** Enough of an address to recognise it in a log line, too little to open it. */
export function shortUrlForLog(address: string | null | undefined): string {
  if (!address) return '(empty)'
  if (address.startsWith('blob:')) return `blob[${address.length}]`
  if (address.startsWith('capacitor:')) return `app[…${address.slice(-48)}]`
  if (address.includes('/_capacitor_file_/')) return `file[…${address.slice(-48)}]`
  return address.length > 72 ? `${address.slice(0, 68)}…` : address
}
