import { convertHeicToJpeg, isHeicFile } from '@/core/heic'
import { readNativeFile } from '@/core/platform/files'
import type { AttachmentError, SharedFile } from '../composerStore'
import { isSizeTooLarge } from '@/messages/attachments/useComposerAttachments'

async function read({ path, name, size, mimeType }: SharedFile): Promise<File | AttachmentError> {
  if (isSizeTooLarge(size)) return { name, reason: 'too_large' }
  try {
    const content = await readNativeFile(path)
    if (isSizeTooLarge(content.size)) return { name, reason: 'too_large' }
    const file = new File([content], name, { type: mimeType })
    return isHeicFile(file) ? await convertHeicToJpeg(file) : file
  } catch (error) {
    console.error('[MessengerConversationPanel] shared file read failed:', error)
    return { name, reason: 'read_failed' }
  }
}

/** What another app handed over, ready to be sent; the rest is reported. */
export async function readSharedFiles(
  shared: readonly SharedFile[],
  report: (error: AttachmentError) => void,
): Promise<File[]> {
  const files: File[] = []
  for (const one of shared) {
    const file = await read(one) // one at a time: a phone's memory does not hold many videos
    if (file instanceof File) files.push(file)
    else report(file)
  }
  return files
}
