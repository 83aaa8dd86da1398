/*
 * Mounts the composer of chat 1 in the document and works it as a user would, by typing,
 * submitting, pasting and moving the focus. What it emits is collected in order, and the composer
 * store is used directly for what other parts of the app would do, such as choosing a message to
 * edit. Store and waiting files outlive the component, so a test can unmount it, open it again and
 * see what was kept.
 */
import { createPinia, setActivePinia } from 'pinia'
import { createApp, h, nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as heic from '@/core/heic'
import { translator } from '@/core/i18n'
import { resetUserData } from '@/core/userDataReset'
import { sampleMessage } from '@/data/sampleRecords'
import { receive, sendError } from '@/messages/store/state'
import { useChatAttachments } from './attachments/useChatAttachments'
import { useComposerStore } from './composerStore'
import MessengerComposer from './MessengerComposer.vue'

const conversationId = 1
let emitted: unknown[][]
let unmount: () => void
let composer: ReturnType<typeof useComposerStore>

beforeEach(() => {
  translator.locale.value = 'en'
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  // The store has to come from this Pinia before the composer is mounted; a second open() in a
  // test then finds the same store.
  setActivePinia(createPinia())
  composer = useComposerStore()
  open()
})
afterEach(async () => {
  unmount()
  // After the unmount, so that no composer is there to react. It also empties the lists of waiting
  // files, which do not belong to a Pinia and would reach the next test.
  await resetUserData()
})

function open() {
  emitted = []
  // Writes down the name of the event and then its arguments, as in ['edit', 5, 'after', null].
  const take =
    (name: string) =>
    (...payload: unknown[]) =>
      emitted.push([name, ...payload])
  const app = createApp(() =>
    h(MessengerComposer, {
      conversationId,
      conversation: null,
      currentUserId: 'anna',
      threadRootId: 9,
      panelPlace: null,
      onSend: take('send'),
      onSendAttachments: take('files'),
      onEdit: take('edit'),
    }),
  )
  app.mount(document.body.appendChild(document.createElement('div')))
  unmount = () => {
    app.unmount()
    document.body.replaceChildren()
  }
}

const field = () => document.querySelector('textarea')!
async function type(text: string) {
  // Replaces the whole text, as setting the value adds nothing to what stood there. The event is
  // needed because a value set by script does not fire one.
  field().value = text
  field().dispatchEvent(new Event('input'))
  await nextTick()
}
const press = () => document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))

it('sends the trimmed text, and nothing but blanks only with messages to forward', async () => {
  await type('  \n')
  press()
  expect(emitted).toEqual([])
  await type(' hello ')
  press()
  // Message 30 of chat 3 is to go to chat 1. That alone makes the empty text worth sending, hence
  // the second entry below.
  composer.setForwardMessages(3, [30])
  composer.forwardTo(1)
  press()
  // The same object in both places is what makes isForwarding true, so the last press adds
  // nothing.
  composer.sentQueue = composer.forwardQueue
  press()
  expect(emitted).toEqual([
    ['send', 'hello', undefined, undefined],
    ['send', '', undefined, undefined],
  ])
  expect(composer.getDraft(conversationId)).toBe('')
})

it('keeps the draft while a message is edited, and both while the composer is away', async () => {
  await type('draft')
  composer.setEditTarget(conversationId, sampleMessage({ id: 5, content: 'before' }))
  await nextTick()
  await type('after')
  // Draft and changed text are kept apart in the store, so the new composer shows the edit first
  // and the draft once the edit is done.
  unmount()
  open()
  expect(field().value).toBe('after')
  press()
  await nextTick()
  expect(emitted).toEqual([['edit', 5, 'after', null]])
  expect(field().value).toBe('draft')
})

it('takes the preview off a message whose text stays as it is, for good', async () => {
  const linkPreview = { url: 'https://a.example', title: 'A', telegram: null }
  const message = sampleMessage({ id: 5, content: 'See https://a.example', linkPreview })
  composer.setEditTarget(conversationId, message)
  await nextTick()
  press()
  await nextTick()
  // Neither the text nor the preview was changed, so there is nothing to save.
  expect(emitted).toEqual([])
  composer.setEditTarget(conversationId, message)
  await nextTick()
  // Now the preview is gone while the text is the same, and that counts as a change.
  document.querySelector<HTMLElement>('.preview button')!.click()
  press()
  // The message as it is after that edit. Its text gets a new wording with the same address, and
  // the preview must not come back with it.
  composer.setEditTarget(conversationId, { ...message, linkPreview: null })
  await nextTick()
  await type('Read https://a.example')
  press()
  expect(emitted).toEqual([
    ['edit', 5, message.content, null],
    ['edit', 5, 'Read https://a.example', null],
  ])
})

it('goes on with the message that is chosen while another one is changed', async () => {
  const [one, other] = [5, 6].map((id) => sampleMessage({ id, conversationId, content: `text ${id}` }))
  receive(conversationId, [one!, other!])
  composer.setEditTarget(conversationId, one!)
  await nextTick()
  // The first edit is still open here. The field and the target both have to move to message 6, or
  // the text would be saved to message 5.
  composer.setEditTarget(conversationId, other!)
  await nextTick()
  await type('after')
  press()
  expect(emitted).toEqual([['edit', 6, 'after', null]])
})

