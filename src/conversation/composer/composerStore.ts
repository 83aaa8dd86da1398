// What the user is writing in each chat: it stays with its chat, whatever else is opened. Drafts also survive the app.
import { defineStore } from 'pinia'
import { computed, shallowReactive, shallowRef, watch } from 'vue'
import { parsed } from '@/core/json'
import { readLocal, readLocalJson, removeLocal, writeLocal } from '@/core/localStore'
import { onUserDataReset } from '@/core/userDataReset'
import type { Message } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { fieldsOf, listOf } from '@/data/wireFields'

export interface ForwardQueue {
  sourceConvId: number
  messageIds: number[]
  /** The chat whose composer sends them; others, or several, may still be chosen while there is none */
  targetId?: number
}

export interface AttachmentError {
  /** Of the file */
  name: string
  reason: 'too_large' | 'read_failed'
}

/** Somebody who was picked after an "@" */
export interface Mentioned {
  userId: string
  /** What was inserted after it */
  label: string
}

/** A file that another app handed over */
export interface SharedFile {
  path: string
  name: string
  /** In bytes, when the other app says it */
  size?: number
  mimeType: string
}

const draftsKey = 'parlivo-composer-drafts-v1'
const mentionedKey = (conversationId: number) => `parlivo-composer-mentioned-v1/${conversationId}`

const draftsIn = (json: string | null): Map<number, string> =>
  new Map(
    Object.entries(fieldsOf(parsed(json)) ?? {}).flatMap(([id, text]) =>
      Number.isFinite(Number(id)) && typeof text === 'string' && text.trim() ? [[Number(id), text]] : [],
    ),
  )
const readDrafts = () => draftsIn(readLocal(draftsKey))

/** Only this chat's: another tab may have written others since. */
function storeDraft(conversationId: number, text: string): void {
  const drafts = readDrafts()
  if (text) drafts.set(conversationId, text)
  else drafts.delete(conversationId)
  if (drafts.size) writeLocal(draftsKey, JSON.stringify(Object.fromEntries(drafts)))
  else removeLocal(draftsKey)
}

