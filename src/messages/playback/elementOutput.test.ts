/*
 * Checks that the speed handed to `start` holds for the very first source, given that a new `src`
 * sets `playbackRate` back to `defaultPlaybackRate`.
 */
import { expect, it } from 'vitest'
import { elementOutput } from './elementOutput'

it('the first note of a page, too, plays at the chosen speed', async () => {
  const element = document.createElement('audio')
  // happy-dom leaves out what browsers do with a new source.
  Object.defineProperty(element, 'src', { set: () => (element.playbackRate = element.defaultPlaybackRate) })
  const output = elementOutput(element, { changed() {}, moved() {}, ended() {} })
  await output.start({ address: 'blob:note', mimeType: 'audio/webm', senderName: 'Ben' }, 2)
  expect(element.playbackRate).toBe(2)
})
