/*
 * Sends made-up presses and clicks through the listeners of `keepTapsApart` and records which
 * clicks still reach a listener on the document. Those listeners capture on the window, so they
 * run first and can hold an event back. `tap` moves a clock of the test's own and sends a press
 * and a click through `send`.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { keepTapsApart } from './ownTaps'

const taken = vi.fn()
let clock = 0
beforeAll(() => {
  keepTapsApart()
  document.addEventListener('click', ({ target }) => taken((target as Element).id))
})
beforeEach(() => {
  // The last tap is remembered from test to test; ten seconds put it far outside the 400 ms.
  clock += 10_000
  taken.mockClear()
  document.body.innerHTML = `
    <button id="plain"></button><button id="other"></button>
    <div data-own-tap><button id="yes"></button><button id="no"></button></div>
    <button id="story" data-own-tap="1"></button>
    <div data-own-tap><div id="picture"></div><div id="wave" role="slider"></div></div>`
})

function send(type: string, id: string, { x = 100, detail = 0 } = {}) {
  const event = new MouseEvent(type, { bubbles: true, cancelable: true, clientX: x, clientY: 100, detail })
  // An own property hides the event's read-only time, so that `clock` alone decides what is quick.
  Object.defineProperty(event, 'timeStamp', { value: clock })
  document.getElementById(id)!.dispatchEvent(event)
}

/**
 * Without `detail` it is a key: no press, and a click that is let through. The default 200 ms is
 * quick; 500 is not, and x = 130 lies 30 px away, beyond the 24.
 */
function tap(id: string, { after = 200, x = 100, detail = 1 } = {}) {
  clock += after
  if (detail) send('pointerdown', id, { x })
  send('click', id, { x, detail })
}

it.each([
  ['a question that has just opened', 'plain', 'yes', {}, false],
  ['what lies below a question that has just closed', 'no', 'plain', {}, false],
  ['the next button at the same place', 'plain', 'other', {}, true],
  ['the same question', 'no', 'yes', {}, true],
  ['the question, by somebody who has read it', 'plain', 'yes', { after: 500 }, true],
  ['a question that opened elsewhere', 'plain', 'yes', { x: 130 }, true],
  ['the question, by a key', 'plain', 'yes', { detail: 0 }, true],
])('a second tap on %s', (_, first, second, how, counts) => {
  tap(first)
  tap(second, how)
  expect(taken.mock.calls.flat()).toEqual(counts ? [first, second] : [first])
})

it.each([
  ['soon reaches what is there now', 'plain', 3],
  ['never reaches what has an owner', 'story', 0],
])('a finger that has closed something and goes on tapping %s', (_, id, times) => {
  tap('no')
  // On `plain` the time runs from the last tap that counted: 200 ms is stray, 400 is not, so three
  // of four count. On `story` it runs from the tap just before, which is 200 ms ago in each round.
  for (let round = 0; round < 4; round++) tap(id)
  expect(taken).toHaveBeenCalledTimes(1 + times)
})

it('a second tap on a button is not for what it has come to stand for', () => {
  tap('story')
  document.getElementById('story')!.dataset.ownTap = '2'
  tap('story')
  tap('story') // of an impatient finger
  expect(taken).toHaveBeenCalledTimes(1)
  tap('story', { after: 500 })
  expect(taken).toHaveBeenCalledTimes(2)
})

it('a tap is over when something has closed under it, and has no click', () => {
  send('pointerdown', 'yes')
  tap('plain')
  expect(taken).not.toHaveBeenCalled()
})

it('a finger that has scrolled taps as the first one', () => {
  send('pointerdown', 'yes')
  // The cancel forgets the press; without it the tap on `plain` would be stray, as in the test
  // above.
  send('pointercancel', 'yes')
  tap('plain')
  expect(taken).toHaveBeenCalledOnce()
})

it('a tap counts though its button comes to stand for something else under the finger', () => {
  send('pointerdown', 'story')
  document.getElementById('story')!.dataset.ownTap = '2'
  // For a click on the same element only the verdict on its press matters, not the new subject.
  send('click', 'story', { detail: 1 })
  expect(taken).toHaveBeenCalledOnce()
})

it.each([
  ['swipe at once what its tap has opened', 'picture', 1],
  ['not play at once what has come under it', 'wave', 0],
])('a finger may %s, and a second tap is for neither', (_, id, times) => {
  const begun = vi.fn()
  document.getElementById(id)!.addEventListener('pointerdown', begun)
  tap('plain')
  tap(id)
  // A stray press is stopped only inside a button or a slider; the stray click is stopped in both
  // cases.
  expect(begun).toHaveBeenCalledTimes(times)
  expect(taken.mock.calls.flat()).toEqual(['plain'])
})
