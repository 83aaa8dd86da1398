// Whoever taps twice on what goes with the first tap leaves alone what comes under the finger.
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, shallowRef, type VNode } from 'vue'
import MessengerReactions from './bubbles/MessengerReactions.vue'
import { keepTapsApart } from './core/ui/ownTaps'
import PendingFiles from './messages/attachments/PendingFiles.vue'
import PostComposer from './social/posts/PostComposer.vue'
import { draftFor } from './social/posts/postDrafts'
import ReactionChips from './social/posts/ReactionChips.vue'

beforeAll(keepTapsApart)
beforeEach(() => void dispatchEvent(new Event('pointercancel'))) // the tests follow each other faster than fingers

function tap(button: Element) {
  for (const type of ['pointerdown', 'click'])
    button.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1 }))
  return nextTick()
}

const file = new File([], 'IMG.JPG') // phones call them all alike
const reaction = { count: 1, me: true, self: true, userIds: [] }

it.each<[string, (ids: string[], take: () => void) => VNode]>([
  [
    'reaction to a post',
    (ids, onToggle) =>
      h(ReactionChips, { reactions: ids.map((emoji) => ({ emoji, ...reaction })), onToggle }),
  ],
  [
    'reaction to a message',
    (ids, onPick) =>
      h(MessengerReactions, { mode: 'chips', items: ids.map((emoji) => ({ emoji, ...reaction })), onPick }),
  ],
  [
    'picked picture',
    (ids, onRemove) => h(PendingFiles, { files: ids.map((previewUrl) => ({ file, previewUrl })), onRemove }),
  ],
])('two quick taps take back one %s', async (_, list) => {
  const ids = shallowRef(['1', '2', '3'])
  document.body.innerHTML = '<div></div>'
  createApp(() => list(ids.value, () => (ids.value = ids.value.slice(1)))).mount('div')
  for (let times = 0; times < 2; times++) await tap(document.querySelector('button')!)
  expect(ids.value).toEqual(['2', '3'])
})

it('two quick taps that take the poll off a post do not publish it', async () => {
  Object.assign(draftFor('own'), { text: 'Half a sent', hasPoll: true })
  const onSubmit = vi.fn()
  document.body.innerHTML = '<div></div>'
  createApp(PostComposer, { wall: 'own' }).mount('div')
  document.querySelector('form')!.addEventListener('submit', onSubmit)
  const publish = document.querySelector('[type=submit]')!
  await tap(document.querySelector('[aria-label="Remove poll"]')!)
  await tap(publish) // it has come under the finger
  expect(onSubmit).not.toHaveBeenCalled()
  dispatchEvent(new Event('pointercancel'))
  await tap(publish)
  expect(onSubmit).toHaveBeenCalledOnce()
})