it('sends once, with all that was typed, when photos take their time', async () => {
  const photo = new File(['photo'], 'a.heic')
  let convert = (_result: File) => {}
  // The promise hands out its resolve at once, so the test decides when the conversion ends.
  vi.spyOn(heic, 'convertHeicToJpeg').mockReturnValue(new Promise((resolve) => (convert = resolve)))
  useChatAttachments(conversationId).addFiles([photo])
  await type('Look')
  // The photo is not ready, so this press waits. The second one must not start another message,
  // and the text is the one that stands there at the end.
  press()
  await type('Look at this')
  press()
  convert(new File(['converted'], 'a.jpg', { type: 'image/jpeg' }))
  await vi.waitFor(() => expect(emitted).toHaveLength(1))
  expect(emitted).toEqual([
    [
      'files',
      [expect.objectContaining({ file: expect.objectContaining({ name: 'a.jpg' }) })],
      'Look at this',
    ],
  ])
})

it('leaves files and text in their chat when it is left before they are ready', async () => {
  // Gives the photo back as it is, but through a promise, so the composer is still waiting when it
  // is unmounted.
  vi.spyOn(heic, 'convertHeicToJpeg').mockImplementation(async (photo) => photo)
  const { addFiles, pendingFiles } = useChatAttachments(conversationId)
  addFiles([new File(['photo'], 'a.heic')])
  await type('Look')
  press()
  unmount()
  // Lets the waiting code run to its end; without it the empty list would prove nothing.
  await new Promise(setImmediate)
  expect(emitted).toEqual([])
  expect([pendingFiles.value.length, composer.getDraft(conversationId)]).toEqual([1, 'Look'])
})

// Each row has the types that the clipboard holds beside the file, and how many files should be
// waiting afterwards. Text or HTML alone does not stop the file, both together do.
it.each([
  ['a file, whose name comes along as text', ['text/plain'], 1],
  ['a picture from a page', ['text/html'], 1],
  ['the cells of a table as text, not as the picture of them', ['text/plain', 'text/html'], 0],
])('pastes %s', (_, types, files) => {
  const clipboardData = new DataTransfer()
  clipboardData.items.add(new File(['cat'], 'cat.pdf'))
  // Makes the item answer as a file and not as a folder.
  Object.assign(clipboardData.items[0]!, { webkitGetAsEntry: () => ({ isDirectory: false }) })
  for (const type of types) clipboardData.setData(type, 'cat')
  field().dispatchEvent(new ClipboardEvent('paste', { clipboardData }))
  expect(useChatAttachments(conversationId).pendingFiles.value).toHaveLength(files)
})

it('takes over a shared text only where it was shared to', async () => {
  await type('mine')
  unmount()
  // Set without naming a chat, while this one has a draft of its own: opening it must leave the
  // draft as it was.
  composer.setPendingShareDraft('shared')
  open()
  expect(field().value).toBe('mine')
  expect(composer.getDraft(conversationId)).toBe('mine')
})

it('says what is being answered, but not in the comments of that message', async () => {
  // Message 9 is the threadRootId that open() passes, so answering it needs no mention. Message 8
  // is another one and is shown, with the quoted part in place of its text.
  composer.setReplyTo(conversationId, sampleMessage({ id: 9, senderName: 'Ben', content: 'root' }))
  await nextTick()
  expect(document.body.textContent).not.toContain('root')
  composer.setReplyTo(
    conversationId,
    sampleMessage({ id: 8, senderId: 'ben', senderName: 'Ben', content: 'text' }),
    'part',
  )
  await nextTick()
  expect(document.body.textContent).toContain('Ben«part»')
})

it('says which files go with the message, at once and with the field', async () => {
  // Looked up before there are files: a screen reader announces a change inside a status region
  // that is already there, so the same element must get the text.
  const region = document.querySelector('[role=status]')!
  useChatAttachments(conversationId).addFiles([new File(['tea'], 'tea.pdf'), new File(['pie'], 'pie.pdf')])
  await nextTick()
  expect(region.textContent).toBe('Attachment: tea.pdf, pie.pdf')
  expect(document.getElementById(field().getAttribute('aria-describedby')!)!.contains(region)).toBe(true)
})

it('takes the keys when a failure is told late, unless somebody writes elsewhere by then', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  const search = document.body.appendChild(document.createElement('input'))
  async function failWhile(goOn: () => void) {
    // Back to null first, so that the same failure counts as a change the second time as well.
    sendError.value = null
    await nextTick()
    goOn()
    sendError.value = 'send_failed'
    await nextTick()
    await nextTick()
    return document.activeElement
  }
  // The focus stays in the search field while somebody is in it, and goes to the composer once
  // that field was left.
  expect(await failWhile(() => search.focus())).toBe(search)
  expect(await failWhile(() => search.blur())).toBe(field())
})
