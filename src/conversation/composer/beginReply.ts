import type { Message } from '@/data/types'
import { useComposerStore } from './composerStore'

/**
 * For somebody who asks to answer a message: what they write next is the answer. A text that they were changing is there
 * when they edit its message again.
 */
export function beginReply(conversationId: number, message: Message, quote?: string): void {
  const composer = useComposerStore()
  const edited = composer.getEditTarget(conversationId)
  const text = composer.getEditText(conversationId)
  if (edited && text.trim() && text !== edited.content) composer.keepEdit(edited.id, text)
  composer.clearEditTarget(conversationId)
  composer.setReplyTo(conversationId, message, quote)
}
