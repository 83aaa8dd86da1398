// From what the composer hands over to messages in the chat: what waits to be forwarded goes first, long texts and many
// files become several messages, and all of them are shown before the first one is sent.
import { nextTick } from 'vue'
import { shareRunning } from '@/core/async'
import type { PollDraft } from '@/conversation_extras/polls/pollsDb'
import { usePollsStore } from '@/conversation_extras/polls/pollsStore'
import { t } from '@/core/i18n'
import { holdSession } from '@/core/session/generation'
import { currentUser, type SessionUser } from '@/core/session/useAuth'
import type { LinkPreview, MentionSpan, Message, MessageReplyRef } from '@/data/types'
import { forwardOnce } from '@/messages/forwarding'
import { maxMessageLength, newClientMessageId, nextTempMessageId } from '@/messages/messageRules'
import { useMessagesStore } from '@/messages/messagesStore'
import { withPreview, type PendingAttachment } from '@/messages/pendingAttachment'
import type { Sticker } from '@/messages/repository/messages'
import { replyReference } from '@/messages/store/localCopy'
import type { SendOptions } from '@/messages/store/texts'
import { useComposerStore, type ForwardQueue } from './composerStore'
import { readSharedFiles } from './attachments/sharedFiles'
import { chunkArray, splitLongText } from './splitLongText'
import { useTypingNotifier } from './useTypingNotifier'
import type { CircleRecording } from './recorders/useCircleRecorder'
import type { VoiceRecording } from './recorders/voiceCapture'

const filesPerMessage = 10

interface ChatView {
  /** The message whose comments are on screen: whatever is written there answers it. */
  threadRoot: () => Message | undefined
  /** Leaves an old place in the history for the newest messages. */
  returnToLatest: () => Promise<void>
  scrollToNewest: () => void
  scrollToMessage: (messageId: number) => void
  showNotice: (text: string) => void
}

/** Sends one message. Called twice: first only to show it, then to send what was shown. */
type Post = (options: SendOptions) => Promise<boolean>

/** Messages that were sent along with others, which could not be forwarded */
const heldBack = new WeakMap<ForwardQueue, number[]>()

