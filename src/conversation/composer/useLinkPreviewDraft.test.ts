/*
 * Runs the link preview draft against a faked service and a faked clock. Text goes in through a
 * ref, as from the composer; what comes out is read as the visible preview and as what would be
 * sent. Answers are queued before the typing that asks for them, or held back to arrive too late.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { fakeService, held, type Asked, type Reply } from '@/core/session/fakeService'
import { useLinkPreviewDraft } from './useLinkPreviewDraft'

const [a, b] = ['https://a.example/x', 'https://b.example']
const page = (url: string, title = `Page ${url}`): Reply => ({ status: 200, body: { url, title } })
let asked: Asked[]
let answers: Reply[]

beforeEach(() => {
  vi.useFakeTimers()
  answers = []
  // Each request takes the next queued answer, so their order must follow the order of the
  // lookups.
  asked = fakeService(() => answers.shift() ?? null)
})
afterEach(() => vi.useRealTimers())

function write(first = '') {
  const text = ref(first)
  // The draft clears its timer with onScopeDispose and so needs a scope around it.
  const draft = effectScope().run(() => useLinkPreviewDraft(() => text.value))!
  // The tick lets the watcher see the text. By default the clock then passes the 600 ms pause and
  // the lookup runs; with 300 the timer is still pending, with 0 it has just been set.
  const type = async (next: string, ms = 700) => {
    text.value = next
    await nextTick()
    await vi.advanceTimersByTimeAsync(ms)
  }
  return { ...draft, type }
}

it('looks a page up once the typing rests, and again only for another address', async () => {
  answers = [page(a), page(b)]
  const draft = write()
  await draft.type(`see ${a}`, 300)
  await draft.type(`see ${a} "now"`)
  await draft.type(`see ${a}" or later`)
  expect(asked).toHaveLength(1)
  expect(draft.resolveForSend()).toMatchObject({ url: a, title: `Page ${a}` })
  // A dismissal outlasts further typing around the same address; another address lifts it.
  draft.dismiss()
  await draft.type(`look at ${a}`)
  expect(draft.resolveForSend()).toBeNull()
  await draft.type(`look at ${b}`)
  expect([draft.visible.value, draft.preview.value?.url]).toEqual([true, b])
  await draft.type('look')
  expect(draft.visible.value).toBe(false)
})

it('leaves it to the service when nothing was found, and says nothing of a text without a link', async () => {
  answers = [page(a, '')]
  const draft = write()
  // Undefined, not null: null would mean that the preview was taken away on purpose.
  expect(draft.resolveForSend()).toBeUndefined()
  await draft.type(a)
  expect(draft.visible.value).toBe(false)
  expect(draft.resolveForSend()).toEqual({ url: a, telegram: null })
})

it('drops the answer for an address that is gone', async () => {
  const late = held<Reply>()
  fakeService(({ call }) => (call ? late.promise : null))
  const draft = write(a)
  await vi.advanceTimersByTimeAsync(700)
  // Clears the awaited address, by which the late answer is then recognised as unwanted.
  await draft.type('no link')
  late.give(page(a))
  await vi.advanceTimersByTimeAsync(10)
  expect(draft.preview.value).toBeNull()
})

it('sends the page that the text leads to, not one that was looked up on the way', async () => {
  const late = held<Reply>()
  // The service names another address for the page, yet the one that was written must be kept.
  answers = [{ status: 200, body: { url: `${a}/#canonical`, title: 'A' } }]
  const draft = write()
  await draft.type(a)
  expect(draft.resolveForSend()).toMatchObject({ url: a, title: 'A' })
  // The preview for the shorter address is still held, but no longer matches the text, so only the
  // bare address goes out.
  await draft.type(`${a}yz`, 0)
  expect(draft.resolveForSend()).toEqual({ url: `${a}yz`, telegram: null })

  fakeService(() => late.promise)
  await draft.type(b)
  // Back at the page that is still shown: loading ends without a new request, and the answer for
  // the other address is dropped.
  await draft.type(a)
  late.give(page(b))
  await vi.advanceTimersByTimeAsync(10)
  expect([draft.resolveForSend()?.title, draft.isLoading.value]).toEqual(['A', false])
})

it.each([
  ['without its link', 'plain', null],
  ['with the same one', `again ${a}`, { url: a, title: 'A', telegram: null }],
  ['with another one', `now ${b}`, { url: b, telegram: null }],
])('gives an edited text %s the right preview', async (_, edited, expected) => {
  const draft = write(a)
  // Stops the timer that the first text has set and takes this preview as the known one, so no
  // lookup runs.
  draft.prefill({ url: a, title: 'A', telegram: null })
  await draft.type(edited, 0)
  expect(draft.resolveForEdit(edited)).toEqual(expected)
})