export const useComposerStore = defineStore('messenger.composer', () => {
  const messages = useMessagesStore()
  const draftByConversation = shallowReactive(readDrafts())
  const replyToByConversation = shallowReactive(new Map<number, Message>())
  const replyQuoteByConversation = shallowReactive(new Map<number, string>())
  const editTargetByConversation = shallowReactive(new Map<number, Message>())
  const editTextByConversation = shallowReactive(new Map<number, string>())
  /** Changed texts that could not be saved, by message. They are there when the message is edited again. */
  const unsavedEdits = new Map<number, string>()
  const mentionedByConversation = new Map<number, readonly Mentioned[]>()
  const forwardQueue = shallowRef<ForwardQueue | null>(null)
  /** The one that is being sent */
  const sentQueue = shallowRef<ForwardQueue | null>(null)
  const pendingShareDraft = shallowRef<string | null>(null)
  const attachmentError = shallowRef<AttachmentError | null>(null)
  /** Each lot waits for the chat that was chosen for it: opening another one must not send it there. */
  const sharedFilesByConversation = shallowReactive(new Map<number, SharedFile[]>())

  const getDraft = (conversationId: number): string => draftByConversation.get(conversationId) ?? ''
  const show = (conversationId: number, draft?: string): void =>
    void (draft ? draftByConversation.set(conversationId, draft) : draftByConversation.delete(conversationId))

  function setDraft(conversationId: number, text: string): void {
    const draft = text.trim() ? text : ''
    if (draft === getDraft(conversationId)) return
    show(conversationId, draft)
    storeDraft(conversationId, draft)
  }

  // What another window sends must not stand here to be sent again.
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (key !== draftsKey) return
    const [before, after, latest] = [draftsIn(oldValue), draftsIn(newValue), readDrafts()]
    for (const id of [...before.keys(), ...after.keys()])
      if (before.get(id) !== after.get(id)) show(id, latest.get(id))
  })

  function setReplyTo(conversationId: number, message: Message, quote?: string | null): void {
    replyToByConversation.set(conversationId, message)
    const quoted = quote?.trim()
    if (quoted) replyQuoteByConversation.set(conversationId, quoted)
    else replyQuoteByConversation.delete(conversationId)
  }

  /** As it is now: it may have been edited since. Nothing once it is gone, though its text is still here. */
  function getReplyTo(conversationId: number): Message | null {
    const message = replyToByConversation.get(conversationId)
    return message && !messages.isGone(message) ? (messages.message(message.id) ?? message) : null
  }

  function clearReplyTo(conversationId: number): void {
    replyToByConversation.delete(conversationId)
    replyQuoteByConversation.delete(conversationId)
  }

  // For good: what the list knows of a message that is gone ends when another place of the chat is shown.
  watch(
    () => [...replyToByConversation].filter(([, message]) => messages.isGone(message)),
    (gone) => gone.forEach(([conversationId]) => clearReplyTo(conversationId)),
  )

  function clearEditTarget(conversationId: number): void {
    editTargetByConversation.delete(conversationId)
    editTextByConversation.delete(conversationId)
  }

  function clear(): void {
    for (const map of [
      draftByConversation,
      replyToByConversation,
      replyQuoteByConversation,
      editTargetByConversation,
      editTextByConversation,
      unsavedEdits,
      mentionedByConversation,
      sharedFilesByConversation,
    ])
      map.clear()
    for (const state of [forwardQueue, sentQueue, pendingShareDraft, attachmentError]) state.value = null
  }
  onUserDataReset(clear)

  return {
    draftByConversation,
    getDraft,
    setDraft,
    /** For a text that could not be sent. What was written meanwhile follows it. */
    returnToDraft: (conversationId: number, text: string): void =>
      setDraft(conversationId, [text, getDraft(conversationId)].filter((part) => part.trim()).join('\n')),

    getMentioned: (conversationId: number): readonly Mentioned[] =>
      mentionedByConversation.get(conversationId) ??
      (listOf(readLocalJson(mentionedKey(conversationId))) as Mentioned[]),
    setMentioned(conversationId: number, people: readonly Mentioned[]): void {
      mentionedByConversation.set(conversationId, people)
      if (people.length) writeLocal(mentionedKey(conversationId), JSON.stringify(people))
      else removeLocal(mentionedKey(conversationId))
    },

    replyToByConversation,
    replyQuoteByConversation,
    getReplyTo,
    getReplyQuote: (conversationId: number): string | null =>
      (getReplyTo(conversationId) && replyQuoteByConversation.get(conversationId)) ?? null,
    setReplyTo,
    clearReplyTo,

    editTargetByConversation,
    getEditTarget: (conversationId: number): Message | null =>
      editTargetByConversation.get(conversationId) ?? null,
    getEditText: (conversationId: number): string => editTextByConversation.get(conversationId) ?? '',
    setEditTarget(conversationId: number, message: Message): void {
      clearReplyTo(conversationId)
      editTextByConversation.set(conversationId, unsavedEdits.get(message.id) ?? message.content ?? '')
      unsavedEdits.delete(message.id)
      editTargetByConversation.set(conversationId, message)
    },
    keepEdit: (messageId: number, text: string): void => void unsavedEdits.set(messageId, text),
    setEditText: (conversationId: number, text: string): void =>
      void editTextByConversation.set(conversationId, text),
    clearEditTarget,

    forwardQueue,
    sentQueue,
    /** What waited is on its way: nobody can take it back, or needs to send it again. */
    isForwarding: computed(() => forwardQueue.value !== null && forwardQueue.value === sentQueue.value),
    setForwardMessages: (sourceConvId: number, messageIds: number[]): void =>
      void (forwardQueue.value = { sourceConvId, messageIds }),
    forwardTo: (conversationId: number): void =>
      void (forwardQueue.value &&= { ...forwardQueue.value, targetId: conversationId }),
    /** What this chat's composer has to forward */
    forwardQueueFor: (conversationId: number): ForwardQueue | null =>
      forwardQueue.value?.targetId === conversationId ? forwardQueue.value : null,
    clearForwardQueue: (): void => void (forwardQueue.value = null),

    pendingShareDraft,
    setPendingShareDraft: (text: string | null): void => void (pendingShareDraft.value = text),

    hasSharedFiles: (conversationId: number): boolean => sharedFilesByConversation.has(conversationId),
    shareFilesInto(conversationId: number, files: SharedFile[]): void {
      const waiting = sharedFilesByConversation.get(conversationId) ?? []
      sharedFilesByConversation.set(conversationId, [...waiting, ...files])
    },
    /** Answers them once. */
    takeSharedFiles(conversationId: number): SharedFile[] {
      const files = sharedFilesByConversation.get(conversationId) ?? []
      sharedFilesByConversation.delete(conversationId)
      return files
    },

    attachmentError,
    setAttachmentError: (error: AttachmentError): void => void (attachmentError.value = error),
    clearAttachmentError: (): void => void (attachmentError.value = null),

    clear,
  }
})
