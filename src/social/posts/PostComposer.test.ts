/*
 * Mounts the composer and checks which `client_id` a post carries after a lost answer, and which
 * composer receives a letter typed outside a field. The first test collects the posts in a submit
 * handler that fails each time. The second depends on a replaced IntersectionObserver, through
 * which the test itself says what is in sight.
 */
import { createPinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { bringLettersHome } from '@/core/ui/focusReturn'
import type { SubmittedPost } from './postDrafts'
import PostComposer from './PostComposer.vue'

/** The browser says which of them can be seen. */
let tell: (entries: Pick<IntersectionObserverEntry, 'target' | 'isIntersecting'>[]) => void
beforeEach(() => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(listener: typeof tell) {
        // A later observer overwrites this, so `tell` reaches the one made last.
        tell = listener
      }
      observe() {}
      unobserve() {}
    },
  )
})

it('takes what is written in an emptied field for another post, though it begins like the last one', async () => {
  const sent: SubmittedPost[] = []
  const onSubmit = async (post: SubmittedPost) => {
    sent.push(post)
    throw new Error('the answer was lost')
  }
  document.body.innerHTML = '<div id="app"></div>'
  const app = createApp(() => h(PostComposer, { wall: 'user:anna', onSubmit }))
  app.use(createPinia()).mount('#app')
  const field = () => document.querySelector('textarea')
  async function write(text: string) {
    field()!.value = text
    field()!.dispatchEvent(new Event('input'))
    await nextTick()
  }
  async function publish() {
    const count = sent.length
    document.querySelector('form')!.dispatchEvent(new Event('submit'))
    await vi.waitFor(() => expect(sent).toHaveLength(count + 1))
    // The failed post has to stand in the field again before the test writes on; otherwise the
    // next text could arrive before the failure was dealt with.
    await vi.waitFor(() => expect(field()?.value).toBe(sent.at(-1)!.text))
  }
  document.querySelector<HTMLElement>('.invitation')!.click()
  await nextTick()
  await write('Good morning')
  await publish()
  await write('Good morning, all')
  await publish()
  // Emptying the field is what parts the posts. The next text begins with all of the last one, so
  // its wording alone would pass for a continuation.
  await write('')
  await write('Good morning, all: the party is at five')
  await publish()
  app.unmount()
  const ids = sent.map(({ client_id }) => client_id)
  // The ids differ from run to run, so each is replaced by the place where it first occurs. 0, 0,
  // 2 means that the second post kept the first one's id and the third got its own.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2])
})

it('has what is typed beside it while it is in sight, but for a post that is being edited there', async () => {
  document.body.innerHTML = '<div id="app"></div>'
  const isEditing = ref(false)
  const app = createApp(() => [h(PostComposer), isEditing.value ? h(PostComposer, { mode: 'edit' }) : null])
  app.use(createPinia()).mount('#app')
  bringLettersHome()
  // Gives the index of the composer that has the focus after a key press, or -1 when none has.
  // `seen` follows the order of the composers in the document.
  async function typed(...seen: boolean[]) {
    await nextTick()
    const composers = [...document.querySelectorAll('.composer')]
    tell(composers.map((target, index) => ({ target, isIntersecting: seen[index]! })))
    ;(document.activeElement as HTMLElement).blur()
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 's', bubbles: true }))
    await nextTick()
    return composers.findIndex((composer) => composer.contains(document.activeElement))
  }
  expect([await typed(false), await typed(true)]).toEqual([-1, 0])
  isEditing.value = true
  // The composer for editing is second, so it has index 1. It goes first while in sight; out of
  // sight, the ordinary one gets the letter, and with neither in sight the focus goes nowhere.
  expect([await typed(true, true), await typed(true, false), await typed(false, false)]).toEqual([1, 0, -1])
  isEditing.value = false
  expect(await typed(true)).toBe(0)
  app.unmount()
})
