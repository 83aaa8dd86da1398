// Files that come from other programs, dropped or pasted.
import { t } from '@/core/i18n'
import { toast } from '@/core/ui/toast'

/** A folder looks like a file, but sending it would never end. */
export function filesOf({ items }: DataTransfer): File[] {
  const held = [...items].filter(({ kind }) => kind === 'file')
  const files = held.flatMap((item) => (item.webkitGetAsEntry()?.isDirectory ? [] : (item.getAsFile() ?? [])))
  if (files.length < held.length) toast(t('messenger.conversation.composer.fileReadFailed'))
  return files
}

/** Takes what is pasted, if it is files. Cells of a table come as rich text, too, and as a picture of them. */
export function takePastedFiles(event: ClipboardEvent, take: (files: File[]) => void): void {
  const { clipboardData: pasted } = event
  const isRichText = ['text/plain', 'text/html'].every((type) => pasted?.getData(type))
  if (!pasted?.files.length || isRichText) return
  event.preventDefault()
  take(filesOf(pasted))
}
