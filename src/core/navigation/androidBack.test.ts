/*
 * Replaces the platform's Back button with a set of listeners, so that a press can be sent by
 * hand, and checks which taker gets it.
 */
import { effectScope, nextTick, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { useAndroidBackButton } from './androidBack'

const listeners = vi.hoisted(() => new Set<() => void>())
vi.mock('../platform/lifecycle', () => ({
  onBackButton(listener: () => void) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}))
/** Everybody who listens hears of it, one after the other. */
async function press() {
  for (const listener of [...listeners]) {
    listener()
    // A handler may set its `active` ref to false; the watcher that removes the taker has run
    // after this tick.
    await nextTick()
  }
}

it('gives a press to what lies over all pages alone, whichever came first', async () => {
  const taken: string[] = []
  const gate = ref(false)
  const page = ref(true)
  const scope = effectScope()
  scope.run(() => {
    useAndroidBackButton(page, () => taken.push('page'))
    useAndroidBackButton(gate, () => (taken.push('gate'), (gate.value = false)), true)
  })
  gate.value = true
  await nextTick()
  await press()
  await press()
  page.value = false
  // This time the gate is active before the page, and still gets the press.
  gate.value = true
  await nextTick()
  page.value = true
  await nextTick()
  await press()
  expect(taken).toEqual(['gate', 'page', 'gate'])
  scope.stop()
  // The last taker to go also ends the listening on the platform.
  expect(listeners.size).toBe(0)
})
