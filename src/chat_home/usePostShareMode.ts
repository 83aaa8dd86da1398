// Choosing in the chat list who gets a post.
import { computed, watch } from 'vue'
import { useComposerStore } from '@/conversation/composer/composerStore'
import { currentUser } from '@/core/session/useAuth'
import { useMessagesStore } from '@/messages/messagesStore'
import { pendingPostShare } from '@/messages/pendingPostShare'
import { forgetShared } from './shareIntake'
import { useTargets } from './useTargets'

/**
 * Offers the chat list as targets while pendingPostShare holds a post; clearing that ref, by
 * success or cancelling, ends the mode.
 */
export function usePostShareMode() {
  const messages = useMessagesStore()
  const composer = useComposerStore()
  const { reset, deliver, ...targets } = useTargets()

  watch(
    pendingPostShare,
    (post) => {
      reset()
      if (!post) return
      // A forward or an outside share that was still waiting gives way, so the modes do not
      // compete for the same list.
      composer.clearForwardQueue()
      forgetShared()
    },
    { immediate: true },
  )

  return {
    ...targets,
    isPostShareMode: computed(() => pendingPostShare.value !== null),
    async sendPostShare(): Promise<number | null> {
      const post = pendingPostShare.value
      // Read before delivery, which takes the chats it has reached out of the selection.
      const [first] = targets.selectedIds.value
      if (!post || first === undefined || targets.isSending.value) return null
      const { id = '', name = 'Я' } = currentUser.value ?? {}
      const parcel = {
        // One that is not accepted stands in its chat, to be sent again from there.
        message: (target: number) => messages.sendPostShare(target, id, name, { postId: post.postId }),
        posts: () => [{ repostOf: post.postId }],
      }
      // On failure the post stays pending, so the remaining chats can be tried again.
      if (!(await deliver(parcel, '[postShare] send failed:'))) return null
      pendingPostShare.value = null
      return first
    },
    cancelPostShare: (): void => void (pendingPostShare.value = null),
  }
}
