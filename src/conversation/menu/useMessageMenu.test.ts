/*
 * Runs the menu with the real stores inside an opened panel, and replaces the keyboard so that a
 * test can raise and lower it. A test puts messages into the store, opens the menu for one of
 * them, and calls `act` or `confirmDeletion` as the menu and the dialog would. Results are read
 * from the computed `menu` and `deletion`, and from the composer and the selection. What depends
 * on a watcher shows only after `nextTick`, while computed state can be read at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { hideKeyboard } from '@/core/keyboard/keyboard'
import { tempMessageIdBase } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { addLocalCopy, settleSend } from '@/messages/store/state'
import { sampleMessage } from '@/data/sampleRecords'
import { useComposerStore } from '../composer/composerStore'
import { conversationId, openPanel, showMessages } from '../testPanel'
import { useMessageMenu } from './useMessageMenu'
import { useMessageSelection } from './useMessageSelection'

/**
 * `vi.mock` is moved above the imports, so what its factory uses must be hoisted too. `ref` is not
 * imported by then, so a plain object holds the place until `beforeEach` puts a real ref in it.
 */
const keyboard = vi.hoisted(() => ({ shown: { value: false } }))
vi.mock('@/core/keyboard/keyboard', () => ({
  // Reads `shown` when it is called, and so gets the ref of the current test.
  useKeyboardVisible: () => keyboard.shown,
  onKeyboardDismissed: () => {},
  hideKeyboard: vi.fn(),
}))

const showNotice = vi.fn()
async function open() {
  const panel = await openPanel(() => {
    const selection = useMessageSelection(conversationId, showNotice)
    const surroundings = { selection, showNotice, togglePin: vi.fn(), retry: vi.fn() }
    return { selection, messages: useMessagesStore(), ...useMessageMenu(conversationId, surroundings) }
  })
  // Kept outside, so that `afterEach` closes the panel even when an expectation fails.
  close = panel.closePanel
  return panel
}
let close = async () => {}

beforeEach(() => {
  keyboard.shown = ref(false)
  // A failed deletion is logged, which would clutter the output of the test that provokes one.
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => close())

it('deletes the message that a text has become while its sender was being asked', async () => {
  const { openMenu, act, deletion, confirmDeletion, messages } = await open()
  // A text still on its way: it has a temporary id, and `clientMessageId` is what links it to the
  // message it becomes.
  const copy = sampleMessage({
    id: tempMessageIdBase + 1,
    conversationId,
    clientMessageId: 'one',
    status: 'sending',
  })
  addLocalCopy(copy)
  openMenu(copy, 0, 0)
  act('delete')
  // Nobody else has a pending message, so it can be deleted for its sender alone.
  expect(deletion.value).toMatchObject({ open: true, canDeleteForEveryone: false })

  // The temporary id is gone from now on. `heldMessage` finds the message by its `clientMessageId`
  // instead, and the open question now concerns number 7.
  settleSend(conversationId, copy.id, { ...copy, id: 7, status: 'sent' })
  expect(deletion.value).toMatchObject({ open: true, canDeleteForEveryone: true })
  const deleteMessage = vi.spyOn(messages, 'deleteMessage').mockResolvedValue()
  await confirmDeletion('for_everyone')
  expect(deleteMessage).toHaveBeenCalledExactlyOnceWith(conversationId, 7, 'for_everyone')
  // The question still fades, with the words that were confirmed.
  expect(deletion.value).toMatchObject({ open: false, canDeleteForEveryone: true })
})

it('asks again when a deletion fails, and deletes once however often it is confirmed', async () => {
  const { openMenu, act, deletion, confirmDeletion, messages } = await open()
  const [message] = showMessages({})
  openMenu(message!, 0, 0)
  act('delete')
  const deleteMessage = vi.spyOn(messages, 'deleteMessage').mockRejectedValue(new Error('offline'))
  // The second call comes while the first still waits. It finds its id in `deletingId` and returns
  // without asking the store.
  const tries = [confirmDeletion('for_me'), confirmDeletion('for_me')]
  // Set before the first await, so it can be seen without waiting.
  expect(deletion.value.deleting).toBe(true)
  await Promise.all(tries)
  // The target is kept after a failure, so the question stays open, can be confirmed again and
  // shows some text about the problem.
  expect(deletion.value).toMatchObject({ open: true, deleting: false, problem: expect.stringMatching(/./) })
  expect(deleteMessage).toHaveBeenCalledOnce()
})

it('closes when its message is deleted or selected, and does not open while text is selected', async () => {
  const { openMenu, menu, messages, selection } = await open()
  const [first, second] = showMessages({}, {})
  openMenu(first!, 10, 20)
  expect(menu.value).toMatchObject({ open: true, menu: { x: 10, y: 20 }, message: first })
  // No tick is needed here: the menu is open only as long as its message can be found, and that is
  // computed.
  messages.onRemoteMessageDeleted(conversationId, first!.id)
  expect(menu.value.open).toBe(false)

  openMenu(second!, 10, 20)
  selection.selectText(second!)
  // Selecting text closes the menu through a watcher, which runs with the next tick.
  await nextTick()
  expect(menu.value.open).toBe(false)
  // This tap only ends the selection of text. It takes another one to open the menu.
  openMenu(second!, 10, 20)
  expect([menu.value.open, selection.isSelectingText.value]).toEqual([false, false])
})

it('answers a message instead of changing another one, whose new text waits until it is edited again', async () => {
  const { reply, openMenu, act } = await open()
  const composer = useComposerStore()
  const [edited, answered] = showMessages({ content: 'old' }, {})
  const edit = () => (openMenu(edited!, 0, 0), act('edit'))
  edit()
  composer.setEditText(conversationId, 'half of the new')
  // Ends the editing, as only one of the two can be under way, but the half-written text is kept
  // for its message.
  reply(answered!)
  expect([composer.getEditTarget(conversationId), composer.getReplyTo(conversationId)]).toEqual([
    null,
    answered,
  ])
  edit()
  expect(composer.getEditText(conversationId)).toBe('half of the new')
})

it.each(['reply', 'edit'] as const)(
  'ends the choosing of messages for what is written next: %s',
  async (action) => {
    const { openMenu, act, selection } = await open()
    const composer = useComposerStore()
    const [chosen, written] = showMessages({}, {})
    selection.toggleSelect(chosen!)
    openMenu(written!, 0, 0)
    act(action)
    // `act` does not wait for its effect, and `write` lets a tick pass after it has cleared the
    // selection.
    await nextTick()
    expect(selection.hasSelection.value).toBe(false)
    const { getReplyTo, getEditTarget } = composer
    expect((action === 'reply' ? getReplyTo : getEditTarget)(conversationId)).toEqual(written)
  },
)

// The last number is how often the keyboard gets hidden. When it was down, that is twice: once on
// opening, and once more when it comes up beside the menu.
it.each([
  ['keeps the keyboard that is up', true, 0],
  ['keeps the keyboard away that was down', false, 2],
])('%s', async (_name, shown, hidden) => {
  // The mock is shared by the whole file, and the deletions above have called it too.
  vi.mocked(hideKeyboard).mockClear()
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList) // no mouse
  keyboard.shown.value = shown
  const { openMenu, menu } = await open()
  openMenu(showMessages({})[0]!, 0, 0)
  // Turns the keyboard the other way while the menu is open. Going down must not close the menu,
  // and coming up must be answered.
  keyboard.shown.value = !shown
  await nextTick()
  expect(menu.value.open).toBe(true)
  expect(hideKeyboard).toHaveBeenCalledTimes(hidden)
})
