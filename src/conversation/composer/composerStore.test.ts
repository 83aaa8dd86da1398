/*
 * Tests the store that keeps what is being written in each chat. Drafts go through localStorage
 * and are read when a store is made, so a second start() stands for a restart of the app or for
 * another tab. The other state, such as replies, edits and shared files, is checked in memory,
 * together with what the messages store knows of deleted messages and with the reset between
 * users.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { beginUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { sampleMessage } from '@/data/sampleRecords'
import { useMessagesStore } from '@/messages/messagesStore'
import { receive } from '@/messages/store/state'
import { useComposerStore } from './composerStore'

/**
 * Has to match the key in the store, as the tests read and write the stored text themselves.
 */
const key = 'parlivo-composer-drafts-v1'
/**
 * The stores made before go on living with their own drafts, while all of them share one
 * localStorage.
 */
const start = () => {
  setActivePinia(createPinia())
  return useComposerStore()
}
beforeEach(() => {
  localStorage.clear()
  beginUserSession('anna')
})

it('keeps each draft as it was typed, also over a restart, until it is blank', () => {
  const store = start()
  store.setDraft(1, '  hello ')
  store.setDraft(2, 'other')
  expect([1, 2, 3].map(start().getDraft)).toEqual(['  hello ', 'other', ''])
  store.setDraft(1, ' \n')
  expect(start().getDraft(1)).toBe('')
  store.setDraft(2, '')
  // With the last draft the whole entry goes, and no empty object is left behind.
  expect(localStorage.getItem(key)).toBeNull()
})

// The last row has an id that is no number, a blank text and a text that is a number; each is
// dropped for itself.
it.each([['not JSON'], ['null'], ['7'], ['"text"'], ['{"x":"no number","3":"  ","4":5}']])(
  'starts without drafts when the device kept %s',
  (kept) => {
    localStorage.setItem(key, kept)
    expect(start().draftByConversation.size).toBe(0)
  },
)

it('leaves the drafts of another tab alone', () => {
  const [first, second] = [start(), start()]
  first.setDraft(1, 'first')
  // This store was made before the first one wrote, so it does not know draft 1. Both survive
  // because the stored drafts are read again before each write.
  second.setDraft(2, 'second')
  expect([1, 2].map(start().getDraft)).toEqual(['first', 'second'])
})

it('follows another window: what is sent there does not stand here to be sent again', () => {
  const [here, there] = [start(), start()]
  const write = (id: number, text: string) => {
    const oldValue = localStorage.getItem(key)
    there.setDraft(id, text)
    // A browser tells only the other windows of a change, and here both stores live in one, so the
    // event is sent by hand with the text from before and after.
    dispatchEvent(new StorageEvent('storage', { key, oldValue, newValue: localStorage.getItem(key) }))
  }
  here.setDraft(2, 'only here')
  write(1, 'hello')
  // Draft 2 is the same before and after the change, so the event does not touch it.
  expect([1, 2].map(here.getDraft)).toEqual(['hello', 'only here'])
  write(1, '')
  expect([1, 2].map(here.getDraft)).toEqual(['', 'only here'])
})

it('ends a reply when a message is edited, and drops a quote with its reply', () => {
  const store = start()
  const message = sampleMessage({ id: 5, content: 'text' })
  store.setReplyTo(1, message, ' part ')
  expect(store.getReplyQuote(1)).toBe('part')
  // A blank quote counts as none and also removes the earlier one.
  store.setReplyTo(1, message, '  ')
  expect([store.getReplyTo(1), store.getReplyQuote(1)]).toEqual([message, null])
  store.setEditTarget(1, message)
  expect([store.getReplyTo(1), store.getEditText(1)]).toEqual([null, 'text'])
})

// In the second row the deletion names id 0 and not the message, and message 7 must count as gone
// all the same.
it.each([
  ['message', 6, 6],
  ['history', 7, 0],
])('answers nothing of a deleted %s, also when the chat is read anew', async (_what, id, deletedId) => {
  const store = start()
  const message = sampleMessage({ id, conversationId: 1, content: 'secret' })
  receive(1, [message])
  store.setReplyTo(1, message, 'secret')
  const messages = useMessagesStore()
  messages.onRemoteMessageDeleted(1, deletedId)
  expect([store.getReplyTo(1), store.getReplyQuote(1)]).toEqual([null, null])
  // Gives the store's watcher its turn to drop the reply for good. After clearThread the list may
  // no longer know that the message was deleted, and the reply would return.
  await nextTick()
  messages.clearThread(1)
  expect([store.getReplyTo(1), store.getReplyQuote(1)]).toEqual([null, null])
})

it('hands shared files only to the chat that was chosen for them, once', () => {
  const store = start()
  const files = [{ path: '/a.jpg', name: 'a.jpg', mimeType: 'image/jpeg' }]
  store.shareFilesInto(1, files)
  // Asking for chat 2 gives nothing and leaves the files of chat 1 where they are; the second time
  // chat 1 has none either.
  expect([store.takeSharedFiles(2), store.takeSharedFiles(1), store.takeSharedFiles(1)]).toEqual([
    [],
    files,
    [],
  ])
})

it('has nothing left for the next user', async () => {
  const store = start()
  const message = sampleMessage({ id: 5 })
  store.setDraft(1, 'secret')
  store.setReplyTo(1, message, 'quote')
  store.setEditTarget(2, message)
  store.keepEdit(5, 'secret')
  store.setForwardMessages(1, [5])
  store.shareFilesInto(1, [{ path: '/a', name: 'a', mimeType: '' }])
  await resetUserData()
  // Editing message 5 again would bring up the text from keepEdit if the reset had left it; the
  // message's own content must stand there.
  store.setEditTarget(3, message)
  expect([store.getDraft(1), store.getReplyTo(1), store.getEditTarget(2)]).toEqual(['', null, null])
  expect([store.forwardQueue, store.takeSharedFiles(1), store.getEditText(3)]).toEqual([
    null,
    [],
    message.content,
  ])
})
