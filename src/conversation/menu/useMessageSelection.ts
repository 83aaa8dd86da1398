// Choosing messages, and choosing text inside one. While either is under way, its bar stands in for the composer.
import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import { triggerHaptic } from '@/core/haptics'
import { t } from '@/core/i18n'
import { useHistoryBackClose } from '@/core/navigation/overlayBack'
import { isListBeside } from '@/core/shell/isListBeside'
import { useMessengerConversationRoute } from '@/core/shell/useMessengerConversationRoute'
import type { Message } from '@/data/types'
import { isTempMessageId } from '@/messages/messageRules'
import { useMessagesStore } from '@/messages/messagesStore'
import { beginReply } from '../composer/beginReply'
import { useComposerStore } from '../composer/composerStore'
import { copyText } from '@/core/copyText'
import { markedMessageId, selectedText } from './selectedText'

export function useMessageSelection(conversationId: number, showNotice: (text: string) => void) {
  const messages = useMessagesStore()
  const composer = useComposerStore()
  const { closeConversation } = useMessengerConversationRoute()

  /** In the order in which they were chosen */
  const selectedIds = shallowRef<ReadonlySet<number>>(new Set())
  const textMessageId = ref<number | null>(null)
  const hasSelection = computed(() => selectedIds.value.size > 0)
  const isSelectingText = computed(() => textMessageId.value !== null)

  const clearSelection = (): void => void (selectedIds.value = new Set())
  useHistoryBackClose(hasSelection, clearSelection)
  useHistoryBackClose(isSelectingText, endTextSelection)

  // A message that somebody deletes meanwhile must not go on being counted.
  watch(
    () => hasSelection.value && messages.chronologicalIds(conversationId),
    (ids) => {
      if (!ids) return
      const present = new Set(ids)
      const left = [...selectedIds.value].filter((id) => present.has(id))
      if (left.length < selectedIds.value.size) selectedIds.value = new Set(left)
    },
  )

  function toggleSelect(message: Message): void {
    const { id } = message
    // The mouse may have marked words of this one now.
    if (isSelectingText.value) return markedMessageId() === id ? selectText(message) : endTextSelection()
    const next = new Set(selectedIds.value)
    if (!next.delete(id)) next.add(id)
    selectedIds.value = next
  }

  function enterSelection({ id }: Message): void {
    endTextSelection()
    selectedIds.value = new Set(selectedIds.value).add(id)
  }

  async function forwardSelected(): Promise<void> {
    const ids = [...selectedIds.value].filter((id) => !isTempMessageId(id))
    if (!ids.length) return showNotice(t('messenger.forward.sendFailed'))
    composer.setForwardMessages(conversationId, ids)
    clearSelection()
    if (!isListBeside()) await closeConversation()
  }

  async function deleteSelected(): Promise<void> {
    const ids = [...selectedIds.value]
    clearSelection()
    const results = await Promise.allSettled(
      ids.map((id) => messages.deleteMessage(conversationId, id, 'for_me')),
    )
    if (results.some(({ status }) => status === 'rejected'))
      showNotice(t('messenger.conversation.info.actionFailed'))
  }

  // On some phones the tap on a button of the bar clears the selection before the button hears of it.
  let rememberedText = ''
  watch(textMessageId, (id, _before, onCleanup) => {
    rememberedText = ''
    if (id === null) return
    const remember = () => {
      const text = selectedText()
      if (text.trim()) rememberedText = text
    }
    document.addEventListener('selectionchange', remember)
    onCleanup(() => document.removeEventListener('selectionchange', remember))
  })

  function selectText({ id }: Message): void {
    clearSelection()
    textMessageId.value = id
  }

  function endTextSelection(): void {
    if (textMessageId.value === null) return
    textMessageId.value = null
    document.getSelection()?.removeAllRanges()
  }

  /** Ends the choosing and answers the message with what was chosen of it: all, when nothing was. */
  function takeText(): { message: Message; text: string } | null {
    const message = textMessageId.value === null ? undefined : messages.message(textMessageId.value)
    const chosen = [selectedText(), rememberedText].find((text) => text.trim())
    endTextSelection()
    return message ? { message, text: chosen ?? message.content ?? '' } : null
  }

  async function copySelectedText(): Promise<void> {
    const taken = takeText()
    if (!taken) return
    triggerHaptic('light')
    if (!(await copyText(taken.text))) showNotice(t('messenger.accountSettings.copyFailed'))
  }

  async function quoteSelectedText(): Promise<void> {
    const taken = takeText()
    if (!taken) return
    triggerHaptic('medium')
    await nextTick() // the composer is back, and takes the focus for an answer
    beginReply(conversationId, taken.message, taken.text)
  }

  return {
    selectedIds,
    hasSelection,
    toggleSelect,
    enterSelection,
    clearSelection,
    forwardSelected,
    deleteSelected,

    textMessageId,
    isSelectingText,
    selectText,
    endTextSelection,
    copySelectedText,
    quoteSelectedText,
  }
}

export type MessageSelection = ReturnType<typeof useMessageSelection>
