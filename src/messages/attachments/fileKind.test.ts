/*
 * Checks label and extension for names and types that agree, that contradict each other or that
 * say nothing; `memo.webm` is audio by its type, though its ending also belongs to video.
 */
import { expect, it } from 'vitest'
import { fileKindOf } from './fileKind'

it.each([
  ['report.PDF', '', 'PDF', 'pdf'],
  ['archive.tar.gz', '', 'Архив', 'gz'],
  [
    'letter.docx',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    'Документ',
    'docx',
  ],
  ['memo.webm', 'audio/webm', 'Аудио', 'webm'],
  ['notes', 'application/json', 'Код', ''],
  ['README', 'text/plain', 'Текст', ''],
  ['data.bin', 'application/octet-stream', 'BIN', 'bin'],
  ['nothing', '', '', ''],
])('%s of type "%s" is "%s"', (fileName, mimeType, label, extension) => {
  expect(fileKindOf({ fileName, mimeType })).toMatchObject({ label, extension })
})
