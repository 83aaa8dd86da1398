import { readonly, shallowRef } from 'vue'

const shown = shallowRef<{ id: number; text: string } | null>(null)
let lastId = 0
let timer: ReturnType<typeof setTimeout> | undefined

/** A short notice at the bottom of the screen. A newer one takes the place of the one on show. */
export function toast(text: string, lifeMs = 2200): void {
  clearTimeout(timer)
  shown.value = { id: ++lastId, text }
  timer = setTimeout(() => (shown.value = null), lifeMs)
}

export const currentToast = readonly(shown)