/** `conversationId` stays that of the chat in which something was sent, wherever the sender has gone since. */
export function useSendOrchestration(conversationId: number, view: ChatView) {
  const messages = useMessagesStore()
  const composer = useComposerStore()
  const { notifyKeystroke, flushStopTyping } = useTypingNotifier()

  /** Answers who sends; nothing when nobody is signed in any more. */
  function prepare(): SessionUser | null {
    const root = view.threadRoot()
    if (root && !composer.getReplyTo(conversationId)) composer.setReplyTo(conversationId, root)
    // Not awaited: on a slow line what was written would be nowhere to be seen meanwhile.
    if (messages.isDetachedFromLatest(conversationId)) void view.returnToLatest()
    return currentUser.value
  }

  /** A second press of the button must not forward the same messages twice. */
  const forward = shareRunning(async (queue: ForwardQueue): Promise<boolean> => {
    composer.sentQueue = queue
    try {
      await forwardOnce(conversationId, queue.messageIds, queue.sourceConvId)
      if (composer.forwardQueue === queue) composer.clearForwardQueue()
      return true
    } catch (error) {
      console.error('[MessengerConversationPanel] forward failed:', error)
      return false
    } finally {
      if (composer.sentQueue === queue) composer.sentQueue = null
    }
  })
  /** What waits to be forwarded goes before messages that are on screen already. Answers whether they may follow. */
  async function forwardBefore(tempIds: number[]): Promise<boolean> {
    const holds = holdSession()
    const queue = composer.forwardQueueFor(conversationId)
    if (!queue) return true
    messages.setUnsentStatus(conversationId, tempIds, 'sending')
    const isThrough = await forward(queue)
    if (!holds()) return false
    if (isThrough) messages.moveToEnd(conversationId, tempIds)
    else if (tempIds.length) {
      messages.setUnsentStatus(conversationId, tempIds, 'failed')
      heldBack.set(queue, [...(heldBack.get(queue) ?? []), ...tempIds])
    } else view.showNotice(t('messenger.conversation.composer.sendFailed'))
    return isThrough
  }

  /** The reply bar goes at once. It comes back when nothing was accepted, unless another message was chosen. */
  function takeReply() {
    const target = composer.getReplyTo(conversationId)
    const quote = composer.getReplyQuote(conversationId)
    const holds = holdSession()
    composer.clearReplyTo(conversationId)
    const giveBack = (): void => {
      if (holds() && target && !composer.getReplyTo(conversationId))
        composer.setReplyTo(conversationId, target, quote)
    }
    return { target, quote, giveBack }
  }

  /**
   * Files go up one message after another. Texts wait for each other by themselves: all are handed over at once, so that
   * nothing written next comes between them. Answers for each message whether it was accepted.
   */
  async function sendInOrder(files: Post[], texts: Post[] = []): Promise<boolean[]> {
    const holds = holdSession()
    const posts = [...files, ...texts]
    const ids = posts.map(() => ({ tempId: nextTempMessageId(), clientMessageId: newClientMessageId() }))
    const run = (index: number, how: SendOptions): Promise<boolean> =>
      posts[index]!({ ...ids[index], ...how }).catch((error) => {
        console.error('[MessengerConversationPanel] send failed:', error)
        return false // the others go on
      })
    const shown = posts.map((_, index) => run(index, { deferSend: true }))
    void nextTick(view.scrollToNewest)
    await Promise.all(shown)
    if (!(await forwardBefore(ids.map(({ tempId }) => tempId)))) return []
    const accepted: Promise<boolean>[] = []
    for (const index of posts.keys()) {
      if (!holds()) break // or the next user would post them
      accepted.push(run(index, { resume: true }))
      if (index < files.length) await accepted[index]
    }
    return Promise.all(accepted)
  }

  async function sendText(
    text: string,
    linkPreview?: LinkPreview | null,
    mentions?: MentionSpan[],
  ): Promise<void> {
    const sender = prepare()
    if (!sender) return
    const pieces = splitLongText(text)
    if (!pieces.length) return void (await forwardBefore([]))
    const { target, quote, giveBack } = takeReply()
    const replyTo = target && replyReference(target, quote)
    // Mentions are counted from the start of the whole text.
    const whole = pieces.length === 1 && mentions?.length ? { mentions } : {}
    const posts = pieces.map((piece, index): Post => {
      const isFirst = index === 0
      const preview = linkPreview && !piece.includes(linkPreview.url) ? undefined : linkPreview
      return (options) =>
        messages.sendText(conversationId, sender.id, sender.name, piece, isFirst ? replyTo : null, preview, {
          ...options,
          ...whole,
        })
    })
    const accepted = await sendInOrder([], posts)
    if (!accepted.includes(true)) giveBack()
  }

  const postFiles = (
    { id, name }: SessionUser,
    files: PendingAttachment[],
    options: SendOptions,
    caption = '',
    replyTo: MessageReplyRef | null = null,
  ): Promise<boolean> =>
    messages.sendMediaAttachments(conversationId, id, name, files, caption, replyTo, undefined, options)

  async function sendAttachments(files: PendingAttachment[], caption: string): Promise<void> {
    const sender = prepare()
    if (!sender || !files.length) return
    const { target, giveBack } = takeReply()
    // A quoted part goes with texts only.
    const replyTo = target && replyReference(target)
    const batches = chunkArray(files, filesPerMessage)
    const texts = splitLongText(caption)
    // One that fits goes with the last files; a longer one follows them.
    const ridingCaption = texts.length === 1 ? texts.pop()! : ''
    const filePosts = batches.map((batch, index): Post => {
      const text = index === batches.length - 1 ? ridingCaption : ''
      const answered = index === 0 ? replyTo : null
      return (options) => postFiles(sender, batch, options, text, answered)
    })
    const textPosts = texts.map(
      (text): Post =>
        (options) =>
          messages.sendText(conversationId, sender.id, sender.name, text, null, undefined, options),
    )
    const accepted = await sendInOrder(filePosts, textPosts)
    if (!accepted.slice(0, batches.length).includes(true)) giveBack()
  }

  /** For what goes out as it is: stickers and recordings. The answered message stays until they are accepted. */
  async function sendAtOnce(
    post: (sender: SessionUser, replyTo: MessageReplyRef | null) => Promise<boolean>,
  ): Promise<void> {
    const sender = prepare()
    if (!sender) return
    const target = composer.getReplyTo(conversationId)
    const posted = post(sender, target && replyReference(target))
    void nextTick(view.scrollToNewest)
    if ((await posted) && composer.getReplyTo(conversationId)?.id === target?.id)
      composer.clearReplyTo(conversationId)
    void flushStopTyping()
  }

  const sendSticker = (sticker: Sticker): Promise<void> =>
    sendAtOnce(({ id, name }, replyTo) => messages.sendSticker(conversationId, id, name, sticker, replyTo))

  const sendVoice = ({ blob, durationSec, waveformPeaks }: VoiceRecording): Promise<void> =>
    sendAtOnce(({ id, name }, replyTo) =>
      messages.sendVoice(conversationId, id, name, blob, durationSec, waveformPeaks, replyTo),
    )

  const sendCircle = (recording: CircleRecording): Promise<void> =>
    sendAtOnce(({ id, name }, replyTo) =>
      messages.sendVideoCircle(conversationId, id, name, recording, replyTo),
    )

  /** Stays on this device. */
  async function sendPoll(draft: PollDraft): Promise<void> {
    if (messages.isDetachedFromLatest(conversationId)) await view.returnToLatest()
    await usePollsStore().createPoll(conversationId, draft)
    await nextTick()
    view.scrollToNewest()
  }

  async function editMessage(
    messageId: number,
    text: string,
    linkPreview?: LinkPreview | null,
  ): Promise<void> {
    const holds = holdSession()
    const message = messages.message(messageId)
    const draft = composer.getDraft(conversationId)
    if (await messages.editText(conversationId, messageId, text, linkPreview)) {
      await nextTick()
      return view.scrollToMessage(messageId)
    }
    if (!holds()) return
    // Whoever has begun something else finds the changed text when they edit the message again.
    const isBusy = composer.getEditTarget(conversationId) || composer.getDraft(conversationId) !== draft
    if (message) composer.keepEdit(messageId, text)
    else composer.returnToDraft(conversationId, text) // the message is gone from the list
    if (message && !isBusy) composer.setEditTarget(conversationId, message)
    view.showNotice(
      messages.sendError === 'too_long'
        ? t('messenger.conversation.composer.tooLong', { max: maxMessageLength })
        : t('messenger.conversation.composer.sendFailed'),
    )
  }

  async function retry(message: Message): Promise<void> {
    const sender = currentUser.value
    if (!sender) return
    // The reply bar came back when it failed. Whoever has begun another answer keeps it.
    if (composer.getReplyTo(conversationId)?.id === message.replyTo?.id && !composer.getDraft(conversationId))
      composer.clearReplyTo(conversationId)
    void nextTick(view.scrollToNewest)
    const queue = composer.forwardQueueFor(conversationId)
    const isHeldBack = queue && heldBack.get(queue)?.includes(message.id)
    if (isHeldBack && !(await forwardBefore([message.id]))) return
    if (message.type === 'text') await messages.retryText(conversationId, sender.id, sender.name, message)
    else await messages.retryMedia(conversationId, message)
  }

  function onInput(text: string): void {
    if (text.trim()) notifyKeystroke(conversationId)
    else void flushStopTyping()
  }

  /** What another app handed over for this chat */
  async function sendSharedFiles(): Promise<void> {
    const holds = holdSession()
    const shared = composer.takeSharedFiles(conversationId)
    const sender = currentUser.value
    if (!shared.length || !sender) return
    const files = await readSharedFiles(shared, composer.setAttachmentError)
    if (!holds()) return
    const batches = chunkArray(files.map(withPreview), filesPerMessage)
    await sendInOrder(batches.map((batch) => (options) => postFiles(sender, batch, options)))
  }

  return {
    sendText,
    sendAttachments,
    sendSticker,
    sendPoll,
    sendVoice,
    sendCircle,
    editMessage,
    retry,
    cancelAttachment: (message: Message, attachmentId: number): Promise<void> =>
      messages.cancelMediaAttachment(conversationId, message.id, attachmentId),
    onInput,
    sendSharedFiles,
  }
}
