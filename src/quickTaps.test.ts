// Whoever taps twice on what goes with the first tap leaves alone what comes under the finger.
import { createPinia } from 'pinia'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, shallowRef, type VNode } from 'vue'
import MessengerMessageReplyPreview from './bubbles/MessengerMessageReplyPreview.vue'
import MessengerReactions from './bubbles/MessengerReactions.vue'
import InfoQuickActions from './conversation_extras/info/InfoQuickActions.vue'
import { keepTapsApart } from './core/ui/ownTaps'
import type { ReplyPreview } from './data/messageDisplay'
import type { PeerProfile } from './data/types'
import PendingFiles from './messages/attachments/PendingFiles.vue'
import { addPollOption } from './messages/pollForm'
import PostComposer from './social/posts/PostComposer.vue'
import { draftFor } from './social/posts/postDrafts'
import ReactionChips from './social/posts/ReactionChips.vue'

beforeAll(keepTapsApart)
beforeEach(() => void dispatchEvent(new Event('pointercancel'))) // the tests follow each other faster than fingers

/** Each on what is there by then. They are made at once: on a busy machine they would not be quick. */
async function tapTwice(find: () => Element | null) {
  // Both clicks say that they are the first of their series (detail 1), so nothing can tell the
  // second one from a new tap by that count.
  const events = ['pointerdown', 'click', 'pointerdown', 'click'].map(
    (type) => new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1 }),
  )
  for (const event of events) {
    find()!.dispatchEvent(event)
    // Vue renders a change only after the running code. Without this wait the second tap would
    // still find the button of the first.
    await nextTick()
  }
  return events
}

/**
 * The three picked pictures share this one file and differ only in their preview address.
 */
const file = new File([], 'IMG.JPG') // phones call them all alike
const reaction = { count: 1, me: true, self: true, userIds: [] }

it.each<[string, string[], (ids: string[], take: () => void) => VNode]>([
  [
    'a reaction to a post',
    ['2', '3'],
    (ids, onToggle) =>
      h(ReactionChips, { reactions: ids.map((emoji) => ({ emoji, ...reaction })), onToggle }),
  ],
  [
    'a reaction to a message',
    ['2', '3'],
    (ids, onPick) =>
      h(MessengerReactions, { mode: 'chips', items: ids.map((emoji) => ({ emoji, ...reaction })), onPick }),
  ],
  [
    'a picked picture, which can be picked again,',
    ['3'],
    (ids, onRemove) => h(PendingFiles, { files: ids.map((previewUrl) => ({ file, previewUrl })), onRemove }),
  ],
])('two quick taps on %s leave %j', async (_, left, list) => {
  // Each tap that counts takes the first one away, whichever was reported: after one tap 2 and 3
  // are left, after two only 3.
  const ids = shallowRef(['1', '2', '3'])
  document.body.innerHTML = '<div></div>'
  createApp(() => list(ids.value, () => (ids.value = ids.value.slice(1)))).mount('div')
  await tapTwice(() => document.querySelector('button'))
  expect(ids.value).toEqual(left)
})

function writePost(wall: string) {
  document.body.innerHTML = '<div></div>'
  createApp(PostComposer, { wall }).mount('div')
}

it('two quick taps that take the poll off a post do not publish it', async () => {
  // The draft of a wall is shared with the composer: it is filled before the composer is mounted
  // and read again after the taps.
  Object.assign(draftFor('own'), { text: 'Half a sent', hasPoll: true })
  const onSubmit = vi.fn()
  writePost('own')
  document.querySelector('form')!.addEventListener('submit', onSubmit)
  const find = (selector: string) => document.querySelector(selector)
  // Once the poll is gone, so is its button, and the second tap falls on the one that publishes.
  await tapTwice(() => find('[aria-label="Remove poll"]') ?? find('[type=submit]'))
  expect(draftFor('own').hasPoll).toBe(false)
  expect(onSubmit).not.toHaveBeenCalled()
})

it('two quick taps that take away an answer leave the poll, though its cross comes under the finger', async () => {
  const draft = draftFor('group')
  draft.hasPoll = true
  // Makes one answer more than the two that must be left at the end.
  addPollOption(draft.poll)
  writePost('group')
  const cross = document.querySelector('[aria-label^="Remove:"]')!
  // The cross is kept as an element, not looked up again: as soon as its answer is removed it is
  // out of the page, and the finger is over the cross of the whole poll.
  await tapTwice(() => (cross.isConnected ? cross : document.querySelector('[aria-label="Remove poll"]')))
  expect(draft).toMatchObject({ hasPoll: true, poll: { options: { length: 2 } } })
})

it('two quick taps on "Add friend" do not call a friend whose number takes its place', async () => {
  const isFriend = shallowRef(false)
  const shown = () => ({
    peer: { phone: isFriend.value ? '+375291234567' : '' } as PeerProfile,
    muteTarget: null,
    friendState: isFriend.value ? ('friend' as const) : ('none' as const),
    isRequesting: false,
    isOpeningChat: false,
    hasBlockedViewer: false,
    // Friendship and number come in one step, so the last action turns from the button into the
    // link to the number.
    onAddFriend: () => (isFriend.value = true),
  })
  document.body.innerHTML = '<div></div>'
  createApp(() => h(InfoQuickActions, shown()))
    .use(createPinia())
    .mount('div')
  const taps = await tapTwice(() => document.querySelector('.action:last-child'))
  // The link must really have come, or the cancelled click below would prove nothing.
  expect(document.querySelector('[href^="tel:"]')).not.toBeNull()
  // The last of the four events is the second click. A link dials through the default action of
  // its click, so a cancelled one calls nobody.
  expect(taps.at(-1)!.defaultPrevented).toBe(true)
})

it('two quick taps on a quote open nothing of the message that comes under the finger', async () => {
  const preview = { replyToId: 1, senderName: 'Ben', content: 'Hi', type: 'text' } as ReplyPreview
  const onClick = vi.fn()
  // The photo lies outside the element that the app is mounted on, so it is there from the start
  // and outlasts every redraw.
  document.body.innerHTML = '<div></div><a></a>'
  const photo = document.querySelector('a')!
  photo.addEventListener('click', onClick)
  createApp(() => h(MessengerMessageReplyPreview, { preview, onClick })).mount('div')
  await tapTwice(() => (onClick.mock.calls.length ? photo : document.querySelector('.reply')))
  // Quote and photo share one spy: the tap on the quote must reach it, the one on the photo must
  // not.
  expect(onClick).toHaveBeenCalledOnce()
})
