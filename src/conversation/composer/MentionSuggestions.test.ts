/*
 * Mounts the suggestions with three people and hands them keys through takeKey, one after the
 * other. Each row names the keys and what comes of them: the person picked, "nobody" when the list
 * closes, undefined when the key is not taken.
 */
import { createPinia } from 'pinia'
import { createApp, h, nextTick, ref } from 'vue'
import { expect, it } from 'vitest'
import MentionSuggestions from './MentionSuggestions.vue'

it.each([
  [['Enter'], 'ben'],
  [['ArrowDown', 'Tab'], 'eve'],
  [['ArrowUp', 'Enter'], 'ida'],
  [['ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter'], 'ben'],
  [['Escape'], 'nobody'],
  [['a'], undefined],
])('answers the keys %j: %s', async (keys, expected) => {
  const list = ref<InstanceType<typeof MentionSuggestions>>()
  const people = ['ben', 'eve', 'ida'].map((userId) => ({
    userId,
    label: userId,
    name: userId,
    nickname: null,
  }))
  let picked: string | undefined
  const app = createApp(() =>
    h(MentionSuggestions, {
      ref: list,
      people,
      onPick: ({ userId }) => (picked = userId),
      onClose: () => (picked = 'nobody'),
    }),
  )
  const place = document.body.appendChild(document.createElement('div'))
  app.use(createPinia()).mount(place)
  for (const key of keys) {
    // Ahead of each key, chosenId must lead to an element in the document that is marked as
    // selected.
    const told = document.getElementById(list.value!.chosenId)
    expect(told?.ariaSelected ?? told?.getAttribute('aria-selected')).toBe('true')
    expect(list.value!.takeKey(new KeyboardEvent('keydown', { key }))).toBe(expected !== undefined)
    await nextTick()
  }
  expect(picked).toBe(expected)
  app.unmount()
})
