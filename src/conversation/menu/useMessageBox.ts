import { shallowRef, watch } from 'vue'
import type { Box } from './contextMenuPosition'

export interface MessageBox extends Box {
  radius: string
}

/** In px, from the edges of the window: what bars cover there */
interface Insets {
  top: number
  bottom: number
}

/** The part of the message that can be seen: long ones reach under the bars. */
function visibleBox(messageId: number, insets: Insets): MessageBox | null {
  const bubble = document.querySelector(`[data-message-id="${messageId}"] [data-bubble]`)
  if (!bubble) return null
  const { left, right, top, bottom } = bubble.getBoundingClientRect()
  const lowest = innerHeight - insets.bottom
  return {
    left,
    right,
    top: Math.min(Math.max(top, insets.top), lowest),
    bottom: Math.max(Math.min(bottom, lowest), insets.top),
    radius: getComputedStyle(bubble).borderRadius,
  }
}

const isSame = (a: MessageBox | null, b: MessageBox | null): boolean =>
  a?.top === b?.top && a?.bottom === b?.bottom && a?.left === b?.left && a?.right === b?.right

/** Where a message stands on the screen, as long as there is one to follow: new ones may push it on. */
export function useMessageBox(messageId: () => number | null, insets: () => Insets) {
  const box = shallowRef<MessageBox | null>(null)

  watch(messageId, (id, _before, onCleanup) => {
    if (id === null) return void (box.value = null)
    let frame = 0
    const follow = () => {
      const next = visibleBox(id, insets())
      if (!isSame(box.value, next)) box.value = next
      frame = requestAnimationFrame(follow)
    }
    follow()
    onCleanup(() => cancelAnimationFrame(frame))
  })

  return box
}
