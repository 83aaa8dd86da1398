/*
 * Plays a translating browser against the patched renderer: before each update the visible texts
 * are swapped for `font` elements, and afterwards the page must read exactly like the new list.
 */
import { expect, it } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { createApp } from './pageTranslation'

function translate(text: Text): void {
  const translation = document.createElement('font')
  translation.textContent = text.data
  // With this order the record of the removal has no added nodes, and the translation is found as
  // its `previousSibling`.
  text.before(translation)
  text.remove()
}

const Words = ({ text }: { text: string }) => text

it('changes, adds, moves and removes texts that the browser has translated', async () => {
  const page = document.body.appendChild(document.createElement('div'))
  const texts = shallowRef(['1 old', '2 old'])
  createApp(() => texts.value.map((text) => h(Words, { key: text[0], text }))).mount(page)
  for (const next of ['1 new,2 old', '3 added,1 new,2 old', '2 old,3 added,1 new', '1 new']) {
    // Copied first, as `childNodes` is live and translating changes it.
    for (const node of [...page.childNodes]) if (node instanceof Text && node.data) translate(node)
    texts.value = next.split(',')
    await nextTick()
    expect(page.textContent).toBe(texts.value.join(''))
  }
})
