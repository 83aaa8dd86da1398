// What a tap on a message leads to: its menu with actions and reactions, and the two dialogs behind it.
//   <MessengerMessageContextMenu v-bind="menu" @close="closeMenu" @action="act" @reaction="react" />
//   <MessengerDeleteMessageModal v-bind="deletion" @close="closeDeletion" @confirm="confirmDeletion" />
//   <MessengerReportMessageSheet v-bind="report" @close="closeReport" />
import { computed, nextTick, ref, shallowRef, watch } from 'vue'
import { triggerHaptic } from '@/core/haptics'
import { t } from '@/core/i18n'
import { hideKeyboard, onKeyboardDismissed, useKeyboardVisible } from '@/core/keyboard/keyboard'
import { currentUser } from '@/core/session/useAuth'
import { isListBeside } from '@/core/shell/isListBeside'
import { useMessengerConversationRoute } from '@/core/shell/useMessengerConversationRoute'
import { useProblem } from '@/core/ui/problem'
import type { Message } from '@/data/types'
import { isTempMessageId } from '@/messages/messageRules'
import { useMessagesStore } from '@/messages/messagesStore'
import type { DeleteScope } from '@/messages/repository/messages'
import { beginReply } from '../composer/beginReply'
import { useComposerStore } from '../composer/composerStore'
import { copyText } from '@/core/copyText'
import { heldMessage } from './heldMessage'
import { canDeleteForEveryone, type MessageAction } from './messageActions'
import type { MessageSelection } from './useMessageSelection'
import { useReactionPicker } from './useReactionPicker'

interface Point {
  x: number
  y: number
}

/**
 * What the menu needs from the conversation around it. The selection is shared with it: the menu
 * reads it, changes it, and closes when it changes.
 */
interface Surroundings {
  selection: MessageSelection
  showNotice: (text: string) => void
  togglePin: (message: Message) => Promise<void>
  /** Sends a failed message again. */
  retry: (message: Message) => Promise<void> | void
}

/**
 * Holds the messages that the menu and the deletion are about in two separate places, because the
 * menu is closed before its action runs. Both follow their message through the store, so they
 * close by themselves when it is gone. The watchers are set up here, so call it once for a
 * conversation, during the setup of its component.
 */
