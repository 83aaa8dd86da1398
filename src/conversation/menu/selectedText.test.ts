import { createApp, h } from 'vue'
import { afterEach, expect, it } from 'vitest'
import MessengerMessageTextBody from '@/bubbles/MessengerMessageTextBody.vue'
import { selectedText } from './selectedText'

afterEach(() => document.body.replaceChildren())

const long = 'https://a.example/one/two/three/four?and=five&or=six'
const body = `See ${long} or ${long}ty, then https://xn--d1acpjx3f.xn--p1ai/maps`

/** Selects these of the characters that are drawn. */
function select(drawn: string) {
  const texts = document.createTreeWalker(document.querySelector('p')!, NodeFilter.SHOW_TEXT)
  const places: [Node, number][] = []
  let all = ''
  while (texts.nextNode()) {
    const { data } = texts.currentNode as Text
    for (let index = 0; index < data.length; index += 1) places.push([texts.currentNode, index])
    all += data
  }
  const start = all.indexOf(drawn)
  const [lastNode, last] = places[start + drawn.length - 1]!
  document.getSelection()!.setBaseAndExtent(...places[start]!, lastNode, last + 1)
}

it.each([
  ['See', 'See'],
  ['https://a.example/one/tw…ur?and=five&or=six', long],
  ['/tw…ur?and=five&or=six or https://a.example/one/tw…?and=five&or=sixt', `${long} or ${long}ty`],
  ['a.example', 'a.example'],
  ['then https://яндекс.рф/maps', 'then https://xn--d1acpjx3f.xn--p1ai/maps'],
])('reads %j as %j', (drawn, written) => {
  const message = createApp(() => h(MessengerMessageTextBody, { body, 'data-message-text': '' }))
  message.mount(document.body.appendChild(document.createElement('div')))
  select(drawn)
  expect(document.getSelection()!.toString()).toBe(drawn)
  expect(selectedText()).toBe(written)
})
