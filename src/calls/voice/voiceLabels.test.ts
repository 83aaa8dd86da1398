/*
 * Checks the voice label helpers against literal strings; the device cases first switch the shared
 * translator to English, because the expected labels are its translated texts.
 */
import { expect, it } from 'vitest'
import { translator } from '@/core/i18n'
import { audioOutputLabel, channelGlyph, inputDeviceLabel } from './voiceLabels'

it.each([
  ['evening tea', 'E'],
  ['Чай 🫖 на лавочке', '🫖'],
  ['crew 👩‍🚀 in orbit', '👩‍🚀'],
  ['❤️‍🔥', '❤️‍🔥'],
  ['  ', '♪'],
])('“%s” is shown as %s where there is no room for it', (name, glyph) => {
  expect(channelGlyph(name)).toBe(glyph)
})

it('names devices in the language of the user, and headsets as they call themselves', () => {
  translator.locale.value = 'en'
  expect(audioOutputLabel({ route: 'speaker', name: 'Big one' })).toBe('Speaker')
  // Trimmed and compared without regard to case, this name equals the translated label, so it is
  // not appended again.
  expect(audioOutputLabel({ route: 'bluetooth', name: 'BLUETOOTH ' })).toBe('Bluetooth')
  expect(audioOutputLabel({ route: 'headset', name: 'Buds' })).toBe('Wired headset · Buds')
  expect(inputDeviceLabel('Microphone 1', 0, 1)).toBe('Built-in microphone')
  expect(inputDeviceLabel('microphone', 1, 2)).toBe('Microphone 2')
  expect(inputDeviceLabel('Studio Microphone', 0, 1)).toBe('Studio Microphone')
})