export function useMessageMenu(
  conversationId: number,
  { selection, showNotice, togglePin, retry }: Surroundings,
) {
  const messages = useMessagesStore()
  const composer = useComposerStore()
  const { closeConversation } = useMessengerConversationRoute()
  // Empty until the user is known, and an empty id owns no message.
  const viewerId = computed(() => currentUser.value?.id ?? '')
  const reactions = useReactionPicker(conversationId, () => viewerId.value, showNotice)

  const menuMessage = heldMessage()
  const menuPoint = shallowRef<Point | null>(null)
  // The message can vanish from the store while the point is still set, so both are asked for.
  const isMenuOpen = computed(() => menuMessage.value !== null && menuPoint.value !== null)

  function closeMenu(): void {
    menuMessage.value = null
    menuPoint.value = null
  }

  function openMenu(message: Message, x: number, y: number): void {
    // A tap while text is selected puts an end to that and opens nothing.
    if (selection.isSelectingText.value) return selection.endTextSelection()
    // Noted before the keyboard is hidden below, as it is about how things were when the menu was
    // asked for.
    staysHidden = !keyboardShown.value
    // A field that keeps the focus would bring the keyboard up again. With a mouse it may keep it, and be typed in next.
    if (staysHidden && !matchMedia('(hover: hover)').matches) hideKeyboard()
    menuMessage.value = message
    menuPoint.value = { x, y }
  }

  /** The menu was opened without the keyboard, which must then not come up beside it. */
  let staysHidden = false
  const keyboardShown = useKeyboardVisible()
  // Hiding it on opening is not enough, since it may still come up later. A menu opened with the
  // keyboard up leaves it alone.
  watch(keyboardShown, (shown) => {
    if (shown && staysHidden && isMenuOpen.value) hideKeyboard()
  })
  onKeyboardDismissed(closeMenu)
  // Closes on a change in either direction: when choosing or selecting begins, and when it ends.
  watch([selection.hasSelection, selection.isSelectingText], closeMenu)

  function reply(message: Message): void {
    if (isTempMessageId(message.id)) return // nobody else has it
    triggerHaptic('medium')
    beginReply(conversationId, message)
  }

  /** While messages are being chosen there is no field to write in. */
  async function write(begin: () => void): Promise<void> {
    if (selection.hasSelection.value) {
      selection.clearSelection()
      // The field comes back when the cleared selection has been rendered, and only then can
      // `begin` use it.
      await nextTick()
    }
    begin()
  }

  async function copy({ content }: Message): Promise<void> {
    // A message without content copies as an empty text.
    if (!(await copyText(content ?? ''))) showNotice(t('messenger.accountSettings.copyFailed'))
  }

  async function forward({ id }: Message): Promise<void> {
    // Set before the conversation closes, so that the choice is already there when the list
    // appears.
    composer.setForwardMessages(conversationId, [id])
    if (!isListBeside()) await closeConversation() // the chat list asks for whom
  }

  // Followed like the message of the menu: a text that arrives while the question is open is
  // deleted under its new id.
  const deleteTarget = heldMessage()
  // Just the id: unlike the deletion, a report stays open when its message disappears from the
  // store.
  const reportedId = ref<number | null>(null)

  // The type demands an effect for each action, so a new one in `MessageAction` does not compile
  // until it is added here.
  const effects: Record<MessageAction, (message: Message) => unknown> = {
    retry,
    // Only replying and editing go through `write`, because they need the field. The others leave
    // a selection as it is, apart from `select`, which changes it.
    reply: (message) => write(() => reply(message)),
    edit: (message) => write(() => composer.setEditTarget(conversationId, message)),
    copy,
    forward,
    pin: togglePin,
    select: selection.toggleSelect,
    report: ({ id }) => {
      hideKeyboard()
      reportedId.value = id
    },
    delete: (message) => {
      hideKeyboard()
      deleteTarget.value = message
    },
  }

  function act(action: MessageAction): void {
    // Read first, because closing the menu clears it. It may be null already if the message was
    // deleted just before the tap, and then nothing happens.
    const message = menuMessage.value
    closeMenu()
    if (message) void effects[action](message)
  }

  function react(emojiKey: string): void {
    const message = menuMessage.value
    // The point goes with the menu as well, so it is taken before closing. The middle of the
    // window stands in when there is none.
    const { x, y } = menuPoint.value ?? middle()
    closeMenu()
    if (message) void reactions.pick(message, emojiKey, x, y)
  }

  const middle = (): Point => ({ x: innerWidth / 2, y: innerHeight / 2 })

  /** A tap on a reaction under a message. */
  function toggleReaction(message: Message, emojiKey: string): void {
    const { x, y } = middle()
    void reactions.pick(message, emojiKey, x, y)
  }

  // The message whose deletion is under way. It is an id and not a flag, so that a question about
  // another message is not blocked by it.
  const deletingId = ref<number | null>(null)
  const { problem, begin } = useProblem(() => deleteTarget.value?.id)
  const closeDeletion = (): void => void (deleteTarget.value = null)
  /** Stays while the question fades. */
  const isForEveryone = computed<boolean>((before = false) =>
    deleteTarget.value ? canDeleteForEveryone(deleteTarget.value, viewerId.value) : before,
  )

  async function confirmDeletion(scope: DeleteScope): Promise<void> {
    // Kept for the whole call, as the question may be closed or turn to another message during the
    // wait.
    const target = deleteTarget.value
    // Confirming twice deletes once.
    if (!target || deletingId.value === target.id) return
    deletingId.value = target.id
    const fail = begin(t('messenger.conversation.messageMenu.deleteTitle'))
    try {
      await messages.deleteMessage(conversationId, target.id, scope)
      // The question may by now be about another message, which must stay open.
      if (deleteTarget.value?.id === target.id) closeDeletion()
    } catch (error) {
      console.error('[MessengerConversationPanel] delete failed:', error)
      // The target is left in place, so the question stays and shows what went wrong.
      fail(t('messenger.conversation.info.actionFailed'))
    } finally {
      // If 7 is being deleted and 8 is confirmed meanwhile, this holds 8, and the end of 7 must
      // not release it.
      if (deletingId.value === target.id) deletingId.value = null
    }
  }

  return {
    menu: computed(() => ({
      open: isMenuOpen.value,
      menu: menuPoint.value,
      message: menuMessage.value,
      viewerId: viewerId.value,
    })),
    openMenu,
    closeMenu,
    act,
    react,
    toggleReaction,
    reply,

    deletion: computed(() => ({
      open: deleteTarget.value !== null,
      deleting: deletingId.value !== null && deletingId.value === deleteTarget.value?.id,
      problem: problem.value,
      canDeleteForEveryone: isForEveryone.value,
    })),
    closeDeletion,
    confirmDeletion,

    report: computed(() => ({
      open: reportedId.value !== null,
      conversationId,
      messageId: reportedId.value,
    })),
    closeReport: (): void => void (reportedId.value = null),
  }
}
