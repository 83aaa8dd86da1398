/*
 * Turns the reason why a file was not attached into translated text; the one for size also names
 * the limit.
 */
import { t } from '@/core/i18n'
import { maxFileMegabytes } from '@/messages/attachments/useComposerAttachments'
import type { AttachmentError } from '../composerStore'

export const attachmentErrorText = ({ reason }: AttachmentError): string =>
  reason === 'too_large'
    ? t('messenger.conversation.composer.fileTooLarge', { max: maxFileMegabytes })
    : t('messenger.conversation.composer.fileReadFailed')
