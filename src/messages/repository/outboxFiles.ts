// The files of unsent messages in the app's folder: one folder per message, each file under its number.
import { parsed } from '@/core/json'
import type { FileStore } from '@/core/platform/fileStore'
import type { MessageAttachment, MessageType } from '@/data/types'
import { finite, recordsOf, text } from '@/data/wireFields'
import { attachmentIdOf, attachmentTypeOf, fileIndexOf, isVideoMimeType } from '../pendingAttachment'
import type { Parcel, ParcelFile } from './parcel'

export const outboxFolder = 'messenger-outbox'
export const folderOf = (clientMessageId: string): string => `${outboxFolder}/${clientMessageId}`

interface SavedFile {
  /** Its name is the file's number in the message as it was sent; later cancels leave it as it is. */
  localPath: string
  posterLocalPath?: string
  fileName: string
  mimeType: string
  fileSize: number
  width?: number
  height?: number
  durationSeconds?: number
}

/** What reading the files back takes of the outbox's row */
interface FilesRow {
  message_temp_id: number
  message_type: MessageType
  files_json: string
  duration_seconds: number | null
}

/** The web view tells by the ending what it plays. */
function endingOf({ name, type }: File): string {
  const ending = /[^.]\.([a-z0-9]+)$/i.exec(name)?.[1]
  if (ending) return ending.toLowerCase()
  const known = ['png', 'webp', 'gif', 'mp4', 'webm'].find((format) => type.includes(format))
  if (known) return known
  if (isVideoMimeType(type)) return 'mp4'
  return type.startsWith('image/') ? 'jpg' : 'bin'
}

export async function saveFile(store: FileStore, { label }: Parcel, one: ParcelFile): Promise<SavedFile> {
  const { file, width, height, durationSeconds, posterUrl } = one
  const folder = folderOf(label.clientMessageId)
  const number = fileIndexOf(one)
  const localPath = `${folder}/${label.voice ? file.name : `${number}.${endingOf(file)}`}`
  await store.write(localPath, file)
  const { name: fileName, type: mimeType, size: fileSize } = file
  const saved = { localPath, fileName, mimeType, fileSize, width, height, durationSeconds }
  if (!posterUrl) return saved
  try {
    const posterLocalPath = `${folder}/${number}.poster.jpg`
    await store.write(posterLocalPath, await (await fetch(posterUrl)).blob())
    return { ...saved, posterLocalPath }
  } catch {
    return saved // the video is then its own preview
  }
}

const savedFilesOf = ({ files_json }: FilesRow): SavedFile[] =>
  recordsOf(parsed(files_json), (file) => {
    const [localPath, fileName, mimeType] = [file.localPath, file.fileName, file.mimeType].map(text)
    if (!localPath || fileName === undefined || mimeType === undefined) return null
    return {
      localPath,
      posterLocalPath: text(file.posterLocalPath),
      fileName,
      mimeType,
      fileSize: finite(file.fileSize) ?? 0,
      width: finite(file.width),
      height: finite(file.height),
      durationSeconds: finite(file.durationSeconds),
    }
  })

/** A voice note has one attachment, numbered like its message. */
function idOf({ localPath }: SavedFile, { message_temp_id }: FilesRow): number {
  const number = /\/(\d+)\.[^/]+$/.exec(localPath)?.[1]
  return number === undefined ? message_temp_id : attachmentIdOf(Number(number))
}

export const filesWithout = (row: FilesRow, attachmentId: number): string =>
  JSON.stringify(savedFilesOf(row).filter((file) => idOf(file, row) !== attachmentId))

/** Fails when a file cannot be read. */
export const readFiles = (store: FileStore, row: FilesRow): Promise<ParcelFile[]> =>
  Promise.all(
    savedFilesOf(row).map(async (saved) => {
      const content = await store.read(saved.localPath)
      const file = new File([content], saved.fileName, { type: saved.mimeType || content.type })
      const { width, height, durationSeconds } = saved
      return { id: idOf(saved, row), file, width, height, durationSeconds }
    }),
  )

/** What the message shows of its files until they are sent. */
export function attachmentsOf(store: FileStore, row: FilesRow): Promise<MessageAttachment[]> {
  const isVideoCircle = row.message_type === 'video_circle'
  const isVoice = row.message_type === 'voice'
  const addressOf = async (path?: string) => (path && (await store.addressOf(path))) || undefined
  return Promise.all(
    savedFilesOf(row).map(async (saved) => {
      const [address, poster] = [await addressOf(saved.localPath), await addressOf(saved.posterLocalPath)]
      const type = isVoice ? 'audio' : isVideoCircle ? 'video' : attachmentTypeOf(saved.mimeType)
      const video = { localVideoUrl: address, localPreviewIsVideo: !poster }
      return {
        id: idOf(saved, row),
        mediaId: '',
        type,
        fileName: saved.fileName,
        fileSize: saved.fileSize,
        mimeType: saved.mimeType,
        width: saved.width,
        height: saved.height,
        durationSeconds: row.duration_seconds ?? saved.durationSeconds,
        isVideoCircle,
        localUrl: poster ?? address,
        ...(type === 'video' ? video : {}),
      }
    }),
  )
}
