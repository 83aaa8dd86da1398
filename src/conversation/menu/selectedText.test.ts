/*
 * Draws real message bodies into the document, selects some of the characters as they appear on
 * the screen, and checks that `selectedText` gives them back as they were written. The body is
 * emptied before each test, because the helpers search the whole document. `show` has to come
 * before `select`, which finds its text among the nodes already drawn. The last test reads the
 * same selection twice, once as a single range and once split up by paragraph.
 */
import { createApp, h } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import MessengerMessageTextBody from '@/bubbles/MessengerMessageTextBody.vue'
import { selectedText } from './selectedText'

beforeEach(() => {
  document.body.replaceChildren()
  // `isSelectable` asks for this style, and a paragraph without it would be left out of what is
  // read.
  vi.spyOn(window, 'getComputedStyle').mockReturnValue({ webkitUserSelect: 'text' } as CSSStyleDeclaration)
})

const long = 'https://a.example/one/two/three/four?and=five&or=six'
/**
 * The second address differs from the first by its last two letters alone, and the third is drawn
 * in Cyrillic letters.
 */
const body = `See ${long} or ${long}ty, then https://xn--d1acpjx3f.xn--p1ai/maps`

function show(text: string) {
  const message = createApp(() => h(MessengerMessageTextBody, { body: text, 'data-message-id': 1 }))
  message.mount(document.body.appendChild(document.createElement('div')))
}

/** Selects these of the characters that are drawn. */
function select(drawn: string) {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  // For each drawn character, its text node and its offset there, so that an index in `all` leads
  // back to a place in the document.
  const places: [Node, number][] = []
  let all = ''
  while (texts.nextNode()) {
    const { data } = texts.currentNode as Text
    for (let index = 0; index < data.length; index += 1) places.push([texts.currentNode, index])
    all += data
  }
  // The first occurrence counts, so a text that appears twice selects the earlier one.
  const start = all.indexOf(drawn)
  const [lastNode, last] = places[start + drawn.length - 1]!
  // The end of a selection lies behind its last character, hence the 1.
  document.getSelection()!.setBaseAndExtent(...places[start]!, lastNode, last + 1)
}

// A drawn piece with the ellipsis is not found in its address, so the whole address is read, even
// when the selection starts or ends inside it. 'a.example' is found there and stays as it is.
it.each([
  ['See', 'See'],
  ['https://a.example/one/tw…ur?and=five&or=six', long],
  ['/tw…ur?and=five&or=six or https://a.example/one/tw…?and=five&or=sixt', `${long} or ${long}ty`],
  ['a.example', 'a.example'],
  ['then https://яндекс.рф/maps', 'then https://xn--d1acpjx3f.xn--p1ai/maps'],
])('reads %j as %j', (drawn, written) => {
  show(body)
  select(drawn)
  // Makes sure that the intended characters are selected before their reading is judged.
  expect(document.getSelection()!.toString()).toBe(drawn)
  expect(selectedText()).toBe(written)
})

it('reads several messages line by line, also where the browser holds a range for each', () => {
  for (const text of ['Two\nlines', long, 'and more']) show(text)
  // The text nodes are joined without a break between messages, so the words run together here.
  select('lineshttps://a.example/one/tw…ur?and=five&or=sixand')
  const read = `lines\n${long}\nand`
  expect(selectedText()).toBe(read)

  const whole = document.getSelection()!.getRangeAt(0)
  // Cuts the one range into one for each paragraph: the outer two keep the real start and end, and
  // the one between covers its paragraph whole.
  const ranges = [...document.querySelectorAll('p')].map((text) => {
    const range = whole.cloneRange()
    if (!text.contains(whole.startContainer)) range.setStart(text, 0)
    if (!text.contains(whole.endContainer)) range.setEnd(text, text.childNodes.length)
    return range
  })
  // `selectedText` uses no more of a selection than these two members.
  const selection = { rangeCount: ranges.length, getRangeAt: (index: number) => ranges[index] }
  vi.spyOn(document, 'getSelection').mockReturnValue(selection as Selection)
  expect(selectedText()).toBe(read)
})
