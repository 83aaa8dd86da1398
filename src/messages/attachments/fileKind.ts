// What kind of file it is, by its name and type, for the tile and the line under the name.
import {
  FileArchive,
  FileChartColumn,
  FileCode,
  File as FileIcon,
  FileImage,
  FileMusic,
  FileSpreadsheet,
  FileText,
  FileVideo,
} from 'lucide-vue-next'
import type { Component } from 'vue'
import type { MessageAttachment } from '@/data/types'

/**
 * What a file is shown with; `fileKindOf` fills in each field, also for a file it does not know.
 */
export interface FileKind {
  icon: Component
  color: string
  /** In lower case, without the dot; may be empty */
  extension: string
  /**
   * The name of the kind, else the extension in capitals; empty when the name has no extension
   * either.
   */
  label: string
}

/**
 * `extensions` is parted by single spaces. `mimeType` is tested against the type in lower case.
 */
type Row = [label: string, color: string, icon: Component, extensions: string, mimeType: RegExp]

/** The first that fits. */
const kinds: Row[] = [
  ['PDF', '#c5405f', FileText, 'pdf', /^application\/pdf$/],
  ['Документ', '#2d7db8', FileText, 'doc docx rtf odt pages', /msword|wordprocessingml/],
  ['Таблица', '#2c835e', FileSpreadsheet, 'xls xlsx csv ods numbers', /spreadsheet|ms-excel/],
  ['Презентация', '#b85c1c', FileChartColumn, 'ppt pptx key odp', /presentation/],
  ['Архив', '#96690d', FileArchive, 'zip rar 7z tar gz bz2 xz', /zip|compressed/],
  ['Изображение', '#8a5fc4', FileImage, 'png jpg jpeg gif webp heic svg', /^image\//],
  ['Аудио', '#1e7f85', FileMusic, 'mp3 wav ogg flac m4a aac opus', /^audio\//],
  ['Видео', '#ad44a6', FileVideo, 'mp4 mov mkv webm avi', /^video\//],
  ['Код', '#55677d', FileCode, 'js ts json xml html css py go kt java sh yml yaml sql md', /json|xml/],
  ['Текст', '#6f6b64', FileText, 'txt', /^text\//],
]

export function fileKindOf({
  fileName,
  mimeType,
}: Pick<MessageAttachment, 'fileName' | 'mimeType'>): FileKind {
  // One to five Latin letters or digits after the last dot: 'archive.tar.gz' gives 'gz', 'README'
  // and 'old.backup' give nothing.
  const extension = /\.([a-z0-9]{1,5})$/i.exec(fileName.trim())?.[1]?.toLowerCase() ?? ''
  const type = mimeType.toLowerCase()
  // Either the extension or the type is enough, so the order of the rows decides. 'audio/webm'
  // meets the audio row before video claims 'webm', and office types, which contain
  // 'openxmlformats', must meet their own rows before the one that looks for 'xml'. An empty
  // extension is in no row.
  const [label, color, icon] = kinds.find(
    ([, , , extensions, types]) => extensions.split(' ').includes(extension) || types.test(type),
  ) ?? [extension.toUpperCase(), '#6f6b64', FileIcon]
  return { icon, color, extension, label }
}
