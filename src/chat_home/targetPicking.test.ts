/*
 * Checks that the choice of recipients outlives the chat list page, for forwarded messages, shared
 * text and shared posts alike. `openPage` gives the three modes the same member names, so one test
 * body serves them all, with `begin` starting the kind in question. Sending is mocked, which
 * leaves the targets of the calls and the remaining state to compare.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useComposerStore } from '@/conversation/composer/composerStore'
import { resetUserData } from '@/core/userDataReset'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useMessagesStore } from '@/messages/messagesStore'
import { pendingPostShare } from '@/messages/pendingPostShare'
import { forwardMessages, quickPostText } from '@/messages/repository/messages'
import { pendingSharedText } from './shareIntake'
import { useTargetPicking } from './targetPicking'

vi.mock('@/messages/repository/messages', async (original) => ({
  ...(await original<object>()),
  forwardMessages: vi.fn(),
  quickPostText: vi.fn(),
}))

const [anna, ben] = [1, 2]

beforeEach(async () => {
  vi.clearAllMocks()
  // The pending text lives outside Pinia, so a fresh store alone would not clear it.
  await resetUserData()
  setActivePinia(createPinia())
  for (const id of [anna, ben]) useConversationsStore().applyRemoteConversation({ id, type: 'direct' })
})

/** As the chat list has it while it is on screen */
function openPage() {
  // Stopping this scope stands for leaving the page. The next `openPage` gets the same store,
  // since Pinia keeps one per id.
  const page = effectScope()
  const { forward, share, postShare } = page.run(() => useTargetPicking())!
  return {
    leave: () => page.stop(),
    messages: { ...forward, send: forward.sendForward, isOn: forward.forwardMode },
    text: { ...share, send: share.sendShare, isOn: share.isShareMode },
    post: { ...postShare, send: postShare.sendPostShare, isOn: postShare.isPostShareMode },
  }
}
const begin = {
  messages: () => useComposerStore().setForwardMessages(9, [5]),
  text: () => void (pendingSharedText.value = 'Hi'),
  post: () => void (pendingPostShare.value = { postId: 'pie', label: 'Pie' }),
}

it.each(['messages', 'text', 'post'] as const)(
  'sends %s once to each, though the page is left and opened again meanwhile',
  async (what) => {
    // Keeps the sending unfinished until `answer()` is called, so the page can be opened again in
    // the middle of it.
    let answer = () => {}
    const answered = new Promise<void>((resolve) => (answer = resolve))
    const sends = [
      vi.mocked(forwardMessages).mockImplementation(() => answered),
      vi.mocked(quickPostText).mockImplementation(() => answered as ReturnType<typeof quickPostText>),
      vi.spyOn(useMessagesStore(), 'sendPostShare').mockImplementation(() => answered.then(() => true)),
    ]
    // Collects the first argument of each call to the three mocks: a chat served twice would
    // appear twice.
    const targets = () => sends.flatMap(({ mock }) => mock.calls.map(([target]) => target))
    begin[what]()
    const before = openPage()
    // Ben is 2 and Anna is 1, so the expected `[2, 1]` shows the order of choosing and not that of
    // the ids.
    for (const id of [ben, anna]) before[what].toggleSelect(id)
    const sending = before[what].send()
    before.leave()

    const { selectedIds, isSending, isOn, send } = openPage()[what]
    expect([selectedIds.value, isSending.value, isOn.value]).toEqual([[ben, anna], true, true])
    // This second send has to return while the first is still waiting, because `answer()` comes
    // after it, and it must add no targets.
    await send()
    answer()
    await sending
    await nextTick()
    expect([targets(), selectedIds.value, isOn.value]).toEqual([[ben, anna], [], false])
  },
)

it.each(['messages', 'text', 'post'] as const)(
  'forgets for whom %s were when their user signs out',
  async (what) => {
    begin[what]()
    const { toggleSelect, selectedIds, isOn } = openPage()[what]
    toggleSelect(ben)
    // The page stays open here, so the refs taken before the reset must empty themselves.
    await resetUserData()
    await nextTick()
    expect([selectedIds.value, isOn.value]).toEqual([[], false])
  },
)
