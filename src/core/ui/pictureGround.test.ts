/*
 * Fires `load` events by hand at pictures whose `decode` is a promise of the test's choice, then
 * moves fake time to see when `layGround` sets the background.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { layGround } from './pictureGround'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function load(src: string, decoded: Promise<void>, picture = new Image()) {
  Object.assign(picture, { src, decode: () => decoded, onload: layGround })
  picture.dispatchEvent(new Event('load'))
  return picture
}
const hasGround = (picture: HTMLImageElement) => picture.style.background !== ''
const aWhile = () => vi.advanceTimersByTimeAsync(5000)

it('lays the ground once the picture is decoded, or the browser refuses to say so', async () => {
  let finish = () => {}
  const photo = load('photo.jpg', new Promise((resolve) => (finish = resolve)))
  const drawing = load('drawing.svg', Promise.reject(new Error('not decoded')))
  await aWhile()
  expect([photo, drawing].map(hasGround)).toEqual([false, true])
  finish()
  // The pause grows with the time that decoding took, so all timers are run instead of a fixed
  // stretch.
  await vi.runAllTimersAsync()
  expect(hasGround(photo)).toBe(true)
})

it('gives the next picture in the same place no ground of the one before', async () => {
  const picture = load('first.jpg', Promise.resolve())
  load('second.jpg', new Promise(() => {}), picture)
  await aWhile()
  // The timer of the first picture has run by now, but finds another `src` and lays nothing.
  expect(hasGround(picture)).toBe(false)

  load('third.jpg', Promise.resolve(), picture)
  await aWhile()
  expect(hasGround(picture)).toBe(true)
  load('fourth.jpg', new Promise(() => {}), picture)
  // No time passes before this look: the old ground goes before `layGround` first waits.
  expect(hasGround(picture)).toBe(false)
})
