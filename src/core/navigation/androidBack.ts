// The phone's Back button. The phone tells everybody who listens, but a press is meant for what is on top.
import { onScopeDispose, watch, type Ref } from 'vue'
import { onBackButton } from '../platform/lifecycle'

interface Taker {
  handler: () => void
  coversAll: boolean
}

const takers = new Set<Taker>()
let stopListening: (() => void) | null = null

function press(): void {
  const all = [...takers]
  const top = all.find(({ coversAll }) => coversAll) ?? all.at(-1)
  top?.handler()
}

function change(taker: Taker, isActive: boolean): void {
  takers[isActive ? 'add' : 'delete'](taker)
  if (takers.size) stopListening ??= onBackButton(press)
  else {
    stopListening?.()
    stopListening = null
  }
}

/**
 * Hands the presses to `handler` while `active` is true and nothing later has taken them; `coversAll` is for what lies over
 * every page, those that open behind it too. In a browser there are none.
 */
export function useAndroidBackButton(
  active: Readonly<Ref<boolean>>,
  handler: () => void,
  coversAll = false,
): void {
  const taker = { handler, coversAll }
  watch(active, (isActive) => change(taker, isActive), { immediate: true })
  onScopeDispose(() => change(taker, false))
}
