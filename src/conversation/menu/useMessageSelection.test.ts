/*
 * Runs the selection composable in a mounted panel, beside the real message and composer stores,
 * and checks quoting, the passage between choosing text and choosing messages, forwarding and
 * deleting. The module that reads the browser's selection is mocked, so a test decides what counts
 * as marked. Each test opens its own panel, and the hook after it closes that panel through the
 * shared `close`.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { tempMessageIdBase } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { useComposerStore } from '../composer/composerStore'
import { conversationId, openPanel, showMessages } from '../testPanel'
import { markedMessageId, selectedText } from './selectedText'
import { useMessageSelection } from './useMessageSelection'

vi.mock('./selectedText')
const showNotice = vi.fn()
let close = async () => {}
afterEach(() => close())

async function open() {
  const panel = await openPanel(() => ({
    messages: useMessagesStore(),
    composer: useComposerStore(),
    ...useMessageSelection(conversationId, showNotice),
  }))
  close = panel.closePanel
  return panel
}

const content = '  The lake is still frozen. '

it.each([
  ['what is selected', ['lake'], 'lake'],
  ['what was selected when the tap on the button cleared it', ['lake', ''], 'lake'],
  ['the whole message when nothing was', [], 'The lake is still frozen.'],
  ['the whole message when only a blank was', [' '], 'The lake is still frozen.'],
])('quotes %s', async (_name, selections, quote) => {
  const { selectText, quoteSelectedText, isSelectingText, composer } = await open()
  const [message] = showMessages({ content })
  selectText(message!)
  // The listener for selectionchange is added by a watcher, which runs only after a tick; events
  // sent earlier would be missed.
  await nextTick()
  let selected = ''
  vi.mocked(selectedText).mockImplementation(() => selected)
  // The loop assigns to the outer `selected`, which the mock reads. With ['lake', ''] the first
  // event is remembered and the blank one is not, so the empty selection at the end falls back to
  // 'lake'.
  for (selected of selections) document.dispatchEvent(new Event('selectionchange'))
  await quoteSelectedText()
  expect([composer.getReplyTo(conversationId), composer.getReplyQuote(conversationId)]).toEqual([
    message,
    quote,
  ])
  expect(isSelectingText.value).toBe(false)
})

it('goes on with the words that the mouse has marked in another message, and ends with a plain click', async () => {
  const { selectText, toggleSelect, textMessageId } = await open()
  const [first, second] = showMessages({}, {})
  selectText(first!)
  vi.mocked(markedMessageId).mockReturnValueOnce(second!.id)
  // While text is being chosen, a toggle selects no message: if the marked words lie in the tapped
  // one, the choosing moves there, otherwise it ends.
  toggleSelect(second!)
  expect(textMessageId.value).toBe(second!.id)
  vi.mocked(markedMessageId).mockReturnValueOnce(null)
  toggleSelect(first!)
  expect(textMessageId.value).toBeNull()
})

it('counts no message that was deleted meanwhile, and forwards only what was sent', async () => {
  const { toggleSelect, selectedIds, forwardSelected, messages, composer } = await open()
  const [first, second, unsent, last] = showMessages(
    {},
    {},
    { id: tempMessageIdBase + 1, status: 'failed' },
    {},
  )
  // Tapped out of their order in the history, so that the expected ids show that the order of
  // choosing is kept.
  for (const message of [last, unsent, first, second]) toggleSelect(message!)
  await nextTick()
  messages.onRemoteMessageDeleted(conversationId, second!.id)
  await nextTick()
  expect([...selectedIds.value]).toEqual([last!.id, unsent!.id, first!.id])

  // The unsent message has a temporary id, which is filtered out here although it was counted as
  // selected.
  await forwardSelected()
  expect(composer.forwardQueue).toEqual({ sourceConvId: conversationId, messageIds: [last!.id, first!.id] })
  expect(selectedIds.value.size).toBe(0)
})

it('deletes all that can be deleted, and says that some could not', async () => {
  const { toggleSelect, deleteSelected, messages } = await open()
  showMessages({}, {}, {}).forEach(toggleSelect)
  const deleteMessage = vi
    .spyOn(messages, 'deleteMessage')
    .mockImplementation(async (_conversationId, id) => {
      // One of three fails: the other two are still asked for, and one notice covers the whole
      // batch.
      if (id === 1) throw new Error('offline')
    })
  await deleteSelected()
  expect(deleteMessage.mock.calls.map(([, id, scope]) => [id, scope])).toEqual([
    [1, 'for_me'],
    [2, 'for_me'],
    [3, 'for_me'],
  ])
  expect(showNotice).toHaveBeenCalledOnce()
})
