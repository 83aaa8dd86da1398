/*
 * Checks the speech bubble in two halves: how text is cut into segments and typed out under a fake
 * clock, and how the component draws finished segments with a highlighted name and buttons.
 */
import { createApp, h, nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import MascotBubble from './MascotBubble.vue'
import { tokenize, useTypingBubble } from './useTypingBubble'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

// Emoji names are matched in any case and given in lower case. Unknown names and times such as
// 10:30:15 stay inside one piece of text, and an empty text has no segments.
it.each([
  [
    'Who is it? :eyes:',
    [
      { type: 'text', value: 'Who is it? ' },
      { type: 'emoji', key: 'eyes' },
    ],
  ],
  [
    ':EYES:!',
    [
      { type: 'emoji', key: 'eyes' },
      { type: 'text', value: '!' },
    ],
  ],
  ['at 10:30:15 :nobody: here', [{ type: 'text', value: 'at 10:30:15 :nobody: here' }]],
  ['', []],
])('"%s" consists of %j', (text, segments) => {
  expect(tokenize(text)).toEqual(segments)
})

it('types letter by letter, and only the newest text', async () => {
  const { segments, isTyping, startTyping } = useTypingBubble()
  startTyping('An earlier text')
  await vi.advanceTimersByTimeAsync(200)
  startTyping('Hello :eyes:')
  await vi.advanceTimersByTimeAsync(150)
  expect(isTyping.value).toBe(true)
  const typed = segments.value[0] as { value: string }
  // Asked this way round because any part of the word will do; a leftover of the earlier text
  // would fail.
  expect('Hello').toContain(typed.value)
  await vi.advanceTimersByTimeAsync(1000)
  expect(isTyping.value).toBe(false)
  expect(segments.value).toEqual([
    { type: 'text', value: 'Hello ' },
    { type: 'emoji', key: 'eyes' },
  ])
})

it('makes names stand out, shows foreign markup as text, and offers choices', async () => {
  const action = vi.fn()
  const segments = [{ type: 'text' as const, value: 'Hi <b>you</b>, R&D <i>team</i> of R&D' }]
  const props = { segments, highlight: 'R&D', choices: [{ text: 'Forgot it', action }] }
  const app = createApp(() => h(MascotBubble, props))
  app.mount(document.body)
  await nextTick()
  expect(document.querySelector('p')!.textContent.trim()).toBe('Hi you, R&D <i>team</i> of R&D')
  // The name occurs twice, but only its first occurrence is bold; `<b>` is honoured while `<i>`
  // stays literal.
  expect([...document.querySelectorAll('b')].map((bold) => bold.textContent)).toEqual(['you', 'R&D'])
  document.querySelector('button')!.click()
  expect(document.querySelector('button')!.textContent.trim()).toBe('1. Forgot it')
  expect(action).toHaveBeenCalledOnce()
  app.unmount()
})
