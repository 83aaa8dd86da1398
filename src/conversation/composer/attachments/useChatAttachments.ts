// The files that wait in a chat's composer. One that is refused stands in its note.
import { useComposerAttachments } from '@/messages/attachments/useComposerAttachments'
import { useComposerStore } from '../composerStore'

export function useChatAttachments(conversationId: number) {
  const composer = useComposerStore()
  return useComposerAttachments(`chat ${conversationId}`, ({ name }) =>
    composer.setAttachmentError({ name, reason: 'too_large' }),
  )
}
