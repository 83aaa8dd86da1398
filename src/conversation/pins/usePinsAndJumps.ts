// Pinning messages, and going to one wherever it lies in the history.
import { nextTick, onScopeDispose, ref, shallowRef } from 'vue'
import { RequestError } from '@/core/errors'
import { t } from '@/core/i18n'
import { currentUser } from '@/core/session/useAuth'
import { toast } from '@/core/ui/toast'
import { ChatApiError } from '@/data/chatTransport'
import type { Message } from '@/data/types'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { usePinnedMessagesStore } from '@/messages/pinnedMessagesStore'

/** What a jump needs of the message list. */
interface JumpTarget {
  scrollToMessageWhenRendered: (messageId: number) => Promise<boolean>
}

const isForbidden = (error: unknown): boolean =>
  (error instanceof ChatApiError && error.status === 403) ||
  (error instanceof RequestError && error.response?.status === 403)

export function usePinsAndJumps(
  conversationId: number,
  list: () => JumpTarget | null | undefined,
  showNotice: (text: string) => void,
) {
  const messages = useMessagesStore()
  const pins = usePinnedMessagesStore()
  const conversations = useConversationsStore()

  const pinnedSheetOpen = ref(false)
  /** Waits for the answer whether to pin it and whom to tell */
  const pinTarget = shallowRef<Message | null>(null)
  const isPinning = ref(false)
  const unpinningId = ref<number | null>(null)
  /** Where a jump is heading */
  const jumpTargetId = ref<number | null>(null)

  /** Answers whether it worked; if not, the notice says why. */
  async function attempt(change: () => Promise<void>): Promise<boolean> {
    try {
      await change()
      return true
    } catch (error) {
      const reason = isForbidden(error) ? 'forbidden' : 'failed'
      // The list of pins and the question whether to pin cover the notices of the chat.
      const tell = pinnedSheetOpen.value || pinTarget.value ? toast : showNotice
      tell(t(`messenger.conversation.pinned.${reason}`))
      return false
    }
  }

  /** Its event may come late, or only to others. */
  const showPin = (messageId: number, pinned: boolean): void =>
    void messages.onRemoteMessagePinned({
      conversationId,
      messageId,
      pinned,
      pinnedBy: currentUser.value?.id ?? '',
    })

  const pin = (messageId: number, notify: boolean): Promise<boolean> =>
    attempt(async () => {
      await pins.pin(conversationId, messageId, notify)
      showPin(messageId, true)
    })

  /** Where others would be disturbed, it asks first. */
  async function togglePin(message: Message): Promise<void> {
    if (message.pinnedAt) await unpin(message.id)
    else if (conversations.byId.get(conversationId)?.type === 'direct') await pin(message.id, false)
    else pinTarget.value = message
  }

  async function confirmPin({ notify }: { notify: boolean }): Promise<void> {
    const target = pinTarget.value
    if (!target || isPinning.value) return
    isPinning.value = true
    if (await pin(target.id, notify)) pinTarget.value = null
    isPinning.value = false
  }

  async function unpin(messageId: number): Promise<void> {
    unpinningId.value = messageId
    await attempt(async () => {
      await pins.unpin(conversationId, messageId)
      showPin(messageId, false)
    })
    if (unpinningId.value === messageId) unpinningId.value = null
  }

  function openPinnedSheet(): void {
    pinnedSheetOpen.value = true
    pins.refresh(conversationId).catch(() => {}) // what was loaded before is on show
  }

  let latestJump: symbol | null = null

  /** Also when the list returns to its newest messages: where the user was going no longer matters. */
  function cancelJump(): void {
    latestJump = null
    jumpTargetId.value = null
  }
  onScopeDispose(cancelJump)

  async function jumpTo(messageId: number): Promise<void> {
    const jump = Symbol()
    latestJump = jump
    jumpTargetId.value = messageId
    pinnedSheetOpen.value = false
    const problem = await findProblem(messageId, () => latestJump === jump)
    if (latestJump !== jump) return
    cancelJump()
    if (problem) showNotice(t(`messenger.conversation.pinned.${problem}`))
  }

  async function findProblem(
    messageId: number,
    isLatest: () => boolean,
  ): Promise<'jumpMissing' | 'jumpFailed' | null> {
    const result = await messages.jumpToMessage(conversationId, messageId, currentUser.value?.id ?? null)
    if (result === 'cancelled' || !isLatest()) return null
    if (result === 'not_found') return 'jumpMissing'
    if (result === 'failed') return 'jumpFailed'
    await nextTick()
    return (await list()?.scrollToMessageWhenRendered(messageId)) ? null : 'jumpFailed'
  }

  return {
    togglePin,
    pinTarget,
    isPinning,
    confirmPin,
    closePinConfirmation: (): void => void (pinTarget.value = null),

    pinnedSheetOpen,
    openPinnedSheet,
    closePinnedSheet: (): void => void (pinnedSheetOpen.value = false),
    unpinningId,
    unpin,

    jumpTargetId,
    jumpTo,
    cancelJump,
  }
}
