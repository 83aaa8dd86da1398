/*
 * Fakes one loaded picture and two broken ones that share an address, then a return to the kept
 * page. The recorded writes to `src` must show both emptied before either gets its address back.
 */
import { expect, it, vi } from 'vitest'
import { wakeKeptPage } from './keptPage'

it('loads the pictures that were broken off, once all with the same address have let go of it', () => {
  wakeKeptPage()
  for (const name of ['there', 'lost', 'lost']) {
    const picture = document.body.appendChild(new Image())
    picture.src = `https://media.example/${name}`
    // Own properties hide the browser's getters, so no picture has to be loaded.
    Object.defineProperties(picture, {
      complete: { value: true },
      naturalWidth: { value: +(name === 'there') },
    })
  }
  const asked = vi.spyOn(HTMLImageElement.prototype, 'src', 'set')
  dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  const address = 'https://media.example/lost'
  expect(asked.mock.calls.flat()).toEqual(['', '', address, address])
})
