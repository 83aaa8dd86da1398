import { t } from '@/core/i18n'
import type { ForwardQueue } from './composerStore'

/** What stands for messages that are yet to be forwarded */
export const forwardLabel = ({ messageIds: { length: count } }: ForwardQueue): string =>
  count > 1 ? t('messenger.forward.forwardMany', { count }) : t('messenger.forward.forwardOne')
