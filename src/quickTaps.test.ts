// Whoever taps twice on what goes with the first tap leaves alone what comes under the finger.
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { createApp, h, nextTick, shallowRef, type VNode } from 'vue'
import MessengerReactions from './bubbles/MessengerReactions.vue'
import { keepTapsApart } from './core/ui/ownTaps'
import PendingFiles from './messages/attachments/PendingFiles.vue'
import ReactionChips from './social/posts/ReactionChips.vue'

beforeAll(keepTapsApart)
beforeEach(() => void dispatchEvent(new Event('pointercancel'))) // the tests follow each other faster than fingers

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
  for (const type of ['pointerdown', 'click', 'pointerdown', 'click']) {
    document.querySelector('button')!.dispatchEvent(new MouseEvent(type, { bubbles: true, detail: 1 }))
    await nextTick()
  }
  expect(ids.value).toEqual(['2', '3'])
})
