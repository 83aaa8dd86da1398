// Choosing in the chat list who gets the messages that were picked in a conversation.
import { computed, shallowRef, watch } from 'vue'
import { useComposerStore } from '@/conversation/composer/composerStore'
import type { Message } from '@/data/types'
import { forwardOnce } from '@/messages/forwarding'
import { useMessagesStore } from '@/messages/messagesStore'
import { useTargets } from './useTargets'
import { isPublishable, postsFrom } from './wallPosts'

export function useForwardMode() {
  const composer = useComposerStore()
  const messages = useMessagesStore()
  /** As they were when they were picked: their chat may forget them. */
  const picked = shallowRef<Message[]>([])
  const { reset, soleComposer, soleWall, deliver, isForWalls, ...targets } = useTargets(() =>
    picked.value.some(isPublishable),
  )
  watch(
    () => composer.forwardQueue,
    (queue) => {
      reset()
      picked.value = (queue?.messageIds ?? []).flatMap((id) => messages.message(id) ?? [])
    },
    { immediate: true },
  )

  const forwardMode = computed(
    () => composer.forwardQueue !== null && composer.forwardQueue.targetId === undefined,
  )
  const cancelForward = (): void => composer.clearForwardQueue()

  async function sendForward(): Promise<number | null> {
    const queue = composer.forwardQueue
    if (!queue || !targets.selectedIds.value.length || targets.isSending.value) return null
    const only = soleComposer()
    if (only !== null) {
      composer.forwardTo(only)
      return only
    }
    const wall = soleWall()
    const parcel = {
      message: (id: number) => forwardOnce(id, queue.messageIds, queue.sourceConvId),
      posts: () => postsFrom(picked.value),
    }
    if (!(await deliver(parcel, '[useForwardMode] forward failed:'))) return null
    cancelForward()
    return wall
  }

  return {
    ...targets,
    forwardMode,
    /** Something of it can't be published on the walls for which it is meant. */
    leavesOut: computed(() => isForWalls.value && !picked.value.every(isPublishable)),
    sendForward,
    cancelForward,
  }
}
