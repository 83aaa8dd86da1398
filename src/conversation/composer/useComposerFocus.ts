// Who gets the keys in an open chat: when its text field takes them, and when they stay where they are.
import { nextTick, watch, type Ref } from 'vue'
import { useTypingPlace } from '@/core/ui/focusReturn'
import { useMessagesStore } from '@/messages/messagesStore'
import { useComposerStore } from './composerStore'

interface Situation {
  /** On a phone the focus would bring up a keyboard that nobody asked for. */
  isAtDesk: boolean
  /** Nothing has the keys. */
  isLost: boolean
  isSearching: boolean
  /** Messages were chosen, and wait for the chat that gets them. */
  isForwarding: boolean
  isPickingSticker: boolean
}

const rules = {
  /** To write here is what its user asked for, as with an answer to a message. */
  asked: () => true,
  /** Its user has done something else here, and may go on writing. */
  done: ({ isAtDesk, isForwarding }) => isAtDesk && !isForwarding,
  /** The chat is on the screen: on a bad line long after it was tapped. */
  opened: ({ isAtDesk, isSearching, isForwarding, isPickingSticker }) =>
    isAtDesk && !isSearching && !isForwarding && !isPickingSticker,
  /** Something has ended or failed by itself. Whoever has gone on elsewhere stays there. */
  late: ({ isAtDesk, isLost }) => isAtDesk && isLost,
} satisfies Record<string, (now: Situation) => boolean>

export type Occasion = keyof typeof rules
export const getsKeys = (occasion: Occasion, now: Situation): boolean => rules[occasion](now)

export function useComposerFocus(
  conversationId: number,
  field: Readonly<Ref<HTMLTextAreaElement | null>>,
  isPainted: Readonly<Ref<boolean>>,
  isPickingSticker: Readonly<Ref<boolean>>,
) {
  const composer = useComposerStore()
  const messages = useMessagesStore()

  function take(occasion: Occasion): void {
    const { activeElement, body } = document
    const queue = composer.forwardQueue
    const now = {
      isAtDesk: matchMedia('(hover: hover)').matches,
      isLost: activeElement === body,
      isSearching: activeElement?.matches('[type=search]') === true,
      isForwarding: queue !== null && queue.targetId === undefined,
      isPickingSticker: isPickingSticker.value,
    }
    if (getsKeys(occasion, now)) field.value?.focus()
  }
  /** Once what has changed is drawn. */
  const offerKeys = (occasion: Occasion) => void nextTick(() => take(occasion))

  useTypingPlace(() => take('done'))
  watch(isPainted, () => offerKeys('opened'))
  watch(
    [() => composer.getEditTarget(conversationId), () => composer.getReplyTo(conversationId)],
    (chosen) => {
      if (chosen.some(Boolean)) offerKeys('asked')
    },
  )
  // At a desk the chat stayed open while others were chosen beside it.
  watch(
    () => composer.forwardQueue,
    (queue) => queue || offerKeys('late'),
  )
  watch(
    () => messages.sendError,
    (error) => error && offerKeys('late'),
  )

  return { offerKeys }
}
